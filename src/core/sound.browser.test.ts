/*
 * Follows sounds on both kinds of device: in a browser through two audio elements, one for the
 * background and one for effects, on a phone through the calls that reach the fake. The device and
 * `App.config.sound` are shared, so tests that change them put them back.
 */
import { expect, test, vi } from 'vitest';
import { App } from './app.ts';
import { device, useDevice } from './device/device.ts';
import { playSound, prepareSounds } from './sound.ts';
import { FakeDevice } from './testing/fake-device.ts';

/**
 * Gives the attribute as written, null for an element without a source and undefined if there is
 * no element.
 */
const playing = (id: string): string | null | undefined => document.getElementById(id)?.getAttribute('src');

test('in a browser effects end one another, but not the background sound', () => {
  playSound('intro_music_short.mp3', true);
  playSound('_beep.wav');
  const effect = playSound('blub.mp3');
  expect(playing('backgroundAudioStream')).toBe('res/snd/intro_music_short.mp3');
  expect(playing('audioStream')).toBe('res/snd/blub.mp3');
  effect?.stop();
  // No name with the background flag silences the background.
  playSound(undefined, true);
  expect([playing('audioStream'), playing('backgroundAudioStream')]).toEqual([null, null]);

  App.config.sound = false;
  expect(playSound('blub.mp3')).toBeUndefined();
  expect(playing('audioStream')).toBeNull();
  App.config.sound = true;
});

test('the elements that the first tap has started play all later sounds', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  prepareSounds();
  document.body.click();
  document.body.click();
  // Contexts are the elements `play` was called on; the set counts each once, however many taps
  // there were.
  const started = new Set(play.mock.contexts);
  expect(play.mock.contexts.every((audio) => (audio as HTMLAudioElement).muted)).toBe(true);
  await Promise.resolve();
  playSound('blub.mp3');
  // The latest call belongs to 'blub.mp3' and has to use one of the two elements already started,
  // now audible.
  const audio = play.mock.contexts.at(-1) as HTMLAudioElement;
  expect([started.size, started.has(audio), audio.muted]).toEqual([2, true, false]);
  play.mockRestore();
});

test('a phone loads a sound before it plays it, and lets go of it at the end', async () => {
  const browser = device;
  const phone = new FakeDevice();
  useDevice(phone);
  const music = playSound('intro_music_short.mp3', true, true);
  // Playing follows the loading, so the test lets pending promises run before it changes the
  // volume.
  await Promise.resolve();
  music?.setVolume(0.8);
  music?.stop();
  expect(phone.calls.map(([name]) => name)).toEqual(['preloadComplex', 'play', 'setVolume', 'stop', 'unload']);
  playSound('_beep.wav');
  expect(phone.calls.at(-1)).toEqual(['playMedia', '/android_asset/www/res/snd/_beep.wav']);
  useDevice(browser);
});
