/*
 * Plays the introduction with simulated timers, so that more than two minutes of story pass in
 * moments. The helpers read what a viewer would see on the stage and what the audio elements would
 * let him hear. The tests cover the whole course of the story, skipping, layout, buttons and
 * sound, at the end also on a simulated phone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { App } from '../../core/app.ts';
import { device, useDevice } from '../../core/device/device.ts';
import type { LanguageCode } from '../../core/protocol.ts';
import { FakeDevice } from '../../core/testing/fake-device.ts';
import { loadTexts } from '../../core/testing/texts.ts';
import { AppRes } from '../../core/texts.ts';
import { client, press, showScreen } from '../../toolkit/testing/screen.ts';
import { ViewIntro1 } from './introduction.ts';

/** The story with all its steps, in milliseconds. */
const STORY = 135_000;
const MUSIC = 'res/snd/intro_music_short.mp3';

beforeEach(() => {
  // Only these two functions are replaced; promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => {
  vi.useRealTimers();
  // The configuration is shared by the tests, so the one that switches sounds off must not silence
  // the next.
  App.config.sound = true;
});

/** What can be seen of the texts, as a reader would read it. */
function read({ stage }: ViewIntro1): string {
  const texts = [...stage.el.querySelectorAll<HTMLElement>('.infoText, .infoText *')];
  // An element also counts as hidden when one of its ancestors is still waiting for "show".
  const isHidden = (el: HTMLElement): boolean => el.closest('.anim:not(.show)') !== null;
  // Only elements without children are read, or a text would appear again as part of its parent.
  return texts
    .filter((el) => el.childElementCount === 0 && !isHidden(el))
    .map((el) => el.textContent)
    .join(' ');
}

/** What sounds, and how loud: effects or the music. */
function hear(kind: 'audioStream' | 'backgroundAudioStream'): string | undefined {
  const audio = document.getElementById(kind) as HTMLAudioElement | null;
  const source = audio?.getAttribute('src');
  // Gives, for example, the path of the music followed by " 0" when it plays unheard, and
  // undefined when nothing has been loaded.
  return source ? `${source} ${audio?.volume}` : undefined;
}

test.each<LanguageCode>([1, 2, 3, 4])('the story runs to its end in language %s and ends once', (language) => {
  loadTexts(language);
  const onEnd = vi.fn();
  const view = showScreen(ViewIntro1, { onEnd });
  const seen = new Set<string>();
  // Looks every half second, at most 270 times, and stops as soon as the end has been reported.
  for (let time = 0; time < STORY && onEnd.mock.calls.length === 0; time += 500) {
    vi.advanceTimersByTime(500);
    seen.add(read(view));
  }
  // Another full length of the story shows that the end isn't reported a second time.
  vi.advanceTimersByTime(STORY);
  expect(onEnd.mock.calls).toEqual([[view]]);
  expect([...seen].join()).not.toContain('MIS_RES');
  // Every step says several things, one after the other.
  expect(seen.size).toBeGreaterThan(40);
});

test('it can be skipped before it begins, also without the texts, and then nothing begins any more', () => {
  // With an empty text table the button can still be found, because its label has "Skip" as a
  // fallback.
  AppRes.load({ lang: {}, langCode: 1, version: '1' });
  const onEnd = vi.fn((view: ViewIntro1) => view.destroy());
  const view = showScreen(ViewIntro1, { onEnd });
  press('Skip');
  press('Skip');
  vi.advanceTimersByTime(STORY);
  expect(onEnd).toHaveBeenCalledTimes(1);
  // The first step was still waiting for its timer, which must not fill the stage once the screen
  // is gone.
  expect(view.stage.el.childElementCount).toBe(0);
});

test('opened by its name alone, it goes back at the end', () => {
  showScreen(ViewIntro1);
  press('Skip');
  vi.advanceTimersByTime(10);
  expect(client.goBack).toHaveBeenCalledTimes(1);
});

test('the next step begins as soon as the last element has left', () => {
  const view = showScreen(ViewIntro1);
  // The greeting: 3 seconds until it begins, 6 for its entries, and a moment for leaving.
  vi.advanceTimersByTime(9300);
  const logo = view.stage.el.querySelector('.p2');
  expect(view.stage.el.querySelector('.car')).toBeNull();
  // Stands for the end of the real transition. The next step is built within this call, so the car
  // is there without any more time passing.
  logo?.dispatchEvent(new Event('transitionend'));
  expect(view.stage.el.querySelector('.car')).not.toBeNull();
});

