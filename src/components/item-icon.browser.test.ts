/*
 * Drives an ItemIcon in a browser by touches, keys and an upload, and checks what its callbacks
 * got and what the page shows. Each test draws its icon through one helper that keeps it in a
 * shared variable, so that it can be destroyed afterwards; the click mock is shared as well and
 * reset each time. Pauses pass in real time.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Config } from '../base/component.ts';
import { middle, swipe, touch } from '../base/testing/finger.ts';
import { until } from '../base/testing/until.ts';
import { AppRes } from '../core/texts.ts';
import { ImageClass } from '../model/image.ts';
import { ItemIcon } from './item-icon.ts';

let icon: ItemIcon;
const clickFunction = vi.fn();

beforeAll(() => {
  const lang = {
    'no.photo': 'No picture',
    'item.edit.addPhoto': 'Add',
    'item.edit.changePhoto': 'Change',
    delete: 'Delete',
  };
  AppRes.load({ lang, langCode: 1, version: '1' });
});

afterEach(() => {
  icon.destroy();
  clickFunction.mockReset();
});

/**
 * The config is spread last, so a test can replace the click mock or the size of 100 pixels that
 * the measurements build on.
 */
function show(config: Config<ItemIcon>): HTMLElement {
  icon = ItemIcon.create({ clickFunction, size: 100, ...config });
  icon.render(document.body);
  return icon.el;
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Paints equal stripes from top to bottom: four colours on a height of 80 start at 0, 20, 40 and
 * 60.
 */
const pixels = (width: number, height: number, colors: string[]): string => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const surface = canvas.getContext('2d') as CanvasRenderingContext2D;
  colors.forEach((color, index) => {
    surface.fillStyle = color;
    surface.fillRect(0, (index * height) / colors.length, width, height / colors.length);
  });
  return canvas.toDataURL();
};

describe('a tap', () => {
  it('survives a finger that strays, and ends with one that leaves', async () => {
    const el = show({});
    const [x, y] = middle(el);
    // From the middle of a 100 pixel icon, 120 leads 70 past its edge, and the finger still comes
    // back in time.
    await swipe([x, y], [x + 120, y], [x, y]);
    await until(() => expect(clickFunction).toHaveBeenCalledExactlyOnceWith(icon));
    await pause(400);
    await touch([[x, y]]);
    // Without a pressedDelay the class is set at tapstart, so no wait is needed.
    expect(el.classList).toContain('iconClicked');
    await touch([[x + 250, y]]);
    expect(el.classList).not.toContain('iconClicked');
    await touch([]);
    // A click runs 1 ms after its tap; this leaves a wrong second one time to show.
    await pause(20);
    expect(clickFunction).toHaveBeenCalledOnce();
  });

  it('does nothing to a disabled icon, and comes by keyboard too', async () => {
    const el = show({ disabled: true });
    await swipe(middle(el));
    icon.enable();
    el.focus();
    await userEvent.keyboard('{Enter}');
    await until(() => expect(clickFunction).toHaveBeenCalledOnce());
  });

  it('switches an icon on and off before its function runs', async () => {
    // Checked inside the callback, since the order can't be seen afterwards: click() turns active
    // from false to true first.
    clickFunction.mockImplementation(() => expect(icon.clickAnim?.active).toBe(true));
    const el = show({ clickAnim: { active: false } });
    await swipe(middle(el));
    await until(() => expect(clickFunction).toHaveBeenCalledOnce());
    expect(el.getAttribute('aria-pressed')).toBe('true');
  });
});

