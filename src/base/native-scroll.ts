/**
 * Whether something between an element and a container scrolls by itself in this direction: a long text field, or
 * whatever else the browser scrolls. A distance below 0 means towards the start.
 */
export function scrollsNatively(from: Element, container: Element, x: number, y: number): boolean {
  for (let el: Element | null = from; el && el !== container; el = el.parentElement) {
    if (hasRoom(el.scrollTop, el.clientHeight, el.scrollHeight, y) && isScrollable(el, 'overflowY')) return true;
    if (hasRoom(el.scrollLeft, el.clientWidth, el.scrollWidth, x) && isScrollable(el, 'overflowX')) return true;
  }
  return false;
}

function hasRoom(position: number, shown: number, whole: number, distance: number): boolean {
  if (distance < 0) return position > 0;
  return distance > 0 && position + shown < whole - 1;
}

function isScrollable(el: Element, overflow: 'overflowX' | 'overflowY'): boolean {
  return /auto|scroll/.test(getComputedStyle(el)[overflow]);
}
