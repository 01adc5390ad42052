import type { PanelLifecycle } from '../../base/panel-lifecycle.ts';
import { device } from '../../core/device/device.ts';
import { logError, logInfo } from '../../core/log.ts';
import { getDevice } from '../../core/platform.ts';
import type { PromotionLink } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';

/** The screen that shows the promotion. */
interface PromotionScreen extends Pick<PanelLifecycle, 'isLeft' | 'later'> {
  sendAdEvent(kind: 'tap'): void;
  onCancelAction(): void;
}

type AdPlugin = (this: PromotionScreen, link: PromotionLink) => PromotionLink;

/** What may change a promotion on the device before it is shown, by the name in its `link`. */
export const AdPlugins: Record<string, AdPlugin> = { rate };

/** Leads to the shop's page of the app, where users say how they like it. Some phones ask that themselves. */
function rate(this: PromotionScreen, link: PromotionLink): PromotionLink {
  if (!device.deviceReady) return link;
  const isApple = getDevice() === 'iOS';
  if (isApple) this.later(0, () => askForReview(this));
  return { ...link, click: { ...link.click, target: text(isApple ? 'link.app.iOS' : 'link.app.Android') } };
}

function askForReview(view: PromotionScreen): void {
  logInfo('Promotion: asks for a review');
  let isShown = false;
  device.askForReview?.(
    (report) => {
      logInfo(`Promotion: the question for a review is ${report}`);
      if (report === 'dismissed' && isShown && !view.isLeft) {
        view.sendAdEvent('tap');
        view.onCancelAction();
      }
      isShown ||= report === 'shown';
    },
    (error) => logError('Promotion: no question for a review', undefined, error),
  );
}
