/*
 * Drives a rendered panel with touches, wheel events, keys and changes of size, then compares the
 * scroller's offset, the places of the rows and a log of events. Each test builds its panel
 * through `setUp`, which leaves it in the shared `panel` for the helpers and for the clean-up
 * afterwards. What takes frames or a pause is polled with `until`; what is expected directly has
 * to be true at once. `getOffset` gives scroll positions, which grow downwards, while
 * `scroller.offset` has the opposite sign.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { markup } from './markup.ts';
import { BasePanel } from './panel.ts';
import type { Scroller } from './scroller.ts';
import { middle, swipe, touch } from './testing/finger.ts';
import { until } from './testing/until.ts';

let panel: BasePanel;

/** 40 rows of 50 px in an area that shows 8 of them. */
function setUp(before = markup``): { scroller: Scroller; rows: HTMLElement[]; log: string[] } {
  // The rows come to 2000 px, so with 400 px in view the furthest scroll position is 1600. Their
  // `tabindex` lets them take the focus in the keyboard test.
  const html = Array.from(
    { length: 40 },
    (_, index) => markup`<div class="row" role="row" tabindex="0">${index}</div>`,
  );
  panel = BasePanel.create({ width: 300, height: 400, scroll: 'vertical', html: markup`${before}${html}` });
  panel.render(document.body);
  const rows = [...panel.el.querySelectorAll<HTMLElement>('.row')];
  for (const row of rows) row.style.height = '50px';
  const scroller = panel.scroller as Scroller;
  // The rows got their height after rendering, so the range is measured again before a test relies
  // on it.
  scroller.updateBoundary();
  // Taps and scroll events share one list, so a test can check their order and also that something
  // did not happen.
  const log: string[] = [];
  scroller.addListener({
    scrollstart: () => log.push('start'),
    scrollend: () => log.push('end'),
    bouncestart: () => log.push('bounce'),
  });
  panel.listen(panel.el, 'singletap', ({ target }) => log.push(`tap ${(target as Element).textContent}`));
  return { scroller, rows, log };
}

afterEach(() => panel.destroy());

/**
 * Measured from the panel's upper edge, so it doesn't matter where the panel stands in the page.
 */
const top = (el: Element): number => el.getBoundingClientRect().top - panel.el.getBoundingClientRect().top;

describe('a finger', () => {
  it('takes the content along, and throws it', async () => {
    const { scroller, rows, log } = setUp();
    await swipe([100, 300], [100, 250], [100, 200], [100, 150]);
    await until(() => expect(log).toEqual(['start', 'end']));
    const { y } = scroller.getOffset();
    // The finger covers 150 px, so anything more comes from the glide.
    expect(y).toBeGreaterThan(150);
    expect(top(rows[0] as Element)).toBeCloseTo(-y, 0);
  });

  it('stops content that glides without tapping a row; the next touch taps again', async () => {
    const { scroller, log } = setUp();
    await swipe([100, 390], [100, 250], [100, 50]);
    // Touching content that glides ends the movement, which fires the end of the scroll. The log
    // must hold no tap after it.
    await touch([[100, 200]], []);
    const { y } = scroller.getOffset();
    expect(log).toEqual(['start', 'end']);
    await touch([[100, 200]], []);
    expect(log.at(-1)).toMatch(/^tap/);
    expect(scroller.getOffset().y).toBe(y);
  });

  it('pulls the content half as far beyond its start, and it springs back', async () => {
    const { scroller, log } = setUp();
    await touch([[100, 100]], [[100, 200]], [[100, 300]]);
    // The finger went 200 px down from the start of the content, and the default factor of 0.5
    // lets half of that through.
    expect(scroller.offset.y).toBeCloseTo(100);
    await touch([]);
    await until(() => expect(log).toEqual(['start', 'bounce', 'end']));
    expect(scroller.offset.y).toBe(0);
  });

  it('keeps hold of what it touches when something is added above', async () => {
    const { scroller, rows } = setUp();
    await touch([[100, 300]], [[100, 250]], [[100, 200]]);
    // Row 4 begins at 200 and the content was dragged up by 100, so it stands at 100, with the
    // finger still down.
    const before = top(rows[4] as Element);
    rows[0]?.insertAdjacentHTML('beforebegin', '<div class="added"></div>');
    (panel.el.querySelector('.added') as HTMLElement).style.height = '500px';
    // The 500 px added above are taken off the offset, so the row stays where it was. The drag
    // must go on from the new offset, or the next move would make the content jump.
    scroller.setOffset({ x: 0, y: scroller.offset.y - 500 });
    expect(top(rows[4] as Element)).toBeCloseTo(before);
    await touch([[100, 180]]);
    // The finger went from 200 to 180, so only these 20 px may show. A drag is drawn in the next
    // frame, hence the wait.
    await until(() => expect(top(rows[4] as Element)).toBeCloseTo(before - 20, 0));
    await touch([]);
  });

  it('scrolls a long text in its field, and the page where the field has nothing to scroll', async () => {
    // Twelve lines in eight rows give the first field something to scroll; the single line in the
    // second does not.
    const { scroller } = setUp(
      markup`<textarea rows="8">1\n2\n3\n4\n5\n6\n7\n8\n9\n10\n11\n12</textarea><textarea rows="2">1</textarea>`,
    );
    const [long, short] = [...panel.el.querySelectorAll('textarea')] as Element[] as [Element, Element];
    const [x, y] = middle(long);
    await swipe([x, y + 60], [x, y + 40], [x, y + 20], [x, y]);
    await until(() => expect(long.scrollTop).toBeGreaterThan(0));
    expect(scroller.getOffset().y).toBe(0);
    const [x2, y2] = middle(short);
    await swipe([x2, y2], [x2, y2 - 10], [x2, y2 - 20]);
    expect(scroller.getOffset().y).toBeGreaterThan(0);
  });
});

