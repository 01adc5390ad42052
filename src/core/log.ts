import { now, today } from '../base/clock.ts';
import { type DataOf, DataRecord, textField, valueField } from '../base/record.ts';
import { Store, type StoreEvents } from '../base/store.ts';
import { App, type StartOptions } from './app.ts';
import { maskNamed, maskSecrets } from './secrets.ts';

export const LOG_LEVEL_DEBUG = 0;
export const LOG_LEVEL_INFO = 1;
export const LOG_LEVEL_ERROR = 2;
export type LogLevel = typeof LOG_LEVEL_DEBUG | typeof LOG_LEVEL_INFO | typeof LOG_LEVEL_ERROR;

const LABELS = ['DEBUG', 'INFO', 'ERROR'] as const;

/** Asks for a deeper dump of an object than its first level. */
export interface DeepDump {
  kv_logObjectConfig: unknown;
  level?: number;
  maxLevel?: number;
}

const logFields = { dateTime: valueField<Date>(), type: textField(), message: textField() };

/** A line of a log: `type` is the level's name, six characters long. */
export class ModelDebug extends DataRecord<DataOf<typeof logFields>> {
  static override readonly fields = logFields;
}

interface MemoryLogEvents extends StoreEvents<ModelDebug> {
  /** An error came that the service should hear of. */
  error: [];
}

/** The last info and error lines of this run. */
class MemoryLog extends Store<ModelDebug> {
  declare readonly Events: MemoryLogEvents;
  override model = ModelDebug;

  log(type: string, message: string): void {
    const surplus = this.records.length - App.config.loggingLimit;
    if (surplus > 0) this.remove(...this.records.slice(0, surplus));
    this.add({ dateTime: today(), type, message });
  }

  clearStore(): void {
    this.removeAll();
  }
}

export const memoryLog = new MemoryLog();

type LogOptions = Pick<StartOptions, 'debug' | 'dev'>;

let readOptions = (): LogOptions => ({});
let readingOptions = false;

/** Where the developer's switches for the log come from. What is logged while they are read is lost. */
export function readLogOptionsFrom(read: () => LogOptions): void {
  readOptions = read;
}

function getOptions(): LogOptions {
  readingOptions = true;
  try {
    return readOptions();
  } finally {
    readingOptions = false;
  }
}

/** For developers, on the console alone. A line that no console asks for costs nothing. */
export function logDebug(message: string, details?: unknown): void {
  logInternal(LOG_LEVEL_DEBUG, message, details);
}

/** Answers the line without its level. */
export function logInfo(message: string, details?: unknown): string {
  return logInternal(LOG_LEVEL_INFO, message, details);
}

/**
 * Logs an error and reports it to the service; the same message twice in a row counts once. An exception is thrown
 * again to the caller, or with `reportOnly` handled as an uncaught one.
 */
export function logError(message: string, details?: unknown, exception?: unknown, reportOnly = false): string {
  if (readingOptions || message === App.config.lastError) return '';
  const line = logInternal(LOG_LEVEL_ERROR, message, details, { noReport: exception !== undefined });
  if (exception !== undefined) {
    if (!reportOnly) throw exception;
    logUncaughtError(message, null, null, null, exception);
  }
  App.config.lastError = message;
  alertDeveloper(line);
  return line;
}

function alertDeveloper(line: string): void {
  if (!getOptions().dev || App.config.itemTracking.isTrackingActive) return;
  console.warn(line);
  globalThis.alert?.(`An error occured:\n\n${line}`);
}

/** For errors that no code caught. Browsers report the errors of foreign scripts at line 0, without saying more. */
export function logUncaughtError(
  message: unknown,
  file: string | null,
  line: number | null,
  column: number | null,
  error: unknown = new Error(String(message)),
): void {
  if (line === 0) return;
  const stack = error instanceof Error ? error.stack : String(error);
  logError(`Unhandled: ${message}\nFile: ${file}\nLineNumber: ${line}\nColumnNumber: ${column}`, stack);
}

/** Builds a line and hands it to the console and to the memory log. */
export function logInternal(
  level: LogLevel,
  message: string,
  details?: unknown,
  { withExecTime = true, noReport = false } = {},
): string {
  if (readingOptions) return '';
  const { debug } = getOptions();
  const onConsole = typeof debug === 'number' && debug <= level;
  const time = withExecTime ? `[ExecTime: ${String(getExecutionTime()).padStart(5)}]` : '';
  if (level === LOG_LEVEL_DEBUG && !onConsole) return '';
  const text = maskSecrets(message + dump(details));
  const label = LABELS[level].padEnd(6);
  if (onConsole) console.log(`${label} ${time}${text}`);
  if (level !== LOG_LEVEL_DEBUG) updateLogView(level, label, text, noReport);
  return time + text;
}

function updateLogView(level: LogLevel, type: string, message: string, noReport: boolean): void {
  if (!App.config.loggingActivated) return;
  memoryLog.log(type, message);
  if (level === LOG_LEVEL_ERROR && !noReport) memoryLog.fireEvent('error');
}

let timeStamp: number | undefined;

/** Milliseconds since it was asked last. */
export function getExecutionTime(reset = false): number {
  const before = timeStamp;
  timeStamp = now();
  return reset || before === undefined ? 0 : timeStamp - before;
}

function dump(details: unknown): string {
  if (!details) return '';
  if (!isDeepDump(details)) return logObject(details);
  return logObject(details.kv_logObjectConfig, details.level, details.maxLevel);
}

function isDeepDump(details: unknown): details is DeepDump {
  return typeof details === 'object' && details !== null && 'kv_logObjectConfig' in details;
}

/** A value as text: an object with a line for each property, those inside it down to `maxLevel`. */
export function logObject(value: unknown, depth = 1, maxLevel = 1): string {
  if (typeof value === 'function') return '[function]';
  if (typeof value === 'string') return value;
  if (typeof value !== 'object' || value === null) return '';
  if (value instanceof Error) return value.stack ?? String(value);
  let text = '';
  for (const name in value) {
    const property = maskNamed(name, (value as Record<string, unknown>)[name]);
    if (typeof property === 'function' || name === 'proto') continue;
    text += `\n${'  '.repeat(depth)}${name}:`;
    if (isPlainObject(property) && depth < maxLevel) text += logObject(property, depth + 1, maxLevel);
    if (property) text += `"${property}",`;
  }
  return text;
}

function isPlainObject(value: unknown): value is object {
  return Object.prototype.toString.call(value) === '[object Object]';
}
