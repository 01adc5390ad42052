import { cssUrl } from './css-url.ts';

/**
 * Markup that may go into an element. It comes from the `markup` template, which escapes every value, or from
 * `cleanMarkup`. Everything else is text.
 */
export class Markup {
  constructor(readonly html: string) {}

  toString(): string {
    return this.html;
  }
}

export type MarkupValue = Markup | string | number | null | undefined | false | MarkupValue[];

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => ESCAPES[character] as string);
}

/** markup`<b>${name}</b>`: texts are escaped, Markup and lists of it go in as they are, nothing stays empty. */
export function markup(parts: TemplateStringsArray, ...values: MarkupValue[]): Markup {
  return new Markup(parts.reduce((html, part, index) => html + toHtml(values[index - 1]) + part));
}

function toHtml(value: MarkupValue): string {
  if (value === null || value === undefined || value === false) return '';
  if (Array.isArray(value)) return value.map(toHtml).join('');
  return value instanceof Markup ? value.html : escapeMarkup(String(value));
}

/**
 * The one way for markup into an element. A plain string is shown as the text it is. Markup has no styles of its own;
 * what it shows as a picture stands in `data-image`, a stencil for its colour in `data-mask`.
 */
export function setContent(element: Element, content: MarkupValue): void {
  if (typeof content === 'string' || typeof content === 'number') {
    element.textContent = String(content);
    return;
  }
  const html = toHtml(content);
  element.innerHTML = html;
  if (/ data-(?:image|mask)=/.test(html)) showPictures(element);
}

/** Shows the pictures that markup names. */
function showPictures(root: ParentNode): void {
  for (const el of root.querySelectorAll<HTMLElement>('[data-image], [data-mask]')) {
    const { image, mask } = el.dataset;
    if (image) el.style.backgroundImage = cssUrl(image);
    if (mask) el.style.maskImage = cssUrl(mask);
  }
}

const ALLOWED_TAGS = new Set(
  'A B BR CODE DIV EM H1 H2 H3 H4 HR I LI OL P SMALL SPAN STRONG SUB SUP TABLE TBODY TD TH THEAD TR U UL'.split(' '),
);
/** Tags whose content is no text for a reader. */
const DROPPED_TAGS = new Set('SCRIPT STYLE TEMPLATE IFRAME OBJECT SVG MATH NOSCRIPT TEXTAREA TITLE'.split(' '));
const SAFE_ADDRESS = /^(?:https?:\/\/|mailto:|tel:|itms-apps:\/\/|market:\/\/)/i;

export function isSafeAddress(address: string): boolean {
  return SAFE_ADDRESS.test(address.trim());
}

/**
 * Texts of the text table and of the service may carry simple formatting. What is left of it: the tags of the list
 * above, their `class`, and links to the web, to mail and to telephones.
 */
export function cleanMarkup(text: string): Markup {
  if (!/[<&]/.test(text)) return new Markup(escapeMarkup(text));
  const template = document.createElement('template');
  template.innerHTML = text;
  for (const child of [...template.content.childNodes]) cleanNode(child);
  return new Markup(template.innerHTML);
}

function cleanNode(node: Node): void {
  if (node.nodeType === Node.TEXT_NODE) return;
  if (!(node instanceof Element) || DROPPED_TAGS.has(node.tagName.toUpperCase())) {
    node.parentNode?.removeChild(node);
    return;
  }
  for (const child of [...node.childNodes]) cleanNode(child);
  if (!ALLOWED_TAGS.has(node.tagName)) {
    node.replaceWith(...node.childNodes);
    return;
  }
  for (const { name, value } of [...node.attributes]) {
    const isLink = node.tagName === 'A' && name === 'href' && isSafeAddress(value);
    if (name !== 'class' && !isLink) node.removeAttribute(name);
  }
  if (node.tagName === 'A') {
    node.setAttribute('target', '_blank');
    node.setAttribute('rel', 'noopener noreferrer');
  }
}