describe('wheel, keys and focus', () => {
  // `dispatchEvent` answers false when a listener prevented the default, so true means that the
  // wheel was left to others.
  const turn = (deltaY: number): boolean =>
    panel.body.dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true }));

  it('adds quick steps of the wheel up, and leaves it to others at the end', async () => {
    const { scroller, log } = setUp();
    expect(turn(-100)).toBe(true);
    // The second step starts from the target of the first, not from where the content has got to,
    // so both make 200.
    turn(100);
    turn(100);
    await until(() => expect(scroller.getOffset().y).toBe(200));
    turn(9);
    expect(scroller.getOffset().y).toBe(209);
    // The end waits until no step has come for 1200 ms, so the three steps count as one scroll.
    expect(log).toEqual(['start']);
    await until(() => expect(log).toEqual(['start', 'end']));
  });

  it('follows the keys, and shows what Tab leads to, also above', async () => {
    const { scroller, rows } = setUp();
    rows[0]?.focus();
    await userEvent.keyboard('{End}');
    await until(() => expect(scroller.getOffset().y).toBe(1600));
    await userEvent.keyboard('{Tab}');
    // Row 1 begins at 50, above what is seen after End, so the content goes back to 50. A page of
    // 400 from there gives the 450 below.
    expect(top(rows[1] as Element)).toBe(0);
    await userEvent.keyboard('{PageDown}');
    await until(() => expect(scroller.getOffset().y).toBe(450));
  });

  it('takes over what the browser scrolls by itself', async () => {
    const { scroller, rows } = setUp();
    rows[20]?.scrollIntoView({ block: 'start' });
    await until(() => expect(scroller.getOffset().y).toBe(1000));
    // The body's own scroll position must return to 0, or the row would be moved twice: once by
    // the browser and once by the scroller.
    expect([panel.body.scrollTop, top(rows[20] as Element)]).toEqual([0, 0]);
  });
});

describe('sizes', () => {
  it('keep the content in view when it gets shorter, but not while nobody sees it', async () => {
    const { scroller, rows } = setUp();
    scroller.scrollTo({ y: 5000 });
    expect(scroller.getOffset().y).toBe(1600);
    panel.addCls('x-hidden-display');
    // Leaves a frame for a reaction to the hidden state, which must not lose the position.
    await new Promise(requestAnimationFrame);
    panel.removeCls('x-hidden-display');
    expect(scroller.getOffset().y).toBe(1600);
    for (const row of rows.slice(20)) row.remove();
    // Twenty rows of 50 px remain, and 1000 - 400 leaves 600 as the furthest position.
    await until(() => expect(scroller.getOffset().y).toBe(600));
  });

  // At position 100 the area shows 100 to 500, and the row is 50 px high. At 50 it ends exactly at
  // 100, which doesn't count as seen; at 450 it ends at 500 and is seen in full. The last row asks
  // about position 300 instead, which shows 300 to 700.
  it.each([
    ['above, touching the top', 50, undefined, [false, false]],
    ['half above', 75, undefined, [true, false]],
    ['at the top', 100, undefined, [true, true]],
    ['at the bottom', 450, undefined, [true, true]],
    ['half below', 475, undefined, [true, false]],
    ['below', 500, undefined, [false, false]],
    ['seen from another position', 500, 300, [true, true]],
  ])('tell whether a row can be seen: %s', (_name, offsetStart, position, [some, all]) => {
    const { scroller, rows } = setUp();
    scroller.scrollTo({ y: 100 });
    const row = rows[5] as HTMLElement;
    // Out of the flow, the row can stand at any height without regard to the others.
    Object.assign(row.style, { position: 'absolute', top: `${offsetStart}px` });
    expect(scroller.getNodeInfo(row, position)).toEqual({
      isOnScreenVisible: some,
      isFullyOnScreenVisible: all,
      offsetStart,
      offsetEnd: offsetStart + 50,
    });
  });
});
