/*
 * Checks how raw engine records become invites and access requests, with one table of cases for
 * each normalizer. The records hold only the fields that a rule depends on.
 */
import { expect, it } from 'vitest';
import { normalizeAccessRequest } from './accessRequest';
import { normalizeInvite } from './invite';

it.each([
  [
    'the total usage is preferred to the sum of all guests',
    { invite_used_amount: 3, grants: [{ used_amount: 1 }] },
    { spent: 3, limit: { used: 3 } },
  ],
  [
    'a token limit has no amount in dollars',
    { cap_unit: 'tokens', cap_amount: 10, grants: [{ used_amount: 1 }, { used_amount: 2 }] },
    { spent: null, budget: 10, limit: { used: 3 } },
  ],
  [
    'an unknown quota has no protection limit',
    { quota_known: false, sponsor_quota_stop_pct: 70 },
    { limit: { stopPct: null } },
  ],
  [
    'an invite paid from the pool has no account',
    { routing_mode: 'managed_pool', sponsor_instance_id: 'a' },
    { accountId: null },
  ],
  [
    'an old invite has the account ID in its model field',
    { allowed_model_id: 'a' },
    { accountId: 'a' },
  ],
])('reads the fields of an invite: %s', (_, raw, invite) => {
  // Compares just the fields named in the row, so the other fields of the invite may change
  // without breaking it.
  expect(normalizeInvite(raw)).toMatchObject(invite);
});

// The three readable forms are the same moment: seconds as a number, milliseconds as text and an
// ISO date. Unreadable text gives null, not the current time.
it.each([
  [1_700_000_000, 1_700_000_000_000],
  ['1700000000000', 1_700_000_000_000],
  ['2023-11-14T22:13:20Z', 1_700_000_000_000],
  ['soon', null],
])('reads the time of an access request from %j', (created_at, at) => {
  expect(normalizeAccessRequest({ request_id: 'r', message: ' ', created_at })).toMatchObject({
    id: 'r',
    message: null,
    email: null,
    at,
  });
});
