/*
 * Drives a carousel of five cards, a to e, with finger, keys and calls, and checks which card is
 * in view, where the cards lie and which events came. It is 300 pixels wide, so half of the way is
 * 150. Each test gets a new one, and `log` gathers the events in their order.
 */
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Component } from '../base/component.ts';
import { middle, swipe, touch } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { Carousel } from './carousel.ts';

let carousel: Carousel;
let cards: Component[];
let log: string[];

beforeAll(() => registerFake('screenServices', { removeFocus: () => 0, guardLeaving: () => () => {} }));

beforeEach(() => {
  log = [];
  cards = ['a', 'b', 'c', 'd', 'e'].map((id) => {
    const note = (event: string) => () => void log.push(`${event} ${id}`);
    return Component.create({ id, listeners: { activate: note('activate'), deactivate: note('deactivate') } });
  });
  carousel = Carousel.create({
    width: 300,
    height: 200,
    items: cards,
    listeners: { cardswitch: (_carousel, card, _old, index) => void log.push(`switch ${card.id} ${index}`) },
  });
  carousel.render(document.body);
  // Rendering has already logged the activation of a, which the tests don't expect.
  log = [];
});

afterEach(() => carousel.destroy());

const active = (): string | undefined => carousel.getActiveItem()?.id;
const left = (index: number): number =>
  Math.round((cards[index] as Component).el.getBoundingClientRect().left - carousel.body.getBoundingClientRect().left);

it('follows the finger, and goes on only after a push or half of the way', async () => {
  const [x, y] = middle(carousel.body);
  await touch([[x, y]], [[x - 50, y]]);
  expect([left(0), left(1)]).toEqual([-50, 250]);
  // Longer than REST, so the finger no longer pushes, and 50 pixels are less than half of the way:
  // a stays.
  await new Promise((resolve) => setTimeout(resolve, 150));
  await touch([]);
  expect(active()).toBe('a');
  await touch([[x, y]], [[x - 100, y]], [[x - 160, y]], []);
  expect(active()).toBe('b');
  await until(() => expect(left(1)).toBe(0));
  await until(() => expect(log).toEqual(['activate b', 'deactivate a', 'switch b 1']));
});

it('resists at its end and comes back', async () => {
  const [x, y] = middle(carousel.body);
  await touch([[x, y]], [[x + 100, y]]);
  // No card lies before a, so 100 pixels of the finger move it by 50.
  expect(left(0)).toBe(50);
  await touch([]);
  await until(() => expect(left(0)).toBe(0));
  expect(active()).toBe('a');
});

it('moves only neighbours, reaches far cards at once, and heeds a veto', async () => {
  // The last card is 4 away and REACH is 2, so scrollToCard leaves a in view.
  carousel.scrollToCard(cards[4] as Component);
  expect(active()).toBe('a');
  carousel.setActiveItem(4);
  expect([active(), left(4)]).toEqual(['e', 0]);
  expect(log).toEqual(['activate e', 'deactivate a', 'switch e 4']);
  carousel.addListener('beforecardswitch', () => false);
  carousel.prev();
  expect(active()).toBe('e');
});

it('is moved by keys, and only the card in view can be reached', async () => {
  carousel.el.focus();
  // The active card changes at once with each key, not after the movement, so the three lead from
  // a to b, c and back to b.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}');
  expect(active()).toBe('b');
  expect(carousel.el.ariaLabel).toBe('2 / 5');
  expect(cards.map(({ el }) => el.inert)).toEqual([true, false, true, true, true]);
});

it('shows the next card when the one in view is taken away', () => {
  carousel.setActiveItem(1);
  carousel.remove(cards[1] as Component);
  expect([active(), left(2)]).toEqual(['c', 0]);
  // With b gone, index 3 is e. No card follows it, so once it is removed the last one, d, takes
  // its place.
  carousel.setActiveItem(3);
  carousel.remove(cards[4] as Component);
  expect(active()).toBe('d');
});

it('leaves movements across to others', async () => {
  const [x, y] = middle(carousel.body);
  // The finger goes down first, so no drag begins, and the 200 pixels across that follow don't
  // count.
  await swipe([x, y], [x, y + 40], [x - 200, y + 60]);
  expect(active()).toBe('a');
});
