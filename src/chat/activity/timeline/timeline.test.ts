/*
 * Tests the selection of a bot's events for one thread, their grouping by day and the clock
 * format, through the exports of the folder index.
 */
import { expect, it } from 'vitest';
import {
  type ActivityEvent,
  filterActivityEvents,
  formatClock,
  groupByDay,
  isMainThreadOf,
} from './index';

const event = (id: string, at: number, values: Partial<ActivityEvent> = {}): ActivityEvent => ({
  id,
  at,
  tool: 'bash',
  status: 'ran',
  meta: { origin: 'step' },
  origin: 'step',
  ...values,
});

it('a thread shows its own events, and the main thread also those without a thread', () => {
  // The id 'here' occurs twice to test that the first event with an id wins. 'nowhere' has neither
  // a bot id nor a thread id, so it can match only by bot name and in the main thread.
  const events = [
    event('here', 1, { botId: 'b', threadId: 't' }),
    event('here', 2, { botId: 'b', threadId: 't' }),
    event('nowhere', 3, { botName: 'Nora' }),
    event('elsewhere', 4, { botId: 'b', threadId: 'u' }),
    event('other', 5, { botId: 'c', threadId: 't' }),
  ];
  const idsOf = (isMain: boolean, name?: string) =>
    filterActivityEvents(events, 'b', name, 't', isMain).map(({ id }) => id);
  expect(idsOf(true, 'Nora')).toEqual(['nowhere', 'here']);
  expect(idsOf(false, 'Nora')).toEqual(['here']);
  expect(idsOf(true)).toEqual(['here']);
  // Without a thread id the result is empty, even for events that have no thread either.
  expect(filterActivityEvents(events, 'b', 'Nora', undefined)).toEqual([]);
  // A mainThreadId takes precedence over threadId, which counts only when the former is missing.
  expect(isMainThreadOf({ threadId: 'a', mainThreadId: 't' }, 't')).toBe(true);
  expect(isMainThreadOf({ threadId: 'a', mainThreadId: 't' }, 'a')).toBe(false);
});

it('groups events by local calendar day', () => {
  // Months count from 0, so 4 is May. Local date parts keep the expected days the same in every
  // time zone.
  const at = (day: number, hour: number, minute = 0) =>
    new Date(2026, 4, day, hour, minute).getTime();
  const rows = [at(21, 9), at(20, 0), at(19, 23, 59), at(19, 8), at(3, 12)].map((time) =>
    event(`${time}`, time),
  );
  // The current time is 00:05 on the 20th, so 23:59 on the 19th is already yesterday, and the 21st
  // lies in the future and gets the plain 'date' label.
  const groups = groupByDay(rows, at(20, 0, 5));
  expect(groups.map(({ day, rows }) => [day.key, day.label, rows.length])).toEqual([
    ['2026-5-21', 'date', 1],
    ['2026-5-20', 'today', 1],
    ['2026-5-19', 'yesterday', 2],
    ['2026-5-3', 'date', 1],
  ]);
  expect(formatClock(at(1, 9, 5))).toBe('09:05');
});
