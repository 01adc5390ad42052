import { expect, test } from 'vitest';
import { App } from './app.ts';
import { device, useDevice } from './device/device.ts';
import { playSound } from './sound.ts';
import { FakeDevice } from './testing/fake-device.ts';

const playing = (id: string): (string | null)[] =>
  [...document.querySelectorAll(`#${id} audio`)].map((audio) => audio.getAttribute('src'));

test('in a browser effects end one another, but not the background sound', () => {
  playSound('intro_music_short.mp3', true);
  playSound('_beep.wav');
  const effect = playSound('blub.mp3');
  expect(playing('backgroundAudioStream')).toEqual(['res/snd/intro_music_short.mp3']);
  expect(playing('audioStream')).toEqual(['res/snd/blub.mp3']);
  effect?.stop();
  playSound(undefined, true);
  expect([playing('audioStream'), playing('backgroundAudioStream')]).toEqual([[], []]);

  App.config.sound = false;
  expect(playSound('blub.mp3')).toBeUndefined();
  expect(playing('audioStream')).toEqual([]);
  App.config.sound = true;
});

test('a phone loads a sound before it plays it, and lets go of it at the end', async () => {
  const browser = device;
  const phone = new FakeDevice();
  useDevice(phone);
  const music = playSound('intro_music_short.mp3', true, true);
  await Promise.resolve();
  music?.setVolume(0.8);
  music?.stop();
  expect(phone.calls.map(([name]) => name)).toEqual(['preloadComplex', 'play', 'setVolume', 'stop', 'unload']);
  playSound('_beep.wav');
  expect(phone.calls.at(-1)).toEqual(['playMedia', '/android_asset/www/res/snd/_beep.wav']);
  useDevice(browser);
});
