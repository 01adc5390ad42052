import { type Code, sameCode } from '../base/code.ts';
import { BALANCE_RECORD, ModelShares } from './booking.ts';
import type { BookingTimeline, Placed } from './booking-timeline.ts';
import { isRepeated, type Occurrence, overlaps, RepeatRule, type Span } from './repeat-rule.ts';

/** A period that somebody wants to book. */
export interface WantedPeriod {
  interval: Code;
  fromDate: Date;
  toDate: Date;
  interval_end?: Date;
}

export interface Availability {
  /** The bookings in the way, by their starts. */
  blocked: ModelShares[];
  /** What is left of the wanted period between them; nothing when nothing is in the way. Worked out when it's read. */
  readonly free: ModelShares[];
}

/** A booking in the way, and what it takes of the wanted period itself. */
interface Conflict extends Placed {
  /** A series takes any number of times from a period of many years. */
  listTaken: () => readonly Span[];
}

/**
 * Looks for everything that ever meets a wanted period, or one of its repetitions. Of a series the first
 * occurrence in the way is listed, with `expand` each that lies in the wanted period.
 */
export function findConflicts(
  timeline: BookingTimeline,
  wanted: WantedPeriod,
  ignoredCode?: Code,
  expand = false,
): Availability {
  const span = { from: wanted.fromDate.getTime(), to: wanted.toDate.getTime() };
  const rule = isRepeated(wanted.interval) ? RepeatRule.of(wanted) : undefined;
  const found = [...singlesInTheWay(timeline, span, rule), ...seriesInTheWay(timeline, span, rule, expand)]
    .filter(({ record: { data } }) => data.bookingType !== BALANCE_RECORD && !isIgnored(data.shareCode, ignoredCode))
    .sort((first, second) => startOf(first) - startOf(second) || first.place - second.place);
  return {
    blocked: found.map(({ record }) => (record.data.isGhost ? record : record.copy())),
    get free() {
      if (found.length === 0) return [];
      return gapsIn(
        span,
        found.flatMap(({ listTaken }) => listTaken()),
      );
    },
  };
}

const startOf = ({ record }: Placed): number => Number(record.data.fromDate);

function isIgnored(shareCode: Code, ignoredCode: Code | undefined): boolean {
  return ignoredCode !== undefined && sameCode(shareCode, ignoredCode);
}

function singlesInTheWay(timeline: BookingTimeline, span: Span, rule?: RepeatRule): Conflict[] {
  const candidates = rule ? timeline.singles : [...timeline.around(span)];
  return candidates
    .filter((single) => (rule ? rule.touches(single) : overlaps(span, single)))
    .map((single) => ({ ...single, listTaken: () => (overlaps(span, single) ? [single] : []) }));
}

function seriesInTheWay(
  timeline: BookingTimeline,
  span: Span,
  rule: RepeatRule | undefined,
  expand: boolean,
): Conflict[] {
  return timeline.series.flatMap((series) => {
    const own = RepeatRule.of(series.record.data);
    const first = own.findFirst(span);
    if (!first && !rule?.meets(own)) return [];
    const listed = expand && first ? own.during(span) : [first ?? rule?.findMeeting(own) ?? own.at(0)];
    return listed.map((occurrence: Occurrence) => ({
      record: series.record.getOccurrence(occurrence),
      place: series.place,
      listTaken: () => (expand ? [occurrence] : own.during(span)),
    }));
  });
}

/** What a span has left between the times that are taken. */
function gapsIn(span: Span, taken: readonly Span[]): ModelShares[] {
  const gaps: ModelShares[] = [];
  let freeFrom = span.from;
  for (const { from, to } of [...taken].sort((first, second) => first.from - second.from)) {
    if (freeFrom < from) gaps.push(makeGap(freeFrom, from));
    freeFrom = Math.max(freeFrom, to);
  }
  if (freeFrom < span.to) gaps.push(makeGap(freeFrom, span.to));
  return gaps;
}

function makeGap(from: number, to: number): ModelShares {
  return new ModelShares({ userCode: '-1', fromDate: new Date(from), toDate: new Date(to) });
}
