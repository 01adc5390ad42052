import { device } from '../core/device/device.ts';
import { logError } from '../core/log.ts';

/** Takes the phone's own first picture away. When that fails, the start goes on below it. */
export function hideSplashScreen(): void {
  try {
    device.hideSplashScreen();
  } catch (error) {
    logError('Failed to hide splash screen', String(error));
  }
}
