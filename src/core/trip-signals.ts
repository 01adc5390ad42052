import { App } from './app.ts';
import { device } from './device/device.ts';

/** While a trip is recorded the whole client shows it, the phone's status bar included. */
export function fireTrackingRunning(): void {
  signalTrip(true);
}

export function fireTrackingStopped(): void {
  signalTrip(false);
}

function signalTrip(running: boolean): void {
  const { colorRedStrong, colorDarkGrayStrong } = App.config.theme;
  device.statusBar.setColor(running ? colorRedStrong : colorDarkGrayStrong);
  App.config.itemTracking.isTrackingActive = running;
  document.body.classList.toggle('recordPosition', running);
  App.fireEvent(running ? 'AppTrackingRunning' : 'AppTrackingStopped');
}
