import { dispatch, register } from '../base/registry.ts';
import { App } from './app.ts';
import type { DevicePicture, PictureSource } from './device/bridge.ts';
import { device } from './device/device.ts';
import { logDebug, logError, logInfo } from './log.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerDevice: DeviceController;
  }
}

export type DeviceOrientation = 'portrait' | 'left' | 'right';

/** Lets screens use the camera and the motion sensor. */
class DeviceController {
  private orientationChange?: { stop: () => void; activeOrientation: DeviceOrientation };

  /** Takes a picture or lets the user choose one; there is no call back when none comes of it. */
  async getPhoto(options: { source: PictureSource; callback: (picture: DevicePicture) => void }): Promise<void> {
    const { source, callback } = options;
    logDebug(`Asking for a picture: ${source}`);
    dispatch({ controller: 'controllerApp', action: 'showWait', wait: {} });
    let picture: DevicePicture | undefined;
    try {
      picture = await device.getPicture({ source, quality: 80, width: 640, height: 640 });
      logDebug(`Got a picture of ${picture.file.size} bytes`);
    } catch (error) {
      logInfo(`No picture: ${error}`);
    }
    restoreStatusBar();
    dispatch({ controller: 'controllerApp', action: 'hideWait' });
    if (picture) callback(picture);
  }

  /** Reports when the phone is turned to a side, and back. Small tilts change nothing. */
  watchOrientationChange({ onChange }: { onChange: (orientation: DeviceOrientation) => void }): void {
    this.stopWatchOrientationChange();
    const stop = device.watchAcceleration(
      500,
      ({ x }) => {
        const watch = this.orientationChange;
        if (!watch) return;
        const orientation = getOrientation(x, watch.activeOrientation);
        if (orientation === watch.activeOrientation) return;
        logDebug(`Device orientation is now ${orientation}`);
        watch.activeOrientation = orientation;
        onChange(orientation);
      },
      (error) => logError(`Cannot access watchAcceleration! ${error}`),
    );
    this.orientationChange = { stop, activeOrientation: 'portrait' };
  }

  stopWatchOrientationChange(): void {
    this.orientationChange?.stop();
    this.orientationChange = undefined;
  }
}

function getOrientation(x: number, previous: DeviceOrientation): DeviceOrientation {
  if (x > 8.5) return 'left';
  if (x < -8.5) return 'right';
  return Math.abs(x) < 2.5 ? 'portrait' : previous;
}

/** After its camera iOS leaves the bar over the client. */
function restoreStatusBar(): void {
  if (App.config.appOS !== 'iOS') return;
  device.statusBar.hide();
  device.statusBar.show();
}

register('controllerDevice', new DeviceController());
