/*
 * Switches the cards of a real `CardPanel` and checks the order in which panel and cards tell of
 * it. `setUp` gives a rendered, empty panel and a factory for cards, whose listeners all write
 * into one log. Most tests show card "a" first and then empty the log, so that it holds just the
 * switch in question.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { CardPanel } from './cards.ts';
import { Component } from './component.ts';
import { until } from './testing/until.ts';

const EVENTS = [
  'afterrender',
  'afterlayout',
  'beforeactivate',
  'beforedeactivate',
  'show',
  'activate',
  'deactivate',
] as const;

function setUp() {
  const log: string[] = [];
  const card = (id: string, veto?: (typeof EVENTS)[number]) => {
    const component = Component.create({ id, html: id });
    for (const name of EVENTS) {
      component.addListener(name, () => {
        log.push(`${id} ${name}`);
        // The event is logged before it is answered, so a vetoed one still appears in the log.
        // Other events get true, which is no veto.
        return name !== veto;
      });
    }
    return component;
  };
  const container = CardPanel.create({ height: 300, width: 300 });
  // The arrow function returns the new length of the log, a number and not false, so it vetoes
  // nothing.
  container.addListener('beforecardswitch', (_container, next) => log.push(`beforecardswitch to ${next.id}`));
  container.addListener('cardswitch', (_container, next, previous, index, animated) =>
    log.push(`cardswitch ${previous?.id ?? 'none'} ${next.id} ${index} ${animated}`),
  );
  container.render(document.body);
  return { container, card, log };
}

/**
 * Holds for a switch from "a" to a card that was not rendered before. "cardswitch" is left out
 * because its last value depends on whether there was a transition.
 */
const FULL_SWITCH = [
  'beforecardswitch to b',
  'b afterrender',
  'b afterlayout',
  'b beforeactivate',
  'a beforedeactivate',
  'b show',
  'b activate',
  'a deactivate',
];

afterEach(() => document.body.replaceChildren());

describe('a card switch', () => {
  it('tells everybody in order, at once without a transition', () => {
    const { container, card, log } = setUp();
    const a = card('a');
    container.setActiveItem(a);
    // The listeners hold this very array, so it has to be emptied in place.
    log.length = 0;
    const b = card('b');
    container.setActiveItem(b);
    expect(log).toEqual([...FULL_SWITCH, 'cardswitch a b 1 false']);
    expect([a.el.checkVisibility(), b.el.checkVisibility()]).toEqual([false, true]);
    log.length = 0;
    container.setActiveItem(b);
    expect(log).toEqual([]);
  });

  it('activates after the transition, with the same events in the same order', async () => {
    const { container, card, log } = setUp();
    container.setActiveItem(card('a'));
    log.length = 0;
    const after = vi.fn();
    container.setActiveItem(card('b'), { type: 'slide', duration: 30, after });
    // The first six, up to "b show", come before the transition; the rest waits for its end.
    expect(log).toEqual(FULL_SWITCH.slice(0, 6));
    await until(() => expect(after).toHaveBeenCalledOnce());
    // `finish` runs the closing events before `after`, so the log is complete once `after` was
    // called.
    expect(log).toEqual([...FULL_SWITCH, 'cardswitch a b 1 true']);
  });

  it('is finished at once, with its events, when the next one begins', () => {
    const { container, card, log } = setUp();
    const a = card('a');
    container.setActiveItem(a);
    log.length = 0;
    container.setActiveItem(card('b'), { type: 'slide', duration: 10_000 });
    // This call ends the running transition before it asks anything, so the events of the first
    // switch are complete before "beforecardswitch to a". Card "a" is rendered already and gets
    // only a new layout.
    container.setActiveItem(a);
    expect(log).toEqual([
      ...FULL_SWITCH,
      'cardswitch a b 1 true',
      'beforecardswitch to a',
      'a afterlayout',
      'a beforeactivate',
      'b beforedeactivate',
      'a show',
      'a activate',
      'b deactivate',
      'cardswitch b a 0 false',
    ]);
  });

  it.each(['beforeactivate', 'beforedeactivate'] as const)('changes nothing after a veto of "%s"', (veto) => {
    const { container, card, log } = setUp();
    const a = card('a', veto === 'beforedeactivate' ? veto : undefined);
    container.setActiveItem(a);
    log.length = 0;
    const b = card('b', veto);
    container.setActiveItem(b, 'slide');
    // The vetoed event is the last one. After a veto of "beforeactivate" the old card isn't even
    // asked.
    expect(log.at(-1)).toBe(veto === 'beforeactivate' ? 'b beforeactivate' : 'a beforedeactivate');
    expect(container.getActiveItem()).toBe(a);
    expect([a.el.checkVisibility(), b.el.checkVisibility()]).toEqual([true, false]);
  });

  it('survives a card that is destroyed as soon as it is left', async () => {
    const { container, card } = setUp();
    const a = card('a');
    // "deactivate" comes while the switch is still being finished, so the panel has to cope with a
    // card that vanishes in the middle of it.
    a.addListener('deactivate', () => a.destroy());
    container.setActiveItem(a);
    const b = card('b');
    container.setActiveItem(b, { type: 'slide', duration: 10 });
    await until(() => expect(a.isDestroyed).toBe(true));
    expect(container.items).toEqual([b]);
    expect(document.getElementById('a')).toBeNull();
  });
});
