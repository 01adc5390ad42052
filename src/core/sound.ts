import { endSignal } from '../base/end-signal.ts';
import { App } from './app.ts';
import type { PlayingSound } from './device/bridge.ts';
import { device } from './device/device.ts';
import { logDebug, logError } from './log.ts';

const FOLDER = 'res/snd/';

/**
 * Plays one of the client's own sounds, once. Background sound and effects don't disturb each other; a new sound ends
 * the one before it of its kind, and no name only ends that. `preload` lets a phone load the file first, which makes
 * it begin without delay.
 */
export function playSound(name?: string, inBackground = false, preload = false): PlayingSound | undefined {
  if (!App.config.sound) return undefined;
  logDebug(`Play: ${name ?? ''}`);
  try {
    if (!device.deviceReady) return playInPage(name, inBackground);
    if (!name) return undefined;
    return preload ? playLoaded(name, inBackground) : playMedia(name);
  } catch (error) {
    logDebug('Error in playing media file. Cannot play media file.', String(error));
    return undefined;
  }
}

function playMedia(name: string): PlayingSound {
  const folder = App.config.appOS === 'iOS' ? FOLDER : `/android_asset/www/${FOLDER}`;
  return device.playMedia(
    folder + name,
    () => logDebug('played sound'),
    (error) => logError(`playing sound failed: ${error}`),
  );
}

/** The file's name is its id. Loading also fails when the sound is loaded already, so it is played either way. */
function playLoaded(name: string, inBackground: boolean): PlayingSound {
  const { nativeAudio } = device;
  const loaded = inBackground
    ? nativeAudio.preloadComplex(name, FOLDER + name, 1, 5)
    : nativeAudio.preloadSimple(name, FOLDER + name);
  let stopped = false;
  const play = (): void => {
    if (!stopped) nativeAudio.play(name);
  };
  loaded.then(play, play);
  return {
    stop: () => {
      stopped = true;
      nativeAudio.stop(name);
      nativeAudio.unload(name);
    },
    setVolume: (volume) => nativeAudio.setVolume(name, volume),
  };
}

function playInPage(name: string | undefined, inBackground: boolean): PlayingSound | undefined {
  const audio = getPlayer(inBackground ? 'backgroundAudioStream' : 'audioStream');
  audio.pause();
  audio.removeAttribute('src');
  if (!name) return undefined;
  const source = FOLDER + name;
  start(audio, source, false);
  const isPlaying = (): boolean => audio.getAttribute('src') === source;
  return {
    play: () => {
      if (isPlaying()) audio.play().catch(() => {});
      else start(audio, source, false);
    },
    stop: () => {
      if (!isPlaying()) return;
      audio.pause();
      audio.removeAttribute('src');
    },
    setVolume: (volume) => {
      if (isPlaying()) audio.volume = volume;
    },
  };
}

/** Answers whether the browser lets it play. */
function start(audio: HTMLAudioElement, source: string, muted: boolean): Promise<boolean> {
  Object.assign(audio, { src: source, muted, volume: 1 });
  return audio.play().then(
    () => true,
    (error) => error.name !== 'NotAllowedError',
  );
}

/** Safari plays at any time what has played in a tap before. So these elements stay, and the first tap starts them. */
export function prepareSounds(): void {
  const listening = new AbortController();
  const onInput = async (): Promise<void> => {
    const players = PLAYERS.map(getPlayer).filter((audio) => audio.paused);
    const allowed = await Promise.all(players.map((audio) => start(audio, `${FOLDER}_beep.wav`, true)));
    for (const audio of players) if (audio.muted) audio.pause();
    if (allowed.every(Boolean)) endSignal(listening);
  };
  for (const name of ['touchend', 'click', 'keydown'] as const) {
    document.addEventListener(name, onInput, { capture: true, signal: listening.signal });
  }
}

const PLAYERS = ['audioStream', 'backgroundAudioStream'] as const;

function getPlayer(id: (typeof PLAYERS)[number]): HTMLAudioElement {
  const known = document.getElementById(id);
  if (known instanceof HTMLAudioElement) return known;
  const audio = document.createElement('audio');
  audio.id = id;
  document.body.append(audio);
  return audio;
}
