/*
 * Covers reading the list of subscriptions and the answer to a test of one account, including how
 * a state is chosen when the engine sends none.
 */
import { expect, it } from 'vitest';
import { normalizeSubscriptions, normalizeSubscriptionTest } from './subscription';

/**
 * The row is spread after `instance_id`, so a case could replace the id.
 */
const read = (row: object) => normalizeSubscriptions({ rows: [{ instance_id: 'a', ...row }] })[0];

// The 15 % and 1 % rows are at or below the low mark of 20. In the 'Rate-Limited' row the sent
// state beats the 90 % that are left.
it.each([
  [{ remaining_pct: 0.15 }, 15, 'low'],
  [{ remaining_pct: 0.5 }, 50, 'ready'],
  [{ remaining_pct: 1 }, 1, 'low'],
  [{ remaining_pct: '130' }, 100, 'ready'],
  [{ used_pct: 85 }, 15, 'low'],
  [{ quota: { left_pct: 0 } }, 0, 'exhausted'],
  [{ status: 'Rate-Limited', remaining_pct: 90 }, 90, 'exhausted'],
  [{ authenticated: false }, null, 'sign_in_required'],
  [{ status: 'who knows' }, null, 'ready'],
])('reads the remaining quota and the state from %j', (row, remainingPct, state) => {
  expect(read(row)).toMatchObject({ remainingPct, state });
});

it('lists each account once, and skips accounts that belong to one computer', () => {
  // Of these rows 'a' is kept once and three are skipped, so the limit of 40 is reached with
  // 'n38'.
  const items = [
    { instance_id: 'a', label: 'First', resets_at: 1_700_000_000 },
    { instance_id: 'a', label: 'Second' },
    { instance_id: 'b', source: 'local_computer' },
    { instance_id: 'c', device_id: 'd' },
    { label: 'nameless' },
    ...Array.from({ length: 50 }, (_, index) => ({ instanceId: `n${index}` })),
  ];
  const list = normalizeSubscriptions({ items });
  expect(list).toHaveLength(40);
  expect(list[0]).toMatchObject({ label: 'First', resetsAt: 1_700_000_000_000 });
  expect(list[1]).toMatchObject({ instanceId: 'n0' });
});

it.each([
  [
    { works: true, status: 'exhausted' },
    { works: true, state: 'ready' },
  ],
  [
    { result: 'OK', remaining_pct: 10 },
    { works: true, state: 'low', remainingPct: 10 },
  ],
  [
    { works: false, reason: 'reauth required' },
    { works: false, state: 'sign_in_required' },
  ],
  [{ state: 'offline' }, { works: false, state: 'offline' }],
])('reads the test response %j', (answer, result) => {
  // Members that a case does not list, such as a null `remainingPct`, are not compared.
  expect(normalizeSubscriptionTest(answer)).toMatchObject(result);
});
