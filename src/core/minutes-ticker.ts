import { MINUTE, now } from '../base/clock.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { App } from './app.ts';
import { device } from './device/device.ts';
import { onPause, onResume } from './life-cycle.ts';
import { logDebug, logInfo } from './log.ts';
import { deviceZone } from './time-zones.ts';

/** After so long without any input a desktop browser pauses, at the next tick. */
const IDLE_TIME = 2 * MINUTE;
/** A timer may run a moment early: the minute that it ran for doesn't come twice. */
const EARLY = 100;
const INPUTS = ['mousedown', 'mousemove', 'keydown', 'scroll', 'touchstart'];

const minutesTicker = new DelayedTask(fireMinutesTicker);
let started = false;
/** The minute and the zone of the times on the screen. */
let shownMinute = '';
let lastUserActivity: number | undefined;

/** The first call starts the ticker; it then fires on every full minute, and the times on the screen change. */
export function fireMinutesTicker(): void {
  if (started) {
    logDebug('Firing minutes ticker...');
    App.fireEvent('AppMinutesTicker');
  }
  started = true;
  shownMinute = describeMinute();
  if (!device.deviceReady && App.config.deviceType.includes('desktop')) checkActivity();
  minutesTicker.delay(untilNextMinute());
}

function untilNextMinute(): number {
  const rest = MINUTE - (now() % MINUTE);
  return rest < EARLY ? rest + MINUTE : rest;
}

const describeMinute = (): string => `${Math.floor((now() + EARLY) / MINUTE)} ${deviceZone()}`;

/** The timer stands still while the device sleeps, and the user may have travelled. */
App.addListener('resume', () => {
  if (started && shownMinute !== describeMinute()) fireMinutesTicker();
});

function checkActivity(): void {
  if (lastUserActivity === undefined) {
    logInfo('Init inactivityCheck...');
    lastUserActivity = now();
    for (const input of INPUTS) document.addEventListener(input, noteActivity, { capture: true, passive: true });
  } else if (!isBusy() && now() - lastUserActivity > IDLE_TIME) {
    logInfo('Inactivity after 120s, pausing...');
    onPause();
  }
}

/** Whoever drives touches nothing, and his trip is being recorded. */
function isBusy(): boolean {
  return Boolean(App.config.pausing || App.config.itemTracking.isTrackingActive);
}

function noteActivity(): void {
  lastUserActivity = now();
  if (!App.config.pausing) return;
  logInfo('Activity after pause, resuming...');
  onResume();
}
