import { today } from '../../base/clock.ts';
import { Store } from '../../base/store.ts';
import { formatDate, SERVER_FORMAT } from '../../core/dates.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { LOG_LEVEL_ERROR, logDebug, logInfo, logInternal, ModelDebug } from '../../core/log.ts';
import type { Accuracy } from './accuracy.ts';

const PREFIX = 'controllerItemTracking :: sendLogsToServer: accuracyHistory: ';

/** For developers: why the recording of a trip did what it did. Kept while their switch is on. */
class TripLog extends Store<ModelDebug> {
  override model = ModelDebug;

  clearStore(): void {
    this.removeAll();
  }
}

export const logItemTracking = new TripLog();

/** A position, and what it was worth. */
export interface RatedFix {
  accuracy: Accuracy;
  timestamp: number;
}

export function logTrip(type: string, message = '', details?: unknown): void {
  const line = message + toJson(details);
  logDebug(`${type} ${line}`);
  if (getStartOptions().logTracking) logItemTracking.add({ dateTime: today(), type, message: line });
}

function toJson(details: unknown): string {
  try {
    return details === undefined ? '' : JSON.stringify(details);
  } catch {
    return '';
  }
}

/** Hands over how good the positions were and, while the switch is on, the whole log. */
export function sendTripLog(fixes: readonly RatedFix[]): void {
  const counts = [0, 1, 2, 3, 4, 5].map((accuracy) => {
    return `${accuracy}: ${fixes.filter((fix) => fix.accuracy === accuracy).length}`;
  });
  const lines = fixes.map(({ timestamp, accuracy }) => `${writeTime(new Date(timestamp))} ${accuracy}\n`);
  logInfo(`${PREFIX}\nsummary count:  ${counts.join(', ')}\n${lines.join('')}`);
  if (!getStartOptions().logTracking || logItemTracking.getCount() === 0) return;
  const rows = logItemTracking.records.map(({ data: { dateTime, type, message } }) => {
    return `${writeTime(dateTime)} ${type} ${message}\n`;
  });
  logInternal(LOG_LEVEL_ERROR, PREFIX + rows.join(''));
}

export function writeTime(date?: Date): string {
  return date ? formatDate(date, SERVER_FORMAT) : '';
}
