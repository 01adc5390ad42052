import { isShown } from '../base/dom.ts';
import { writeLabel } from './texts.ts';

type TextInput = HTMLInputElement | HTMLTextAreaElement;

const SECRET = '[type=password], [autocomplete=one-time-code]';
const KEPT = `textarea, input:not(${SECRET}, [type=search], [type=checkbox], [type=radio], [type=range], [type=file])`;

/** What the user has typed into, as opposed to what a form has filled in. */
const typed = new WeakSet<EventTarget>();

if (typeof document !== 'undefined') {
  document.addEventListener('input', ({ target }) => target && typed.add(target), { capture: true, passive: true });
}

/** What stands in the fields that the user has typed into, a line for each. */
export function readTypedText(root: ParentNode = document): string {
  return readFields(root, (input) => typed.has(input));
}

/** What stands in all fields, or in some of them. */
export function readFields(root: ParentNode, isWanted = (_input: TextInput): boolean => true): string {
  return [...root.querySelectorAll<TextInput>(KEPT)]
    .filter((input) => isWanted(input) && input.value.trim() && isShown(input))
    .map((input) => {
      const label = input.labels?.[0]?.textContent || input.placeholder || input.ariaLabel;
      return label ? writeLabel(label, input.value) : input.value;
    })
    .join('\n');
}
