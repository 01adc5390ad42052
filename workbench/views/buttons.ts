/*
 * Sets buttons side by side by look, state, size and content, so that they can be compared. One
 * helper creates a button that logs its taps, another puts several in a line, and `show` places
 * the result under a caption. Nothing is kept between these calls.
 */
import { Button } from '../../src/base/button.ts';
import type { Component, Config } from '../../src/base/component.ts';
import { Container } from '../../src/base/container.ts';
import { Spacer } from '../../src/base/spacer.ts';
import { BaseToolbar } from '../../src/base/toolbar.ts';
import type { Stage } from '../stage.ts';

const PICTURES = '/res/images';

export default ({ show, log }: Stage): void => {
  // `config` is spread last, so a caller can replace even the logging handler.
  const button = (config: Config<Button>): Button =>
    Button.create({ handler: ({ text }) => log('tapped', text), ...config });
  // The gap is written straight to the element, after the container has been created.
  const row = (...items: Component[]): Container => {
    const container = Container.create({ layout: { type: 'horizontal', align: 'center' }, items });
    container.el.style.gap = 'var(--kv-space-2)';
    return container;
  };

  show(
    'Looks',
    row(
      button({ text: 'Pay', ui: 'confirm' }),
      button({ text: 'Change' }),
      button({ text: 'End', ui: 'decline' }),
      button({ text: 'Cancel', ui: 'plain' }),
    ),
  );
  // The pressed look comes from its class, since no finger holds the button here. `setLoading`
  // returns the button, which is why the call can stand among the items.
  show(
    'Pressed, busy, disabled',
    row(
      button({ text: 'Pay', ui: 'confirm', cls: 'x-button-pressed' }),
      button({ text: 'Pay', ui: 'confirm' }).setLoading(true),
      button({ text: 'Change' }).setLoading(true),
      button({ text: 'Pay', ui: 'confirm', disabled: true }),
    ),
  );
  show('Large', button({ text: 'Log in', ui: 'confirm', cls: 'kv-button-big' }));
  show('A long text', row(button({ text: 'Donaudampfschifffahrtsgesellschaft verlassen und nie mehr wiederkommen' })));
  show(
    'Icons and counts',
    row(
      button({ text: 'New booking', icon: `${PICTURES}/Button_kv_calendar.png`, iconMask: true }),
      button({
        text: 'Chats',
        icon: `${PICTURES}/Button_chat_empty.png`,
        iconMask: true,
        iconAlign: 'top',
        badgeText: 12,
      }),
      button({ icon: `${PICTURES}/Button_settings.png`, iconMask: true, ariaLabel: 'Settings' }),
    ),
  );
  show(
    'In a bar',
    BaseToolbar.create({
      items: [
        button({ text: 'Back', ui: 'plain' }),
        Spacer.create(),
        button({ text: 'Save', disabled: true }),
        button({ text: 'Save', ui: 'confirm' }),
      ],
    }),
  );
};
