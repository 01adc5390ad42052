import { now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { formatDate, getTimezoneInfo, isToday, SERVER_FORMAT } from '../core/dates.ts';
import { EVERYBODY } from '../core/protocol.ts';
import { COST_FIELDS, type CostData, type CostsDetailsModel, writeCostSorter } from '../model/cost.ts';
import type { QueuedEntry } from '../net/offline-queue.ts';

/** The length of "2024-03-15". */
const DATE = 10;

/** What the service is told of a cost. */
export type CostRequest = Omit<
  QueuedEntry,
  'userCode' | 'sorter' | 'modifyTime' | 'changeTime' | 'offlineId' | 'isSent'
>;

/** The request that saves a cost, with the changes of its pictures. `opened`: what the form showed at first. */
export function toSaveRequest(
  cost: CostsDetailsModel,
  pictures: readonly object[],
  changedFields?: readonly string[],
  opened?: CostsDetailsModel,
): CostRequest & Record<(typeof COST_FIELDS)[number], unknown> {
  const { data } = cost;
  const action = getAction(cost);
  return {
    action,
    insertId: data.insertId,
    valuta: writeTime(action === 'insert' ? withTimeOfDay(data.valuta as Date) : (data.valuta as Date)),
    timezone: JSON.stringify(getTimezoneInfo(data.valuta as Date)),
    value: data.value,
    savings: data.savings ? 1 : 0,
    movements: data.movements ? 1 : 0,
    bookings: data.bookings ? 1 : 0,
    itemCode: data.itemCode as Code,
    info: data.info,
    split: writeSplit(data),
    costType: data.costType,
    pics: JSON.stringify(pictures),
    serverTimeDiff: App.config.serverTimeDiff,
    interval: action === 'insert' || data.costsIntervalCode ? data.interval : undefined,
    ...(action === 'insert' ? {} : getCode(data)),
    // A new cost that waits may be changed in two pages, too.
    ...(cost.isNew() && !data.offlineId ? {} : { changedFields: JSON.stringify(changedFields) }),
    ...(action === 'update' && opened ? { before: JSON.stringify(toSaveRequest(opened, []), [...COST_FIELDS]) } : {}),
  };
}

/** The request that deletes a cost. */
export function toDeleteRequest({ data }: CostsDetailsModel): CostRequest {
  return {
    action: 'delete',
    insertId: data.insertId,
    valuta: writeTime(data.valuta as Date),
    value: data.value,
    itemCode: data.itemCode as Code,
    info: data.info,
    interval: data.interval,
    split: writeSplit(data),
    costType: data.costType,
    ...(data.action === 'insert' ? {} : getCode(data)),
  };
}

/** What an entry that was opened from the queue brings along. */
export type OpenedEntry = Pick<Partial<CostData>, 'offlineId' | 'modifyTime'>;

/** The same request, to be kept until there is a connection. Whoever joins meanwhile has no part in it. */
export function toQueuedEntry(request: CostRequest, { offlineId, modifyTime }: OpenedEntry = {}): QueuedEntry {
  const { action, itemCode, valuta, interval, costType } = request;
  const members = request.split === FOR_ALL && lookup('TreeStore').getItem(itemCode)?.getUserCodes(false, true);
  const time = new Date(now());
  // What is still to come is listed, but doesn't count yet.
  const isAhead = valuta > writeTime(time);
  // The service asks whether an entry is dated the day on which it was made.
  const made = offlineId && modifyTime ? writeTime(modifyTime) : '';
  const isOfThatDay = made.startsWith(valuta.slice(0, DATE));
  return {
    ...request,
    ...(members ? { split: JSON.stringify(members) } : {}),
    ...(action === 'insert' ? { [isAhead ? 'costsIntervalCode' : 'costsCode']: -1 } : {}),
    userCode: App.config.myUserCode as Code,
    sorter: writeCostSorter(itemCode, valuta, costType, Boolean(interval)),
    modifyTime: isOfThatDay ? made : writeTime(time),
    changeTime: Math.floor((now() - App.config.serverTimeDiff) / 1000),
    offlineId: offlineId === undefined ? undefined : Number(offlineId),
  };
}

/** What waits as a new cost stays one, however often it is changed. */
function getAction(cost: CostsDetailsModel): QueuedEntry['action'] {
  const { offlineId, action } = cost.data;
  if (offlineId) return action as QueuedEntry['action'];
  return cost.isNew() ? 'insert' : 'update';
}

function getCode({ costsCode, costsIntervalCode }: CostData): Pick<CostRequest, 'costsCode' | 'costsIntervalCode'> {
  return costsIntervalCode ? { costsIntervalCode } : { costsCode };
}

const FOR_ALL = JSON.stringify([EVERYBODY]);

/** Nobody: the service takes all members. */
function writeSplit({ split, isForAll }: CostData): string {
  if (isForAll) return FOR_ALL;
  return JSON.stringify(split.length > 0 ? split : null);
}

/** Today's costs were paid just now; of other days only the day is known. */
function withTimeOfDay(valuta: Date): Date {
  if (!isToday(valuta)) return valuta;
  const time = new Date(now());
  time.setMilliseconds(0);
  return time;
}

function writeTime(date: Date): string {
  return formatDate(date, SERVER_FORMAT);
}
