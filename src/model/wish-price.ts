import { formatMoney } from '../core/numbers.ts';

/** What each has to pay for a wish. Nobody wants to know larger amounts exactly: they are rounded up to two digits. */
export function getPricePerPerson(price: number, persons: number): string {
  const share = price / persons;
  const step = 10 ** (String(Math.trunc(share)).length - 2);
  return formatMoney(share < 100 ? share : Math.ceil(share / step) * step, 0, '.', ',', true);
}
