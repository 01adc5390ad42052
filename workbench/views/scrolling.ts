/*
 * Fills the whole stage with one scrolling panel that also holds two text areas, one with more
 * text than its three rows can show, and puts the panel on window for use in the console.
 */
import { markup } from '../../src/base/markup.ts';
import { BasePanel } from '../../src/base/panel.ts';
import type { Stage } from '../stage.ts';

/** A long page: by finger, wheel, keys and thumb. `&rows=10000` makes it longer. */
export default ({ el }: Stage) => {
  // The 200 applies when the parameter is absent; an empty one gives 0 and so no rows.
  const count = Number(new URLSearchParams(location.search).get('rows') ?? 200);
  const rows = Array.from(
    { length: count },
    (_, index) => markup`<div class="workbench-row" role="button" tabindex="0">Row ${index + 1}</div>`,
  );
  const panel = BasePanel.create({
    scroll: 'vertical',
    height: '100%',
    html: markup`<textarea rows="3">A text area
that scrolls
by itself,
wherever
it has
something
to scroll.</textarea><textarea rows="3">This one has nothing to scroll.</textarea>${rows}`,
  });
  panel.render(el);
  Object.assign(window, { panel });
};
