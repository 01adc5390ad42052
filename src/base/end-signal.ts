/**
 * Ends what listens with the controller's signal. Without a reason the browser makes an error, whose stack keeps what
 * just runs from ever being forgotten: a screen that was left, with all its elements.
 */
export function endSignal(controller: AbortController): void {
  controller.abort('ended');
}
