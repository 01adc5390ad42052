import { restart } from './fingers.ts';

/**
 * Lets a finger slide over the controls of a container: the one under it is pressed as if the touch had begun
 * there, so that lifting the finger taps it.
 */
export function slideBetween(container: HTMLElement, controls: string, signal: AbortSignal): void {
  let last: Element | null = null;
  let finger: number | undefined;
  const find = (element: Element | null): Element | null => {
    const control = element?.closest(controls) ?? null;
    return container.contains(control) ? control : null;
  };
  container.addEventListener(
    'fingerdown',
    (event) => {
      last = find(event.target as Element);
      finger = last ? event.changedTouches[0]?.identifier : undefined;
    },
    { signal },
  );
  container.addEventListener(
    'fingermove',
    (event) => {
      if (finger === undefined || finger !== event.changedTouches[0]?.identifier) return;
      const control = find(document.elementFromPoint(event.pageX - scrollX, event.pageY - scrollY));
      if (control && control !== last) restart(control, event);
      last = control;
    },
    { signal },
  );
}
