import { dispatch } from '../../base/registry.ts';
import type { PromotionAnswer } from '../../core/protocol.ts';
import { tellUnanswered } from '../../core/unanswered.ts';
import { isAnswered } from '../../net/request.ts';

/**
 * Asks the service for promotions, or to change them. A lost answer is told here; whatever is refused, the service
 * explains. Whoever only wants to see something hears nothing more of it once he isn't there any longer.
 */
export function sendPromotionRequest(
  params: Record<string, unknown>,
  callback?: (answer: PromotionAnswer) => void,
  isThere = (): boolean => true,
): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'promoData',
    params,
    callbackFunction: (answer) => {
      if (!isThere()) return;
      if (!isAnswered(answer)) tellUnanswered();
      callback?.(answer as PromotionAnswer);
    },
  });
}
