import { expect, test } from 'vitest';
import { EventLog } from './eventLog';

test('keeps the latest events only, and knows which cursors still reach', () => {
  const log = new EventLog();
  const start = log.cursor;
  const ids = Array.from({ length: 70_000 }, (_, index) => log.add(`event ${index}`));
  expect(log.since(start)).toBeNull();
  expect(log.since(ids[39_000] ?? '')).toBeNull();
  const late = log.since(ids[69_997] ?? '');
  expect(late).toEqual([
    { id: ids[69_998], data: 'event 69998' },
    { id: ids[69_999], data: 'event 69999' },
  ]);
  const oldest = log.since(ids[39_999] ?? '');
  expect(oldest?.length).toBe(30_000);
  expect(oldest?.[0]?.data).toBe('event 40000');
  expect(log.since(log.cursor)).toEqual([]);
});

test('a few huge events push the others out', () => {
  const log = new EventLog();
  const first = log.add('small');
  for (let index = 0; index < 30; index += 1) log.add('x'.repeat(1024 * 1024));
  expect(log.since(first)).toBeNull();
  expect(log.since(log.cursor)).toEqual([]);
});