test('people and pictures are as large as a small phone lets them be', () => {
  const view = showScreen(ViewIntro1);
  view.setWidth(360);
  view.setHeight(640);
  vi.advanceTimersByTime(12_000);
  const size = (cls: string): number[] => {
    // Offset sizes ignore transforms, so a running animation doesn't disturb the measurement.
    const { offsetWidth, offsetHeight } = view.stage.el.querySelector(`.${cls}`) as HTMLElement;
    return [offsetWidth, offsetHeight];
  };
  expect([size('p1'), size('p2'), size('handMiddle')]).toEqual([
    [129, 200],
    [58, 200],
    [47, 47],
  ]);
});

test('all of it fits on a phone that lies on its side', () => {
  const onEnd = vi.fn();
  const view = showScreen(ViewIntro1, { onEnd });
  view.setWidth(667);
  view.setHeight(375);
  const { el } = view.stage;
  for (let time = 0; time < STORY && onEnd.mock.calls.length === 0; time += 3000) {
    vi.advanceTimersByTime(3000);
    // The class name is passed to expect() as a message, so that a failure says which element
    // sticks out.
    for (const { className, offsetTop, offsetHeight } of [...el.children] as HTMLElement[]) {
      // Heights are rounded.
      expect(offsetTop, className).toBeGreaterThan(-3);
      expect(offsetTop + offsetHeight, className).toBeLessThan(el.offsetHeight + 3);
    }
  }
  // Without this, the loop could have run out of time and checked only part of the story.
  expect(onEnd).toHaveBeenCalled();
});

test('a tap shows the buttons for three seconds, another one hides them', () => {
  const view = showScreen(ViewIntro1);
  // The button is private, hence the detour through unknown.
  const isShown = (): boolean => !(view as unknown as { nextButton: { hidden: boolean } }).nextButton.hidden;
  const tap = (): boolean => view.body.dispatchEvent(new Event('tap'));
  expect(isShown()).toBe(true);
  // The buttons are shown already when the screen opens, so the first tap hides them.
  tap();
  expect(isShown()).toBe(false);
  tap();
  // 2900 and 200 milliseconds lie on either side of the 3000 after which the buttons go.
  vi.advanceTimersByTime(2900);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(200);
  expect(isShown()).toBe(false);
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }));
  expect(isShown()).toBe(true);
});

test('no sound is heard while sounds are switched off', () => {
  App.config.sound = false;
  const onEnd = vi.fn();
  showScreen(ViewIntro1, { onEnd });
  // Long enough to get past the start of the music, which comes with the second step.
  vi.advanceTimersByTime(20_000);
  expect([hear('audioStream'), hear('backgroundAudioStream')]).toEqual([undefined, undefined]);
  vi.advanceTimersByTime(STORY);
  expect(onEnd).toHaveBeenCalled();
});

test('silenced before the music begins, it stays silent until the sound is wanted again', () => {
  const view = showScreen(ViewIntro1);
  press('Sound off');
  vi.advanceTimersByTime(20_000);
  const music = (): string | undefined => hear('backgroundAudioStream');
  // The music has been started but at volume 0, while an effect isn't even loaded.
  expect([music(), hear('audioStream')]).toEqual([`${MUSIC} 0`, undefined]);
  press('Sound on');
  vi.advanceTimersByTime(10);
  expect(music()).toBe(`${MUSIC} 1`);
  App.fireEvent('pause');
  expect(music()).toBe(`${MUSIC} 0`);
  App.fireEvent('resume');
  expect([music(), view.playEffects]).toEqual([`${MUSIC} 1`, true]);
  view.destroy();
  // Shows that the screen has stopped listening: a resume after its end must not bring the music
  // back.
  App.fireEvent('resume');
  expect(music()).toBeUndefined();
});

test('a phone stays awake for the story, and its music starts again after a pause', async () => {
  const browser = device;
  const phone = new FakeDevice();
  // Has to happen before the screen is built, which asks the device whether to offer a sound
  // button.
  useDevice(phone);
  App.config.appOS = 'iOS';
  const view = showScreen(ViewIntro1);
  vi.advanceTimersByTime(11_000);
  // Lets waiting promise callbacks run, which advancing the timers doesn't do.
  await Promise.resolve();
  App.fireEvent('pause');
  App.fireEvent('resume');
  view.destroy();
  // Keeps the calls for the music and those about staying awake; effects would make the list
  // depend on the story.
  const music = phone.calls.filter(([name, id]) => id === 'intro_music_short.mp3' || /wake|sleep/i.test(name));
  // The first "stop" and the second "play" come from pause and resume; the last three calls come
  // from destroying the screen.
  expect(music.map(([name]) => name)).toEqual([
    'keepAwake',
    'preloadComplex',
    'setVolume',
    'play',
    'stop',
    'play',
    'letSleep',
    'stop',
    'unload',
  ]);
  // Device and configuration are shared, so both are put back.
  App.config.appOS = 'noApp';
  useDevice(browser);
});
