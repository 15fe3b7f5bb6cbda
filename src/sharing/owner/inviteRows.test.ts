// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { normalizeInvite } from '../../engine/records/invite';
import { normalizeLease } from '../../engine/records/lease';
import {
  buildInviteRows,
  describeUsage,
  getTokenTopUps,
  type InviteRow,
  maskEmail,
} from './inviteRows';

/**
 * Passes raw records through the real normalizers and returns the single row. The case is spread
 * last, so it can override the invite id.
 */
const read = (row: object, leases: object[] = []) =>
  buildInviteRows(
    [normalizeInvite({ invite_id: 'i', ...row })],
    leases.map(normalizeLease),
  )[0] as InviteRow;

/**
 * Spread first in the cases below, so that they can replace single fields, such as the stop
 * percentage with null.
 */
const tokens = {
  cap_unit: 'tokens',
  cap_amount: 5_000_000,
  cap_period: 'monthly',
  sponsor_quota_stop_pct: 70,
};

it.each([
  [{ invite_used_amount: 3, invite_total_cap: 12.5, cap_amount: 10 }, 'spent $3 / $12.50'],
  [{ grants: [{ used_amount: 1.5 }, {}, { used_amount: 1 }] }, 'spent $2.50'],
  [{ cap_amount: null }, 'spent $0'],
  [{ cap_amount: null, has_unpriced: true }, 'spent $0 · price unknown'],
  [{ cap_amount: 5, expires_at: 1_798_000_000 }, /^spent \$0 \/ \$5 · until 12\/2\d$/],
  [
    { ...tokens, invite_used_amount: 1_200_000 },
    'spent 1.2M / 5M tokens · per month · stop at 70% of quota',
  ],
  [
    { ...tokens, sponsor_quota_stop_pct: null, grants: [{ used_amount: 500 }] },
    'spent 500 / 5M tokens · per month',
  ],
  [{ ...tokens, quota_known: false, invite_used_amount: 500 }, 'spent 500 / 5M tokens · per month'],
])('describes the usage of the invite %j', (row, text) => {
  const usageText = describeUsage(read(row));
  // The case with an end date needs a pattern, because the day depends on the local time zone: the
  // moment is 04:26 UTC, which is still the day before further west.
  if (typeof text === 'string') expect(usageText).toBe(text);
  else expect(usageText).toMatch(text);
});

// Blank labels and bot names are skipped, then the code is used, and last a translated fallback.
it.each([
  [{ label: ' ', snapshot: { name: '' }, code: 'TLV-1' }, 'TLV-1'],
  [{ snapshot: { name: 'Mira' }, code: 'TLV-1' }, 'Mira'],
  [{}, 'Code'],
])('finds a name for the invite %j', (row, name) => {
  expect(read(row).name).toBe(name);
});

it('extends only active leases of an invite, and none in the family tier', () => {
  // Grant b is revoked, and the lease 'other' belongs to no grant of this invite, so both must
  // drop out.
  const grants = [{ grant_id: 'a' }, { grant_id: 'b', status: 'revoked' }, { grant_id: 'c' }];
  const leases = ['a', 'b', 'c', 'other'].map((id) => ({ grant_id: id, lease_id: `l-${id}` }));
  expect(read({ trust_tier: 'client_scoped', grants }, leases).leases.map(({ id }) => id)).toEqual([
    'l-a',
    'l-c',
  ]);
  // The grants are the same, so the empty result comes from the preset, which has no number of
  // days.
  expect(read({ trust_tier: 'family_full', grants }, leases).leases).toEqual([]);
});

// Only the first two parts around '@' are used, so 'a@b@c' loses its end. Without '@' nothing is
// shown.
it.each([
  ['anna@example.org', 'a•••@example.org'],
  ['a@b@c', 'a•••@b'],
  ['nobody', '•••'],
])('masks the email address %s', (address, masked) => {
  expect(maskEmail(address)).toBe(masked);
});

const rental = {
  invite_id: 'i',
  trust_tier: 'client_scoped',
  cap_unit: 'usd',
  cap_amount: 10,
  snapshot: { name: 'Mira' },
  grants: [{ grant_id: 'g' }],
};

// In the first case the usage exceeds the limit by 24,400. Adding 5000, 10,000 and 20,000 gives
// 29,400, 34,400 and 44,400, each rounded up to two digits. A limit of 0 offers the fixed presets
// instead.
it.each([
  [{ cap_amount: 10_000, used_amount: 34_400 }, [30_000, 35_000, 45_000]],
  [{ cap_amount: 10_000, used_amount: 9000 }, [5000, 10_000, 20_000]],
  [{ cap_amount: 0, used_amount: 0 }, [1_000_000, 5_000_000, 20_000_000]],
])('with %o, offers only token limits above the current usage', (used, steps) => {
  const [row] = buildInviteRows([normalizeInvite({ ...rental, cap_unit: 'tokens', ...used })], []);
  expect(row && getTokenTopUps(row)).toEqual(steps);
});
