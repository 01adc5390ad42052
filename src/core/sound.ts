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
  const container = containerFor(inBackground ? 'backgroundAudioStream' : 'audioStream');
  // An element that has left the page may play on.
  for (const audio of container.querySelectorAll('audio')) audio.pause();
  container.replaceChildren();
  if (!name) return undefined;
  const audio = document.createElement('audio');
  audio.src = FOLDER + name;
  container.append(audio);
  audio.play().catch(() => {});
  return {
    stop: () => {
      audio.pause();
      audio.remove();
    },
    setVolume: (volume) => {
      audio.volume = volume;
    },
  };
}

function containerFor(id: string): HTMLElement {
  let container = document.getElementById(id);
  if (!container) {
    container = document.createElement('div');
    container.id = id;
    container.hidden = true;
    document.body.append(container);
  }
  return container;
}
