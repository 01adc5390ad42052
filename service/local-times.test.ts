/*
 * Checks how local times become instants and back, on days when the clocks change and for zones
 * known by name or just by an offset.
 */
import { expect, test } from 'vitest';
import { hourOfLocalDay, readLocalTime, readTimezone, writeLocalTime } from './local-times.ts';

test.each(['2026-03-28', '2026-10-24'])('after the night of %s, in which the clocks change, ten is ten', (date) => {
  // The day after each date has 23 or 25 hours, so midnight plus ten hours would show eleven or
  // nine.
  const time = Date.parse(`${date}T12:00:00Z`) / 1000;
  const hours = [0, 10, 23].map((hour) =>
    writeLocalTime(hourOfLocalDay(time, 'Europe/Berlin', 1, hour), 'Europe/Berlin'),
  );
  expect(hours.map((shown) => shown.slice(11))).toEqual(['00:00', '10:00', '23:00']);
});

test.each([
  ['Asia/Kolkata', '06:30'],
  ['Asia/Calcutta', '06:30'],
  ['ASIA/kolkata', '06:30'],
  ['Asia/Atlantis', '11:00'],
  ['Asia/Atlantis', '09:00', 180],
])('noon in %s is at %s, in a zone that nobody knows by its offset', (name, time, offset = 60) => {
  const noon = readLocalTime('2026-07-01 12:00', readTimezone({ name, offset }))!;
  expect(writeLocalTime(noon, 'UTC').slice(11)).toBe(time);
});
