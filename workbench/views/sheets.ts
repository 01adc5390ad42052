/*
 * Shows one sheet for each edge of the screen, with a button to open it and a log of show and
 * hide. Sheets from the left or right stretch in height, those from top or bottom in width.
 */
import { Button } from '../../src/base/button.ts';
import { BaseSheet, type Side } from '../../src/base/sheet.ts';
import type { Stage } from '../stage.ts';

const SIDES: Side[] = ['bottom', 'top', 'left', 'right'];

export default ({ show, log }: Stage) => {
  for (const enter of SIDES) {
    const isUpright = enter === 'left' || enter === 'right';
    // The Close handler names sheet inside its own declaration; this works because it runs on a
    // press, long after the assignment.
    const sheet = BaseSheet.create({
      enter,
      stretchX: !isUpright,
      stretchY: isUpright,
      hideOnMaskTap: true,
      cls: 'workbench-sheet',
      items: [Button.create({ text: 'Close', handler: () => void sheet.hide() })],
      listeners: { show: () => log(enter, 'show'), hide: () => log(enter, 'hide') },
    });
    show(`From the ${enter}`, Button.create({ text: 'Open', handler: () => void sheet.show() }));
  }
};
