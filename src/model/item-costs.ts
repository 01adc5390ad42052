import { type Code, sameCode } from '../base/code.ts';
import { registered } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { getStartOptions } from '../core/local-config.ts';
import { BalanceObject, type MemberSums } from './balance-object.ts';
import type { ModelShares } from './booking.ts';
import { BOOKING_COST, CostsDetailsModel, MOVEMENT_COST } from './cost.ts';
import type { CostPeriods } from './cost-periods.ts';
import { GROUP_EXPENSE } from './cost-split.ts';
import type { ItemStoreCost } from './cost-store.ts';
import type { ItemUser } from './item-user.ts';
import type { MovementDetailsModel } from './movement.ts';
import { dropRests } from './pay-off.ts';
import { myKey } from './people.ts';

const periodTemplate = {
  /** Everything that was accounted here, recurring definitions included. */
  costs: [] as CostsDetailsModel[],
  totalAllUsers: 0,
  /** Without what was paid by those who have left. */
  totalNotDeleted: 0,
  /** Those of the user of the client: his shares, … */
  totalMyUser: 0,
  totalMyUserBalance: 0,
  totalMyUserSavings: 0,
  /** … what he had a part in, and what he really bears. */
  totalMyUserFullCosts: 0,
  totalMyUserRealCosts: 0,
};

const memberTemplate = {
  userCode: undefined as Code | undefined,
  countMyCosts: 0,
  /** Entries of others in which the member has a part. */
  countOthersCosts: 0,
  /** What the member paid. */
  total: 0,
  totalSplitValue: 0,
  /** Positive: the others owe the member. */
  balance: 0,
  /** The same without what is left of some cents when everybody has paid. */
  openBalance: 0,
  userDeleted: true,
  userInvited: false,
  savings: 0,
  realCosts: 0,
  fullCosts: 0,
  sorter: 0 as string | number,
};

export type CostsPerPerson = BalanceObject<typeof periodTemplate, typeof memberTemplate>;
type Period = ReturnType<CostsPerPerson['getNewest']>;

/** What an item is asked for the sums of its costs. */
export interface ItemWithCosts {
  itemCode?: Code;
  users: readonly ItemUser[];
  readonly costs: { store: ItemStoreCost };
  getUser(userCode?: Code): ItemUser | undefined;
  getAllBookings(): ModelShares[];
  getAllMovements(): MovementDetailsModel[];
  isAnonymized(): boolean;
  getAllCosts(): CostPeriods;
}

/** A cost entry that waits for a connection. */
export interface QueuedCost {
  action: 'insert' | 'update' | 'delete';
  costsCode?: Code;
  costsIntervalCode?: Code;
  valuta?: unknown;
  [field: string]: unknown;
}

/**
 * Everything that counts as a cost, by balance period, the latest change first: the entries, what trips and closed
 * bookings cost, and what waits for a connection.
 */
export function listAllCosts(item: ItemWithCosts, withoutDefinitions: boolean): CostPeriods {
  const list = item.costs.store.getAllCosts(withoutDefinitions);
  for (const { data } of item.getAllMovements()) {
    if (!data.costsPer || !data.splitExplaination?.totalRealCosts) continue;
    list.put(fromMovement(data), data.createTime as Date);
  }
  const isAnonymized = item.isAnonymized();
  for (const booking of item.getAllBookings()) {
    const { data } = booking;
    if (!data.costsPer || !data.closeTime || !data.splitExplaination?.totalRealCosts) continue;
    // What hidden members do among themselves is nothing to the user.
    if (isAnonymized && sameCode(data.userCode, 0) && !(myKey() in data.splitExplaination.split)) continue;
    list.put(fromBooking(booking), countsFrom(booking));
  }
  for (const queued of registered('OfflineItems')?.getOfflineItems(item.itemCode) ?? []) applyQueued(list, queued);
  for (const { object } of list.periods) {
    object.costs.sort((first, second) => Number(second.data.modifyTime) - Number(first.data.modifyTime));
  }
  return list.finalize();
}

/** A series was closed once; each of its later times counts from its own end, or since it was entered after that. */
function countsFrom(booking: ModelShares): Date {
  const { isGhost, toDate, createTime, closeTime } = booking.data;
  if (!isGhost) return closeTime as Date;
  return Number(createTime) === Number(toDate) ? new Date(booking.getRealTime(toDate)) : (createTime as Date);
}

function fromMovement(data: MovementDetailsModel['data']): CostsDetailsModel {
  const { createTime, movementCode, costsPer, distance } = data;
  return deriveCost(data, {
    costType: MOVEMENT_COST,
    movementCode,
    sorter: `09_${formatDate(createTime as Date, 'YmdHis')}`,
    value: costsPer * distance,
    valuta: createTime,
    modifyTime: createTime,
  });
}

function fromBooking(booking: ModelShares): CostsDetailsModel {
  const { data } = booking;
  const entryTime = booking.getEntryTime();
  return deriveCost(data, {
    costType: BOOKING_COST,
    bookingCode: data.shareCode,
    sorter: `08_${formatDate(entryTime as Date, 'YmdHis')}`,
    value: data.costsPer * booking.getDurationInHours(),
    valuta: data.toDate,
    modifyTime: entryTime,
  });
}

