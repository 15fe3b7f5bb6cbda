/*
 * Checks how getDockState ranks competing signals and what it puts into each state. Raw lease
 * records go through the real normalizeLease first, so the cases also cover how its fields feed
 * the result. The table handles a bot that runs on the sponsor's budget. The tests after it cover
 * a guest on an own model and the filtering of the author's address.
 */
import { expect, it } from 'vitest';

import { normalizeLease } from '../../engine/records/lease';
import type { LimitRecord } from '../../engine/records/limit';
import { type DockState, getDockState } from './dockState';

/**
 * An error code followed by JSON details. The 5400 seconds must come out as 1 hour and 30 minutes.
 */
const quota = 'ERR_SPONSOR_QUOTA_PROTECTED {"sponsor_quota_stop_pct":70,"retry_after_sec":5400}';
/**
 * With a cap of 1000, a usage of 1000 is 100 percent and gives "out", while 900 is 90 percent and
 * gives a warning with 100 tokens left.
 */
const tokens: LimitRecord = { unit: 'tokens', unitKnown: true, cap: 1000 };

// Each row holds the case name, the error, the raw lease, the limit stored on the device and the
// expected part of the state.
it.each<[string, string | null, object, LimitRecord | undefined, Partial<DockState>]>([
  [
    'the end of access comes before all other errors',
    `${quota} ERR_LEASE_EXPIRED_READONLY`,
    {},
    tokens,
    { kind: 'readonly' },
  ],
  ['the lease has expired', null, { status: 'expired_readonly' }, undefined, { kind: 'readonly' }],
  [
    "the owner's subscription is protected",
    quota,
    { usage_pct: 100 },
    tokens,
    { kind: 'protected', stopPct: 70, retry: { hours: 1, mins: 30 } },
  ],
  [
    'a message was rejected because of the budget',
    'ERR_CAP_EXCEEDED: no more',
    {},
    undefined,
    { kind: 'out', unit: 'usd' },
  ],
  [
    'the token limit is used up',
    null,
    { used_amount: 1000 },
    tokens,
    { kind: 'out', unit: 'tokens' },
  ],
  [
    'the dollar budget is nearly used up',
    null,
    { budget_cap_usd: 20, budget_used_usd: 17, budget_pct: 85 },
    undefined,
    { low: { unit: 'usd', left: '$3.00', percent: 85 } },
  ],
  [
    'the token limit is nearly used up',
    null,
    { used_amount: 900 },
    tokens,
    { low: { unit: 'tokens', left: '100 tokens', percent: 90 } },
  ],
  [
    'no warning if the token usage is unknown',
    null,
    {},
    tokens,
    { kind: 'hints', low: null, paused: 'no' },
  ],
  ['the bot is paused', null, { status: 'paused' }, undefined, { paused: 'yes' }],
  [
    'a message was rejected because of a pause',
    'ERR_GRANT_PAUSED: not now',
    { status: 'paused' },
    undefined,
    { paused: 'refused' },
  ],
])('derives the dock state of a shared bot: %s', (_, error, lease, stored, state) => {
  // Compares only the fields that a row names. The fourth argument is left out, so the guest
  // counts as being on the sponsor's model.
  expect(getDockState(error, normalizeLease(lease), stored)).toMatchObject(state);
});

it('hides the sponsor budget when the guest pays alone', () => {
  // Both the full usage and the error would give "out" on their own. The last argument has to
  // override the two of them.
  const out = normalizeLease({ used_amount: 1000, status: 'active' });
  expect(getDockState('ERR_CAP_EXCEEDED', out, tokens, true)).toMatchObject({
    kind: 'hints',
    low: null,
  });
  // The end of the loan is checked before the own model is considered, so it still makes the bot
  // read-only.
  expect(
    getDockState(null, normalizeLease({ status: 'expired_readonly' }), tokens, true).kind,
  ).toBe('readonly');
});

it.each([
  ['https://anna.example/bots', 'https://anna.example/bots'],
  ['javascript:alert(1)', null],
  ['data:text/html,hello', null],
  ['//anna.example', null],
])('links to the author page only for a valid web address: %s', (address, authorPage) => {
  // getDockState copies the author page unchanged, so the rejected addresses must already have
  // become null in normalizeLease.
  const lease = normalizeLease({ status: 'expired_readonly', external_url: address });
  expect(getDockState(null, lease, undefined)).toEqual({ kind: 'readonly', authorPage });
});
