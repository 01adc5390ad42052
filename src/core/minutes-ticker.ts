import { MINUTE, now } from '../base/clock.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { App } from './app.ts';
import { device } from './device/device.ts';
import { onPause, onResume } from './life-cycle.ts';
import { logDebug, logInfo } from './log.ts';

/** After so long without any input a desktop browser pauses, at the next tick. */
const IDLE_TIME = 2 * MINUTE;
const INPUTS = ['mousedown', 'mousemove', 'keydown', 'scroll', 'touchstart'];

const minutesTicker = new DelayedTask(fireMinutesTicker);
let started = false;
let lastUserActivity: number | undefined;

/** The first call starts the ticker; it then fires on every full minute, and the times on the screen change. */
export function fireMinutesTicker(): void {
  if (started) {
    logDebug('Firing minutes ticker...');
    App.fireEvent('AppMinutesTicker');
  }
  started = true;
  if (!device.deviceReady && App.config.deviceType.includes('desktop')) checkActivity();
  minutesTicker.delay(untilNextMinute());
}

/** A timer may run a moment early: the minute that it ran for doesn't come twice. */
function untilNextMinute(): number {
  const rest = MINUTE - (now() % MINUTE);
  return rest < 100 ? rest + MINUTE : rest;
}

function checkActivity(): void {
  if (lastUserActivity === undefined) {
    logInfo('Init inactivityCheck...');
    lastUserActivity = now();
    for (const input of INPUTS) document.addEventListener(input, noteActivity, { capture: true, passive: true });
  } else if (!App.config.pausing && now() - lastUserActivity > IDLE_TIME) {
    logInfo('Inactivity after 120s, pausing...');
    onPause();
  }
}

function noteActivity(): void {
  lastUserActivity = now();
  if (!App.config.pausing) return;
  logInfo('Activity after pause, resuming...');
  onResume();
}
