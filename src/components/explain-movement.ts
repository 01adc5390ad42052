/*
 * Multiplies the distance of a trip by its cost per unit and dispatches a message made of two
 * components: a header with the sum and an ExplainInfo that splits it. Both start from the same
 * product, so the balances belong to the amount in the title.
 */
import type { Code } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import { AppCodes } from '../core/codes.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { MovementDetailsModel } from '../model/movement.ts';
import { ExplainInfo } from './explain-info.ts';
import { HeaderElement } from './header-element.ts';

/** Shows developers how the cost of a trip is split. -1 is no currency. */
export function explainMovement({ data }: MovementDetailsModel, unit: string, currencyCode: Code): void {
  const { distance, costsPer, split, splitReceiver } = data;
  // The code may be a number or a text. One that isn't numeric becomes NaN, fails the comparison
  // and counts as no currency too, while 0 passes.
  const currency = Number(currencyCode) > -1 ? currencyCode : undefined;
  const toAmount = (value: number): string => writeAmount(value, currency);
  const header = HeaderElement.create({
    picture: getImageUrl('iconDistance.png'),
    pictureSize: 60,
    preTitle: text('message.item.title.costs.value', [
      `${writeAmount(distance)}\u00a0${unit}`,
      toAmount(costsPer),
      unit,
    ]),
    title: toAmount(distance * costsPer),
    info: currency === undefined ? '' : AppCodes.getCurrencySymbol(currency, ''),
  });
  const explanation = ExplainInfo.create({
    usersSplit: toMembers(split),
    usersReceiver: toMembers(splitReceiver),
    value: distance * costsPer,
  });
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      title: { text: text('item.movement.settlement') },
      items: [header, explanation],
      autoHide: false,
      hideOnMaskTap: false,
    },
  });
}

/**
 * ExplainInfo reads the keys alone, so the value true has no meaning. A code listed twice becomes
 * one key and gets one share.
 */
function toMembers(userCodes: readonly Code[]): Record<string, true> {
  return Object.fromEntries(userCodes.map((userCode) => [userCode, true]));
}
