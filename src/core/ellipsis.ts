const MOST_HEIGHT = 500;

/** Shortens an element's text, a word at a time, until it fits the element's box; "..." tells of the rest. */
export function doEllipsis(element: HTMLElement): void {
  const text = element.textContent ?? '';
  cutToFit(element, [...text.matchAll(/\s+/g)].map(({ index }) => index).filter(Boolean));
}

/** The same a character at a time, for lines. */
export function doEllipsisInline(element: HTMLElement): void {
  cutToFit(
    element,
    Array.from(element.textContent ?? '', (_, index) => index),
  );
}

/** Finds the last place that the text can be cut at. Where not even the first one is enough, that one is taken. */
function cutToFit(element: HTMLElement, places: number[]): void {
  if (fits(element) || places.length === 0) return;
  const whole = element.cloneNode(true);
  const cutAt = (place: number): boolean => {
    element.replaceChildren(...whole.cloneNode(true).childNodes);
    cutText(element, place);
    return fits(element);
  };
  let low = 0;
  let high = places.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (cutAt(places[middle]!)) low = middle;
    else high = middle - 1;
  }
  cutAt(places[low]!);
}

/** Letters may reach a little beyond their line; a line too many takes more than half a letter's height. */
function fits(element: HTMLElement): boolean {
  const reach = Number.parseFloat(getComputedStyle(element).fontSize) / 2;
  return element.scrollHeight < element.clientHeight + reach && element.scrollWidth <= element.clientWidth;
}

/** Keeps so many characters of the text, with the formatting around them. */
function cutText(element: HTMLElement, length: number): void {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let left = length;
  let node = walker.nextNode() as Text | null;
  while (node && node.data.length < left) {
    left -= node.data.length;
    node = walker.nextNode() as Text | null;
  }
  if (!node) return;
  const rest = document.createRange();
  rest.setStart(node, left);
  rest.setEnd(element, element.childNodes.length);
  rest.deleteContents();
  // Half a character may be left at the end.
  node.data = `${node.data.replace(/[\uD800-\uDBFF]$/, '').trimEnd()}...`;
}

/** The height of all of an element's content, also of what doesn't fit. */
export function getFullHeight(element: HTMLElement): number {
  const { height, minHeight } = element.style;
  Object.assign(element.style, { height: '0', minHeight: '0' });
  const full = element.scrollHeight;
  Object.assign(element.style, { height, minHeight });
  return Math.min(full, MOST_HEIGHT);
}
