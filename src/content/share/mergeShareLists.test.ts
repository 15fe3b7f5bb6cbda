// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { findUnlistedShares, isActiveShare, mergeShareLists } from './mergeShareLists';
import { parseShareList } from './shareRecords';
import { createShare, now } from './testing/createShare';

test('updates the stored links with the status that the engine reports', () => {
  const known = parseShareList({
    shares: [
      { id: 'closed', status: 'revoked' },
      { id: 'passed', status: 'active', expiresAt: now - 1 },
      { id: 'back-again', status: 'active', hasPin: true },
      { id: 'elsewhere', status: 'active' },
    ],
  });
  // `elsewhere` is left out here and `gone-now` is absent from the report, so each side has a link
  // that the other lacks.
  const shares = ['closed', 'passed', 'back-again', 'gone-now'].map((id) =>
    createShare(id, { status: 'missing' }),
  );
  const merged = mergeShareLists(shares, known ?? [], now);
  // Results follow the stored order. `passed` is reported as active, but `now - 1 <= now` turns it
  // into `expired`.
  expect(merged.map(({ status }) => status)).toEqual(['revoked', 'expired', 'active', 'missing']);
  // The report gives no revocation time, so the merge falls back to `now`.
  expect(merged[0]).toMatchObject({ revoked: true, revokedAt: now });
  expect(merged.filter((share) => isActiveShare(share, now))).toMatchObject([
    { id: 'back-again', hasPin: true },
  ]);
  const listed = new Set(shares.map(({ id }) => id));
  expect(findUnlistedShares(known ?? [], listed)).toMatchObject([{ id: 'elsewhere' }]);
});
