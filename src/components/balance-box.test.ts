import { expect, test } from 'vitest';
import { loadTexts } from '../core/testing/texts.ts';
import { drawBalanceBox } from './balance-box.ts';

test.each([
  ['a part of what it would have cost him alone', 40, true],
  ['more than that, since others pay him for the use', 395, false],
])('whoever has saved %s', (_, savings, isTold) => {
  loadTexts();
  const box = String(drawBalanceBox({ balance: 0, valueSplitValue: 60, savings, totalFullCosts: 100 }));
  expect(box.includes(`<span>${savings}</span>`)).toBe(isTold);
});
