/*
 * Switches between three cards in one panel, with a button for each transition, and logs the
 * events as they arrive, so that their order can be read from the log.
 */
import { Button } from '../../src/base/button.ts';
import { CardPanel } from '../../src/base/cards.ts';
import { Component } from '../../src/base/component.ts';
import { Container } from '../../src/base/container.ts';
import type { Stage } from '../stage.ts';

const TRANSITIONS = ['slide', 'cube', 'fade', 'pop'];
const EVENTS = ['beforeactivate', 'beforedeactivate', 'show', 'activate', 'deactivate'] as const;

/** Cards that take each other's place, with what they are told of it. */
export default ({ el, log }: Stage) => {
  const createCard = (name: string): Component => {
    const card = Component.create({ html: `Card ${name}`, cls: `workbench-card workbench-card-${name}` });
    for (const event of EVENTS) card.addListener(event, () => log(name, event));
    return card;
  };
  const cards = ['one', 'two', 'three'].map(createCard);
  const panel = CardPanel.create({ items: cards, flex: 1 });
  panel.addListener('cardswitch', () => log('cardswitch'));

  const buttons = TRANSITIONS.map((type) =>
    Button.create({
      text: type,
      handler() {
        // The cards follow in a circle: from the second, (1 + 1) % 3 gives 2, from the third, (2 +
        // 1) % 3 gives 0. If no card were active, `indexOf` would give -1 and the first would come
        // next.
        const next = (cards.indexOf(panel.getActiveItem() as Component) + 1) % cards.length;
        // Only the step back to the first card goes to the right.
        panel.setActiveItem(cards[next] as Component, { type, direction: next === 0 ? 'right' : 'left' });
      },
    }),
  );
  Container.create({
    height: '100%',
    layout: { type: 'vertical' },
    items: [panel, Container.create({ cls: 'workbench-bar', layout: { type: 'horizontal' }, items: buttons })],
  }).render(el);
};
