/*
 * Fills logs in memory and reads them back with cursors taken at different moments. An empty list
 * means that nothing was missed, null that something may have been. The limit on entries, the
 * limit on total length and the reset of a workspace each lead to null here.
 */
import { expect, test } from 'vitest';
import { EventLog } from './eventLog';

test('keeps only the latest events, and refuses cursors that are too old', () => {
  const log = new EventLog();
  const start = log.cursor;
  const ids = Array.from({ length: 70_000 }, (_, index) => log.add('home', `event ${index}`));
  expect(log.since(start, ['home'])).toBeNull();
  expect(log.since(ids[39_000] ?? '', ['home'])).toBeNull();
  const late = log.since(ids[69_997] ?? '', ['home']);
  expect(late).toEqual([
    { id: ids[69_998], data: 'event 69998' },
    { id: ids[69_999], data: 'event 69999' },
  ]);
  // Numbers start at 1, so this cursor is 40000 and the oldest entry 40001: nothing is missing
  // between them.
  const oldest = log.since(ids[39_999] ?? '', ['home']);
  expect(oldest?.length).toBe(30_000);
  expect(oldest?.[0]?.data).toBe('event 40000');
  expect(log.since(log.cursor, ['home'])).toEqual([]);
});

test('a few huge events push older ones out of the log', () => {
  const log = new EventLog();
  const first = log.add('home', 'small');
  for (let index = 0; index < 30; index += 1) log.add('home', 'x'.repeat(1024 * 1024));
  expect(log.since(first, ['home'])).toBeNull();
  expect(log.since(log.cursor, ['home'])).toEqual([]);
});

test('returns the events of several homes in one order', () => {
  const log = new EventLog();
  const start = log.cursor;
  for (const home of ['hers', 'his', 'ours', 'hers']) log.add(home, `in ${home}`);
  const readSince = (homes: string[]) => log.since(start, homes)?.map(({ data }) => data);
  expect(readSince(['hers', 'ours'])).toEqual(['in hers', 'in ours', 'in hers']);
  const known = log.cursor;
  // The reset takes number 5 for itself, so the cursor 4 becomes too old for "ours" only.
  log.resetWorkspace('ours');
  expect(log.since(known, ['hers', 'ours'])).toBeNull();
  expect(log.since(known, ['hers'])).toEqual([]);
  expect(log.since(log.cursor, ['ours'])).toEqual([]);
});
