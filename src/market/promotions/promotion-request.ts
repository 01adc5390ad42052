import { dispatch } from '../../base/registry.ts';
import type { PromotionAnswer } from '../../core/protocol.ts';
import { tellUnanswered } from '../../core/unanswered.ts';
import { isAnswered } from '../../net/request.ts';

/** Asks the service for promotions, or to change them. A lost answer is told here; whatever is refused, the service explains. */
export function sendPromotionRequest(
  params: Record<string, unknown>,
  callback?: (answer: PromotionAnswer) => void,
): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'promoData',
    params,
    callbackFunction: (answer) => {
      if (!isAnswered(answer)) tellUnanswered();
      callback?.(answer as PromotionAnswer);
    },
  });
}
