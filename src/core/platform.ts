import { page } from './app.ts';

export type FormFactor = 'phone' | 'tablet' | 'desktop';
export type System = 'iOS' | 'Android' | 'Mac' | 'Windows' | 'Linux' | 'unknown OS';

/** From here on there is room for the menu beside the screen. */
const DESKTOP_WIDTH = 700;

export function getSystem(): System {
  const { userAgent, maxTouchPoints } = navigator;
  // An iPad calls itself a Macintosh, but no Macintosh can be touched.
  if (/iPhone|iPad|iPod/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1)) return 'iOS';
  // Android names Linux, too.
  const systems = ['Android', 'Mac', 'Windows', 'Linux'] as const;
  return systems.find((system) => userAgent.includes(system)) ?? 'unknown OS';
}

/** The kind of device, unless the page says another one. */
export function getFormFactor(): FormFactor {
  if (page.config.formFactor) return page.config.formFactor;
  const system = getSystem();
  if (system !== 'iOS' && system !== 'Android') return 'desktop';
  return /iPhone|iPod|Android.*Mobile/.test(navigator.userAgent) ? 'phone' : 'tablet';
}

export function getDevice(): 'iOS' | 'Android' | 'web' {
  const system = getSystem();
  return system === 'iOS' || system === 'Android' ? system : 'web';
}

/** A tablet or a desktop with a window that is wide enough; a phone never is, however wide. */
export function isDesktopMode(): boolean {
  return getFormFactor() !== 'phone' && innerWidth >= DESKTOP_WIDTH;
}