type Usage = MovementDetailsModel['data'] | ModelShares['data'];

function deriveCost(
  { info, split, splitReceiver, userCode, splitExplaination }: Usage,
  cost: object,
): CostsDetailsModel {
  return new CostsDetailsModel({
    info,
    split,
    splitReceiver,
    userCode,
    splitExplaination,
    savings: (split?.length ?? 0) > 1,
    ...cost,
  });
}

function applyQueued(list: CostPeriods, queued: QueuedCost): void {
  const entry = new CostsDetailsModel(queued);
  const place = (): void => {
    if (entry.data.costsIntervalCode) list.putDefinition(entry);
    else list.put(entry, entry.data.valuta as Date);
  };
  const { costsCode, costsIntervalCode } = entry.data;
  // What has arrived without an answer has a code, and is among the item's costs.
  if (queued.action === 'insert' && costsCode <= 0 && costsIntervalCode <= 0) {
    place();
    return;
  }
  const isMeant = ({ data }: CostsDetailsModel): boolean =>
    (costsIntervalCode !== 0 && data.costsIntervalCode === costsIntervalCode) ||
    (costsCode !== 0 && data.costsCode === costsCode);
  const period = list.periods.find(({ object }) => object.costs.some(isMeant));
  if (!period) return;
  period.object.costs.splice(period.object.costs.findIndex(isMeant), 1);
  if (queued.action !== 'delete' || getStartOptions().dev) place();
}

/** What every member has paid, bears and owes in each balance period. */
export function sumCostsPerPerson(item: ItemWithCosts): CostsPerPerson {
  const sums: CostsPerPerson = new BalanceObject(memberTemplate, periodTemplate);
  for (const { from, object } of item.getAllCosts().periods) {
    const period = sums.addPeriod(from).object;
    let isChecked = !getStartOptions().dev;
    for (const cost of object.costs) {
      period.costs.push(cost);
      if (cost.data.costsIntervalCode) continue;
      addCost(sums, period, cost, item);
      if (!isChecked) checkBalance(period);
      isChecked = true;
    }
  }
  sums.finalize(item.users);
  for (const { object } of sums.periods) {
    const open = dropRests(Object.values(object.users));
    for (const [userCode, balance] of open) object.users[userCode]!.openBalance = balance;
  }
  return sums;
}

/** Tells developers when somebody gets what nobody owes. */
function checkBalance({ users }: Period): void {
  const rest = Object.values(users).reduce((sum, { balance }) => sum + balance, 0);
  if (Math.abs(rest) >= 0.005) alert({ msg: rest.toFixed(2) });
}

function addCost(sums: CostsPerPerson, period: Period, { data }: CostsDetailsModel, item: ItemWithCosts): void {
  const { userCode, value, costType } = data;
  const payer = sums.getMember(period, userCode);
  payer.total += value;
  payer.countMyCosts++;
  if (costType === GROUP_EXPENSE || costType === MOVEMENT_COST || costType === BOOKING_COST) {
    period.totalAllUsers += value;
    if (isMember(item, userCode)) period.totalNotDeleted += value;
    addShares(sums, period, data);
    return;
  }
  payer.balance += value;
  if (isMe(userCode)) period.totalMyUserBalance += value;
  const [receiver] = data.split;
  if (receiver === undefined) return;
  const row = sums.getMember(period, receiver);
  row.balance -= value;
  row.countOthersCosts++;
  if (isMe(receiver)) period.totalMyUserBalance -= value;
}

function addShares(sums: CostsPerPerson, period: Period, data: CostsDetailsModel['data']): void {
  // In a large group, a search for each of its members takes longer than everything else.
  const sharers = new Set(data.split.map(String));
  for (const [userCode, share] of Object.entries(data.splitExplaination?.split ?? {})) {
    const { splittedValue = 0, balanceChange, savings = 0, realCosts = 0 } = share;
    const fullCosts = sharers.has(userCode) ? data.value : 0;
    const row = sums.getMember(period, userCode);
    row.totalSplitValue += splittedValue;
    row.balance += balanceChange;
    row.savings += savings;
    row.fullCosts += fullCosts;
    row.realCosts += realCosts;
    if (!isMe(userCode)) {
      row.countOthersCosts++;
    } else {
      period.totalMyUser += splittedValue;
      period.totalMyUserBalance += balanceChange;
      period.totalMyUserSavings += savings;
      period.totalMyUserFullCosts += fullCosts;
      period.totalMyUserRealCosts += realCosts;
    }
  }
}

function isMember(item: ItemWithCosts, userCode: Code): boolean {
  const member = item.getUser(userCode);
  return member !== undefined && !member.removed;
}

function isMe(userCode: Code): boolean {
  return sameCode(userCode, App.config.myUserCode);
}

/** Whether nobody who is still a member has anything but zero. Not even a rounding rest counts as that. */
export function isBalanced<M extends MemberSums>(members: Record<string, M>, amount: (member: M) => number): boolean {
  return Object.values(members).every((member) => member.userDeleted || amount(member) === 0);
}
