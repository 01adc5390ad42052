/*
 * Shows two panels, one with a bare mask and one with a spinner and text, each with a docked
 * button that puts the mask on or takes it off.
 */
import { Button } from '../../src/base/button.ts';
import { isMasked, mask, unmask } from '../../src/base/dom.ts';
import { markup } from '../../src/base/markup.ts';
import { BasePanel } from '../../src/base/panel.ts';
import { spinnerMarkup } from '../../src/base/spinner.ts';
import type { Stage } from '../stage.ts';

export default ({ show }: Stage) => {
  const masks = {
    Plain: {},
    'With a message': { message: markup`${spinnerMarkup()}<div>Loading <b>…</b></div>` },
  };
  for (const [caption, options] of Object.entries(masks)) {
    const panel = BasePanel.create({ height: 160, html: 'What lies below can be read, not used.' });
    // The panel body itself is asked for its state, so no separate flag can get out of step.
    const toggle = (): unknown => (isMasked(panel.body) ? unmask(panel.body) : mask(panel.body, options));
    panel.addDocked(Button.create({ text: 'Mask or unmask', dock: 'bottom', handler: () => void toggle() }));
    show(caption, panel);
    // The panel starts masked, so the first press on the button unmasks it.
    toggle();
  }
};
