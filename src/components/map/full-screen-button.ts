/*
 * Makes the button that lets an element fill the screen and leave it again, or an empty list where
 * that can't be done. The document's `fullscreenElement` is the only state: a press, an overlay or
 * another card asks for a change, and the event that follows redraws the button.
 */
import leaveIcon from '@phosphor-icons/core/assets/regular/corners-in.svg?inline';
import enterIcon from '@phosphor-icons/core/assets/regular/corners-out.svg?inline';
import { Button } from '../../base/button.ts';
import { openOverlays, overlayChanges } from '../../base/floating.ts';
import { registered } from '../../base/registry.ts';
import { logError } from '../../core/log.ts';
import { getFormFactor } from '../../core/platform.ts';
import { text } from '../../core/texts.ts';

/** Lets an element fill the screen. Only on a computer is there more of it than the page has. */
export function createFullScreenButton(el: HTMLElement): Button[] {
  if (getFormFactor() !== 'desktop' || !document.fullscreenEnabled) return [];
  const isWhole = (): boolean => document.fullscreenElement === el;
  const leave = (): void => {
    // Without this check, the full screen of another element would end, too.
    if (isWhole()) document.exitFullscreen();
  };
  const button = Button.create({
    cls: 'mapButton mapFullScreen',
    ariaLabel: text('map.fullScreen'),
    icon: enterIcon,
    iconMask: true,
    handler: () => {
      if (isWhole()) leave();
      else el.requestFullscreen().catch((error) => logError('The map does not fill the screen', String(error)));
    },
  });
  button.el.ariaPressed = 'false';
  // Escape ends the full screen without a press, so icon and state follow the event and not the
  // handler.
  button.listen(el, 'fullscreenchange', () => {
    button.setIcon(isWhole() ? leaveIcon : enterIcon);
    button.el.ariaPressed = String(isWhole());
  });
  // Whatever opens beside the element would not be seen.
  button.listenTo(overlayChanges, 'change', () => {
    const top = openOverlays().at(-1)?.component.el;
    if (top && !top.contains(el) && !el.contains(top)) leave();
  });
  const viewport = registered('viewport');
  if (viewport) button.listenTo(viewport, 'cardSwitched', leave);
  return [button];
}
