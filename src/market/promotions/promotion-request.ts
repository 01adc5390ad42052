import { dispatch } from '../../base/registry.ts';
import { mayTryAgain } from '../../core/failures.ts';
import type { PromotionAnswer } from '../../core/protocol.ts';
import { tellUnanswered } from '../../core/unanswered.ts';
import { type ClientAnswer, isAnswered } from '../../net/request.ts';

/** Whatever is refused of a promotion, the service explains. */
export const isExplained = (answer: ClientAnswer): boolean => !mayTryAgain(answer);

/** Asks the service for promotions. Whoever isn't there any longer hears nothing more of it. */
export function requestPromotions(
  params: Record<string, unknown>,
  callback: (answer: PromotionAnswer) => void,
  isThere: () => boolean,
): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'promoData',
    params,
    callbackFunction: (answer) => {
      if (!isThere()) return;
      if (!isAnswered(answer)) tellUnanswered();
      callback(answer as PromotionAnswer);
    },
  });
}
