/*
 * Drives the picture components in a real browser: the form row with its sheet, the crop, the
 * screen for an item's pictures and the full-screen viewer. A fake view controller creates the
 * requested view and puts it on the stack `shown`; hiding a component destroys it, and that takes
 * it off again. The helpers `find`, `press` and `choose` act on the top of that stack, so what
 * they reach depends on what is open at that moment. Opening, closing and uploading may take a
 * while, so the tests wait with `until` before they use the next state.
 */
import { afterEach, beforeEach, describe, expect, type Mock, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import './item-picture-screen.ts';
import './photo-viewer.ts';
import './picture-crop.ts';
import './picture-selection.ts';
import { holdClock } from '../../base/clock.ts';
import type { Component } from '../../base/component.ts';
import type { PanelLifecycle } from '../../base/panel-lifecycle.ts';
import { middle, swipe, touch } from '../../base/testing/finger.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { answerRequest } from '../../base/testing/requests.ts';
import { until } from '../../base/testing/until.ts';
import { getView, type ScreenClass } from '../../base/views.ts';
import { App } from '../../core/app.ts';
import { BrowserDevice } from '../../core/device/browser-device.ts';
import { useDevice } from '../../core/device/device.ts';
import { FakeDevice } from '../../core/testing/fake-device.ts';
import { ImageClass } from '../../model/image.ts';
import { Item } from '../../model/item.ts';
import type { Carousel } from '../../toolkit/carousel.ts';
import { client } from '../../toolkit/testing/screen.ts';
import { ItemIcon } from '../item-icon.ts';
import type { ViewPhoto } from './photo-viewer.ts';
import type { PictureEntry } from './picture-entry.ts';
import { PictureLib } from './picture-strip.ts';
import { TemporaryUploads } from './temporary-uploads.ts';

/** What is shown, the last one on top. */
const shown: Component[] = [];
const showOptionSheet = vi.fn();

function show<T extends Component>(component: T): T {
  component.listenTo(component, 'hide', () => component.destroy());
  // Looks the component up by identity rather than popping the last one, because components need
  // not go in the order in which they came. The length of the stack thus tells how many are still
  // open.
  component.own(() => shown.splice(shown.indexOf(component), 1));
  shown.push(component);
  if (component.floating) component.show(false);
  else component.render(document.body);
  return component;
}

/** As the view controller does it, without its transitions. */
function showView({ view, config }: { view: string; config?: object }): PanelLifecycle {
  const screenClass = getView(view) as ScreenClass;
  // A pop-up class gets its floating flags on top of the config, which is what later makes `show`
  // open it rather than render it into the body.
  const screen = screenClass.create(screenClass.popUp ? { ...config, floating: true, fullscreen: true } : config);
  if (!screen.isSheet) screen.initComponentContent();
  return show(screen);
}

beforeEach(() => {
  // One test switches the connection off, so it is switched on again before each test.
  App.config.hasConnection = true;
  registerFake('controllerViews', { showView, showOptionSheet });
});
afterEach(() => {
  // Goes through a copy, because each destroyed component removes itself from the array and a loop
  // over the original would skip entries.
  for (const component of [...shown]) component.destroy();
  useDevice(new BrowserDevice());
  holdClock();
});

/** A blue picture with a red upper left corner. */
async function draw(width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const surface = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  surface.fillStyle = 'blue';
  surface.fillRect(0, 0, width, height);
  surface.fillStyle = 'red';
  surface.fillRect(0, 0, 10, 10);
  // Without options `convertToBlob` writes PNG, which agrees with the name and type given here.
  return new File([await canvas.convertToBlob()], 'picture.png', { type: 'image/png' });
}

const top = (): HTMLElement => shown.at(-1)?.el as HTMLElement;
/**
 * The cast hides that the result is null when nothing matches; several tests count on this null to
 * show that no file input is there.
 */
const find = (selector: string): HTMLElement => top().querySelector(selector) as HTMLElement;
/**
 * An aria label takes precedence over the text, and the name need only be the end of it. If no
 * button matches, nothing is clicked, and the test fails at its next expectation.
 */
const press = (name: string): void =>
  [...top().querySelectorAll('button')].find((el) => (el.ariaLabel ?? el.textContent)?.endsWith(name))?.click();
/**
 * Inert cards of the carousel may have a file input too, so only the card that can be used is
 * searched.
 */
const choose = async (file: File): Promise<void> =>
  userEvent.upload(find('.x-card:not([inert]) input[type="file"]'), file);

describe('the row of a form', () => {
  const entry = (name: string, status: PictureEntry['status'] = 'saved'): PictureEntry => ({
    status,
    uploadId: name,
    selectImage: ImageClass.from(name),
  });

  // Reads the latest call only, and gives undefined if there has been none.
  const statuses = (callback: Mock): unknown[] => callback.mock.lastCall?.[0].map(({ status }: PictureEntry) => status);

  // One tile more than there are pictures is expected. Three tiles of 52 pixels take 156 of the
  // 200 and fit side by side; five would take 260, so they overlap in steps of (200 - 52) / 4 =
  // 37.
  test.each([
    ['side by side where there is room', 2, false, [0, 52, 104]],
    ['like a hand of cards where there is none', 4, false, [0, 37, 74, 111, 148]],
    ['from the right', 4, true, [148, 111, 74, 37, 0]],
  ])('shows its pictures %s', (_, count, reverseAlignment, expected) => {
    const row = PictureLib.create({ viewConfig: { reverseAlignment } });
    row.setPictures(Array.from({ length: count }, (_, index) => entry(`${index}.jpg`)));
    show(row);
    const strip = find('.x-picture-lib');
    // A fixed width makes the expected offsets independent of the size of the window.
    Object.assign(strip.style, { flex: 'none', width: '200px' });
    const start = strip.getBoundingClientRect().left;
    const icons = [...top().querySelectorAll('.x-picture-lib > .itemIcon')];
    expect(icons.map((icon) => Math.round(icon.getBoundingClientRect().left - start))).toEqual(expected);
    // The first tile in the document is the first picture in either direction; reversing changes
    // only where it stands.
    expect(icons[0]?.querySelector('img')?.src).toMatch(/0\.jpg$/);
  });

  test('hands its pictures to the sheet, and hears what has become of them', async () => {
    const callback = vi.fn();
    const row = show(PictureLib.create({ viewConfig: { callback, myPictureSheetOptions: { limit: 3 } } }));
    row.setPictures([entry('a.jpg'), entry('b.jpg')]);
    row.el.click();
    // The second click must not open a second sheet: the row and one sheet make two.
    row.el.click();
    await until(() => expect(shown).toHaveLength(2));
    const cards = (): number => top().querySelectorAll('.panelPictureContainer').length;
    // Two pictures and one card for adding another; this also reaches the limit of three.
    expect(cards()).toBe(3);

    press('Add picture');
    await until(() => expect(find('.x-card:not([inert]) input')).toBeTruthy());
    await choose(await draw(30, 20));
    // The third picture has taken the place of the empty card, so the count stays at three while
    // the file input is gone.
    await until(() => expect([cards(), find('input')]).toEqual([3, null]));
    find('.x-card:not([inert]) button').click();
    // In place of the picture there is room again.
    await until(() => expect(find('input')).toBeTruthy());
    (shown.at(-1) as Component).hide(false);
    // A new picture that is taken out again before saving leaves no entry behind, not even a
    // deleted one.
    expect(statuses(callback)).toEqual(['saved', 'saved']);
  });

  test('keeps in mind what was deleted when the sheet is opened again', async () => {
    const callback = vi.fn();
    const row = show(PictureLib.create({ viewConfig: { callback } }));
    row.setPictures([entry('a.jpg'), entry('b.jpg')]);
    for (const expected of [
      ['deleted', 'saved'],
      ['deleted', 'deleted'],
    ]) {
      row.callHandler();
      // The row's own list shrinks from 2 to 1 to 0 while the sheet is still open, whereas the
      // callback keeps getting both entries, with the removed ones marked as deleted.
      const before = row.getPictures().length;
      press('Delete picture');
      await until(() => expect(row.getPictures()).toHaveLength(before - 1));
      (shown.at(-1) as Component).hide(false);
      expect(statuses(callback)).toEqual(expected);
      // Puts two seconds between this opening and the next call of `callHandler`.
      holdClock(Date.now() + 2000);
    }
  });

  test('marks the pictures that could not be sent', async () => {
    // Used up in the order of the requests: the first picture is accepted, the second refused.
    const answers = [{ temp_file: 'a.jpg' }, { success: false }];
    registerFake('TreeStore', { synchronize: (request) => answerRequest(request, answers.shift()) });
    const row = show(PictureLib.create({ viewConfig: { uploads: new TemporaryUploads() } }));
    row.callHandler();
    await choose(await draw(30, 20));
    await until(() => expect(top().querySelectorAll('button.kv-button-big')).toHaveLength(1));
    press('Add picture');
    await until(() => expect(find('.x-card:not([inert]) input')).toBeTruthy());
    await choose(await draw(20, 20));
    await until(() => expect(top().querySelectorAll('button.kv-button-big')).toHaveLength(2));
    (shown.at(-1) as Component).hide(false);
    const tiles = (): unknown[] =>
      [...top().querySelectorAll('.x-picture-lib > .itemIcon')].map((el) => el.textContent);
    // The accepted picture, the refused one with its mark, and the extra tile at the end.
    await until(() => expect(tiles()).toEqual(['', '!', '']));
  });

  test('opens without a connection only to take out what can’t be sent', () => {
    App.config.hasConnection = false;
    const row = show(PictureLib.create({}));
    row.setPictures([entry('a.jpg')]);
    row.callHandler();
    // With saved pictures only, the row stays alone and a message appears instead of the sheet.
    expect([shown.length, client.messages.length]).toEqual([1, 1]);
    row.setPictures([entry('a.jpg'), entry('failed', 'new')]);
    holdClock(Date.now() + 2000);
    row.callHandler();
    // One new entry that has failed is enough to open the sheet, and no further message comes.
    expect([shown.length, client.messages.length]).toEqual([2, 1]);
  });
});

test('on a phone, an empty sheet asks at once where the picture comes from', async () => {
  useDevice(new FakeDevice());
  show(PictureLib.create({})).callHandler();
  await until(() => expect(showOptionSheet).toHaveBeenCalledOnce());
  expect(find('input')).toBeNull();
});

describe('the crop', () => {
  // Measures how far each edge lies from that of the outer element, as a share of the outer width.
  // Negative values on the left and top, and positive ones on the right and bottom, mean that the
  // inner element sticks out. As shares, the values of a large window and a small icon can be
  // compared.
  const box = (el: Element, within: Element): number[] => {
    const [inner, outer] = [el.getBoundingClientRect(), within.getBoundingClientRect()];
    const edges = [
      inner.left - outer.left,
      inner.top - outer.top,
      inner.right - outer.right,
      inner.bottom - outer.bottom,
    ];
    return edges.map((edge) => edge / outer.width);
  };

  test('follows one finger and two, covers the window, and is what an icon shows', async () => {
    const picture = await ImageClass.fromFile(await draw(300, 200));
    const buttonDoneHandler = vi.fn();
    showView({ view: 'panelPictureCrop', config: { viewConfig: { picture, buttonDoneHandler } } });
    const target = find('.pictureCropContainer');
    const img = find('.pictureCropContainer img');
    // The window is square and the picture covers it by its shorter side, so its width is 300 /
    // 200 = 1.5 times that of the window.
    await until(() => expect(img.offsetWidth).toBe(Math.round(target.offsetWidth * 1.5)));

    const [x, y] = middle(target);
    // One finger lands, a second joins 50 pixels away, and they spread to 150 pixels before they
    // are lifted one by one.
    await touch(
      [[x, y]],
      [
        [x, y],
        [x + 50, y],
      ],
      [
        [x - 40, y],
        [x + 110, y],
      ],
      [[x - 40, y]],
      [],
    );
    // Without the pinch the factor would still be 1.5.
    expect(img.offsetWidth).toBeGreaterThan(target.offsetWidth * 1.7);
    await swipe([x, y], [x - 20, y - 10], [x - 60, y - 20]);
    // Pulls the picture much further down than it reaches, so that its upper edge has to stop at
    // that of the window; hence the exact 0 in the second value below.
    await swipe([x, y], [x, y + 50], [x, y + 300]);
    const cut = box(img, target);
    expect([cut[0]! < 0, cut[1], cut[2]! > 0, cut[3]! >= 0]).toEqual([true, 0, true, true]);

    press('Done');
    await until(() => expect(buttonDoneHandler).toHaveBeenCalledWith(picture));
    const icon = show(ItemIcon.create({ image: picture, size: 90 }));
    await until(() => expect((find('img') as HTMLImageElement).complete).toBe(true));
    // The icon is compared edge by edge with what the crop window showed, within 0.05 of the
    // width.
    for (const [edge, value] of box(find('img'), icon.el).entries()) expect(value).toBeCloseTo(cut[edge]!, 1);
  });

  test('is made with the keys, too, and left without one', async () => {
    const picture = await ImageClass.fromFile(await draw(200, 200));
    const buttonDoneHandler = vi.fn();
    const config = { viewConfig: { picture, buttonDoneHandler } };
    // Hiding the crop without "Done" must neither change the picture nor call the handler. The
    // same config is then used for a second try.
    showView({ view: 'panelPictureCrop', config }).hide(false);
    expect([picture.cropInfo, buttonDoneHandler.mock.calls]).toEqual([undefined, []]);

    showView({ view: 'panelPictureCrop', config });
    // An element that isn't displayed has a width of 0, so this waits until the crop can take the
    // focus and the keys.
    await until(() => expect(find('.kv-button-confirm').offsetWidth).toBeGreaterThan(0));
    find('.pictureCropContainer').focus();
    await userEvent.keyboard('++{ArrowRight}{ArrowRight}{ArrowRight}');
    press('Done');
    await until(() => expect(buttonDoneHandler).toHaveBeenCalledOnce());
    // At scale 1.2 a square picture sticks out by (1.2 - 1) / 2 = 0.1 of the window on each side.
    // The arrows end at that edge, and divided by the scale it is about 0.083 of the enlarged
    // picture.
    expect(picture.cropInfo).toEqual({ scale: expect.closeTo(1.2), x: 0, y: expect.closeTo(-0.1 / 1.2) });
  });
});

test('a photo too large to send is drawn smaller, others are sent as they are', async () => {
  const small = await draw(300, 200);
  expect((await ImageClass.fromFile(small)).file).toBe(small);
  const { file, source } = await ImageClass.fromFile(await draw(6000, 3000));
  const { width, height } = await createImageBitmap(file as Blob);
  // The longer side comes down from 6000 to 2560 and the shorter one by the same factor, from 3000
  // to 1280. The small file above is even the same object as before.
  expect([width, height, source]).toEqual([2560, 1280, expect.stringContaining('blob:')]);
});

describe("an item's pictures", () => {
  // For each picture, whether it has a reference and whether it is the main one (1) or not (0).
  const state = (item: Item): unknown[] =>
    (item.getPictures() ?? []).map(({ reference, displayPic }) => [!reference.isEmpty(), displayPic]);
  // Expects the item's screen to be the only thing open. The crop comes on top of it, and the wait
  // at the end makes sure that `find` reaches the screen again.
  const addPicture = async (): Promise<void> => {
    await choose(await draw(30, 20));
    await until(() => expect(find('.kv-button-confirm')?.offsetWidth).toBeGreaterThan(0));
    press('Done');
    await until(() => expect(shown).toHaveLength(1));
  };

  test('have a main one as long as there are any', async () => {
    const item = new Item({ name: 'Van' });
    // The screen writes `pictureChanged` into this very object, so the test keeps hold of it to
    // read the flag later.
    const viewConfig = { itemObject: item, pictureChanged: false };
    const screen = showView({ view: 'panelPicture', config: { viewConfig } }) as unknown as Carousel;
    await choose(await draw(30, 20));
    await until(() => expect(shown).toHaveLength(2));
    // Leaving the crop drops the chosen file: the item gets no picture and counts as unchanged.
    (shown.at(-1) as Component).hide(false);
    expect([state(item), viewConfig.pictureChanged]).toEqual([[], false]);

    await addPicture();
    expect([state(item), viewConfig.pictureChanged]).toEqual([[[true, 1]], true]);
    // Goes on to the empty card, as the next file has to be chosen there.
    screen.next();
    await addPicture();
    // Choosing the second picture as the main one takes that role from the first.
    find('.x-card:not([inert]) input[type="radio"]').click();
    expect(state(item)).toEqual([
      [true, 0],
      [true, 1],
    ]);

    // The second card is still in front, so the main picture is the one deleted here. Its entry
    // stays in its place without a reference, and the first picture becomes the main one again.
    await until(() => expect(find('.kv-button-decline').offsetWidth).toBeGreaterThan(0));
    press('Delete picture');
    await until(() =>
      expect(state(item)).toEqual([
        [true, 1],
        [false, 0],
      ]),
    );
    const radios = [...top().querySelectorAll<HTMLInputElement>('[type="radio"]')];
    expect(radios.findIndex(({ checked }) => checked)).toBe(0);
    screen.prev();
    await until(() => expect(find('.kv-button-decline').offsetWidth).toBeGreaterThan(0));
    press('Delete picture');
    // With nothing left to take over, no entry is the main one. Both emptied entries remain in the
    // list, yet `hasPictures` is false.
    await until(() =>
      expect([state(item), item.hasPictures()]).toEqual([
        [
          [false, 0],
          [false, 0],
        ],
        false,
      ]),
    );
  });

  test('are only shown to others', () => {
    const item = new Item({ name: 'Van' });
    item.setPicture({ pictureId: 3, reference: 'a.jpg', displayPic: 1 });
    showView({ view: 'panelPicture', config: { viewConfig: { itemObject: item, disabled: true } } });
    // The delete button is in the document but takes up no room, while the file input isn't there
    // at all.
    expect([top().querySelectorAll('.itemIcon').length, find('input'), find('.kv-button-decline').offsetWidth]).toEqual(
      [1, null, 0],
    );
  });
});

test('a picture is made larger up to three times, around what is touched, and turned with the phone', async () => {
  const image = await ImageClass.fromFile(await draw(300, 200));
  const viewer = showView({ view: 'panelPhoto', config: { viewConfig: { image } } }) as ViewPhoto;
  const frame = find('.picContainer');
  await until(() => expect(frame.offsetWidth).toBe(innerWidth));
  // The picture already fits the window, so making it smaller has no effect.
  viewer.changeSize(0.8);
  expect(frame.offsetWidth).toBe(innerWidth);
  // Eight steps are tried but six count: 1.2 ** 6 is about 2.99, and a seventh would give 3.58,
  // beyond three times. The point touched is at the left edge, so that edge stays at 0.
  for (let step = 0; step < 8; step++) viewer.changeSize(1.2, { x: 0, y: innerHeight / 2 });
  expect([frame.offsetWidth, Math.round(frame.getBoundingClientRect().left)]).toEqual([
    Math.round(innerWidth * 1.2 ** 6),
    0,
  ]);
  viewer.onOrientationChange('left');
  // Turned, the 300 by 200 picture stands upright, and its enlargement is given up so that it fits
  // the window again.
  expect(frame.offsetWidth / frame.offsetHeight).toBeCloseTo(200 / 300, 1);
  expect([frame.offsetWidth <= innerWidth, frame.offsetHeight <= innerHeight]).toEqual([true, true]);
});
