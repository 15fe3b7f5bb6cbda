/*
 * Checks which journal entries findTurnEntries assigns to a turn, by path, thread and time,
 * without rendering anything.
 */
import { expect, it } from 'vitest';
import type { TurnDigest } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { findTurnEntries } from './turnChanges';

const end = 1_000_000;
const digest: TurnDigest = {
  durationMs: 60_000,
  tools: [],
  at: end,
  memory: [{ path: 'MEMORY.md', kind: 'updated' }],
};

// The turn starts at end - 60,000, so with 120,000 ms of tolerance the accepted times run from end
// - 180,000 to end + 120,000, both included.
it.each([
  [{ at: end + 120_000 }, true],
  [{ at: end + 120_001 }, false],
  [{ at: end - 180_000 }, true],
  [{ at: end - 180_001 }, false],
  [{ threadId: 't' }, true],
  [{ threadId: 'other' }, false],
  [{ path: 'memory/x.md' }, false],
])('recognizes whether a journal entry with %j belongs to the turn: %s', (parts, expected) => {
  const entry = { id: 'e', at: end, path: 'MEMORY.md', kind: 'updated', canRevert: true, ...parts };
  expect(findTurnEntries([entry], makeMessage('m', end, { digest }), 't')).toHaveLength(
    Number(expected),
  );
});

it('journal entries during the turn take precedence over those shortly before or after it', () => {
  // Only the second and third times lie inside the turn; the last misses its start by 1 ms.
  const entries = [end + 5000, end, end - 60_000, end - 60_001].map((at) => ({
    at,
    path: 'MEMORY.md',
  }));
  expect(findTurnEntries(entries, makeMessage('m', end, { digest }), 't')).toEqual(
    entries.slice(1, 3),
  );
});
