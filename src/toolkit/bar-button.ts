import { Button } from '../base/button.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';

/** A button of a title bar that is only a picture: its address under the resources, and what it does. */
export function createBarButton(image: string, label: string, handler: () => void, name = ''): Button {
  return Button.create({
    name,
    cls: 'barIcon',
    ariaLabel: label,
    icon: getImageUrl(image),
    iconMask: true,
    handler,
  });
}

export function createBackButton(handler: () => void): Button {
  return createBarButton('buttonBack.png', text('back', undefined, 'Back'), handler, 'back');
}

/** A cross: what lies over the screen goes. */
export function createCloseButton(handler: () => void, label = text('back', undefined, 'Back')): Button {
  const button = createBarButton('buttonPlus.png', label, handler, 'close');
  button.addCls('buttonCancel');
  return button;
}
