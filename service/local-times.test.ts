import { expect, test } from 'vitest';
import { hourOfLocalDay, writeLocalTime } from './local-times.ts';

test.each(['2026-03-28', '2026-10-24'])('after the night of %s, in which the clocks change, ten is ten', (date) => {
  const time = Date.parse(`${date}T12:00:00Z`) / 1000;
  const hours = [0, 10, 23].map((hour) =>
    writeLocalTime(hourOfLocalDay(time, 'Europe/Berlin', 1, hour), 'Europe/Berlin'),
  );
  expect(hours.map((shown) => shown.slice(11))).toEqual(['00:00', '10:00', '23:00']);
});