describe('an icon that is held', () => {
  const deleteFunction = vi.fn();

  async function hold(): Promise<void> {
    await touch([middle(icon.el)]);
    // Has to outlast the time after which a touch counts as held.
    await pause(1050);
    await touch([]);
    await pause(20);
  }

  it('offers to be deleted until it is held again, and none of this is a click', async () => {
    const el = show({ deleteFunction });
    await hold();
    // The cross stops its own tap events, so the icon below doesn't take this as a click. The icon
    // stays, as deleting only calls the function.
    await swipe(middle(el.querySelector('.iconDelete') as Element));
    expect(deleteFunction).toHaveBeenCalledExactlyOnceWith(icon);
    await hold();
    expect(el.querySelector('.iconDelete')).toBeNull();
    expect(clickFunction).not.toHaveBeenCalled();
    await pause(400);
    // The next tapstart clears the flag by which the release after the second hold was ignored.
    await swipe(middle(el));
    await until(() => expect(clickFunction).toHaveBeenCalledOnce());
  });
});

describe('the picture', () => {
  it('is cut as its crop says', async () => {
    const loaded = vi.fn();
    // Twice as wide as the frame, and of its height the second quarter begins at the upper edge.
    const image = ImageClass.from({ source: pixels(80, 80, ['red', 'lime', 'blue', 'black']) });
    image.cropInfo = { scale: 2, x: -0.25, y: -0.25 };
    const el = show({ image, onImageLoad: loaded });
    await until(() => expect(loaded).toHaveBeenCalled());
    const frame = el.getBoundingClientRect();
    const { left, top, width, height } = icon.el.querySelector('.img')!.getBoundingClientRect();
    // Scale 2 makes 200 of the frame's 100 pixels, and each offset is 2 * -0.25 * 100 = -50. The
    // height equals the width because the picture is square.
    expect([left - frame.left, top - frame.top, width, height]).toEqual([-50, -50, 200, 200]);
  });

  it('is the one that the user has chosen last, unless it is only to be reported', async () => {
    const change = vi.fn();
    const el = show({ isEdit: true, listeners: { change } });
    expect(el.textContent).toBe('Add');
    const blob = await (await fetch(pixels(4, 4, ['red']))).blob();
    const input = el.querySelector('input') as HTMLInputElement;
    await userEvent.upload(input, new File([blob], 'van.png', { type: 'image/png' }));
    // The first picture is set silently, so the upload causes the first change event.
    await until(() => expect(change).toHaveBeenCalledExactlyOnceWith(icon.getImage()));
    const img = el.querySelector('img') as HTMLImageElement;
    expect([el.textContent, img.src]).toEqual(['Change', icon.getImage().getSource()]);
    icon.showImageOnChange = false;
    // An input that is no Blob is handled without awaiting, so the results can be checked at once.
    icon.setImage('data:image/png,other');
    expect(change).toHaveBeenCalledTimes(2);
    expect(img.src).not.toContain('other');
  });

  it('is chosen by a tap that was long enough to look pressed', async () => {
    const el = show({ isEdit: true });
    const opened = vi.fn((event: Event) => event.preventDefault());
    // The input's own listener runs before the click bubbles up to here; a click that it prevented
    // doesn't count as opening the choice.
    el.addEventListener('click', (event) => event.defaultPrevented || opened(event));
    await swipe(middle(el));
    await until(() => expect(opened).toHaveBeenCalledOnce());
    // The finger now leaves before the pressed look appears, so opensFiles stays false and the
    // click is prevented.
    icon.pressedDelay = 5000;
    await pause(400);
    await swipe(middle(el));
    await pause(50);
    expect(opened).toHaveBeenCalledOnce();
  });
});

it('shows texts as they were typed, and no badge for 0', () => {
  const el = show({ text: '<b>Van</b>', infoText: '<i>new</i>', badgeText: 3 });
  // Comes in document order: badge and info lie in the picture's box, and the title follows it.
  expect([...el.querySelectorAll('.title, .iconInfo, .x-badge')].map((part) => part.textContent)).toEqual([
    '3',
    '<i>new</i>',
    '<b>Van</b>',
  ]);
  expect(el.querySelector('.iconPicture')!.clientHeight).toBe(80);
  icon.setBadge('0');
  expect(el.querySelector('.x-badge')).toBeNull();
});
