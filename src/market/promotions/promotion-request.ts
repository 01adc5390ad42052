import { dispatch } from '../../base/registry.ts';
import type { PromotionAnswer } from '../../core/protocol.ts';

/** Asks the service for promotions, or to change them. */
export function sendPromotionRequest(
  params: Record<string, unknown>,
  callback: (answer: PromotionAnswer) => void,
): void {
  const callbackFunction = callback as (answer: object) => void;
  dispatch({ controller: 'controllerApp', action: 'send', url: 'promoData', params, callbackFunction });
}
