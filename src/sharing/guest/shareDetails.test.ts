// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SharingApi } from '../../engine/endpoints/sharing';
import { normalizeInvitation } from '../../engine/records/invitation';
import { normalizeLease } from '../../engine/records/lease';
import { normalizeRedemption } from '../../engine/records/redemption';
import { sharedBotsKey } from '../../engine/sharedBots';
import { makeBot } from '../../shell/engineState/testEngine';
import { formatLimit } from '../limitTexts';
import { getStoredShare } from '../sharedBots';
import { chooseGrantModel } from './chooseGrantModel';
import { saveLease, saveShare, toStoredShare } from './saveShare';
import { getShareBadge, getShareDetails, getUsedFraction, sharedBadgeText } from './shareDetails';

beforeEach(() => {
  localStorage.clear();
  // The clock stands at 1,000,000 ms, which is 00:16:40 UTC on 1 January 1970. Freshness and
  // expiry below are measured from there.
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => vi.useRealTimers());

/**
 * Builds a share as the engine sends it, before normalization. The models mix an object and a bare
 * string, so both forms are exercised; extra fields override the defaults.
 */
const wire = (grant: string, fields: object = {}) => ({
  grant_id: grant,
  sponsor_instance_id: `sponsor:${grant}`,
  sponsor_display_name: `Sponsor of ${grant}`,
  allowed_model_id: 'small',
  allowed_models: [{ id: 'small', label: 'Small' }, 'large'],
  cap_unit: 'tokens',
  cap_amount: 1000,
  ...fields,
});
const read = (answer: object, invitation: object = {}) =>
  toStoredShare(normalizeRedemption({ ...answer }), normalizeInvitation(invitation));
/**
 * The history scope comes from the invitation, not from the redemption, and ends up in the stored
 * contents.
 */
const redeemed = (grant: string, fields?: object) =>
  saveShare('a', read(wire(grant, fields), { history_scope: 'fresh_only' }));
const leaseOf = (grant: string, fields?: object) =>
  normalizeLease({ bot_id: 'a', ...wire(grant, fields) });
/**
 * The three inputs differ: undefined leaves the field out of the bot, null is passed on as null,
 * and an object is normalized like a lease.
 */
const detailsOf = (shared?: object | null) =>
  getShareDetails(
    makeBot('a', shared === undefined ? {} : { shared: shared && normalizeLease(shared) }),
  );

it('reads sponsor, models and limit of a redeemed gift, and recognises a rental', () => {
  const { grant_id, ...rest } = wire('one');
  const plain = read({ grant_id, ...rest });
  expect(plain).toMatchObject({
    kind: 'gift',
    sponsor: 'Sponsor of one',
    allowedModels: [{ id: 'small', label: 'Small' }, { id: 'large' }],
    limitSeq85: { unit: 'tokens', cap: 1000 },
  });
  // No kind is given here, so the lease id alone turns the gift into a rent.
  expect(read(wire('one', { lease_id: 'l' })).kind).toBe('rent');
});

it('writes nothing to storage while reading share details', () => {
  redeemed('one');
  const before = localStorage.getItem(sharedBotsKey);
  // The spy sits on the prototype, so it catches writes through any storage object. The loop
  // covers the same grant, another grant, null and a missing record.
  const write = vi.spyOn(Storage.prototype, 'setItem');
  for (const shared of [wire('one'), wire('two'), null, undefined]) detailsOf(shared);
  expect(write).not.toHaveBeenCalled();
  // Comparing the content also catches a removal, which a spy on setItem would miss.
  expect(localStorage.getItem(sharedBotsKey)).toBe(before);
});

it('removes the data of the old grant when the bot moves to a new grant', () => {
  redeemed('one', { provider_label: 'Maker', lease_id: 'l' });
  // This save carries only the grant and its alias, so any other surviving field would be a
  // leftover of grant one.
  saveShare('a', { grantId: 'two', sponsorInstanceId: 'sponsor:two' });
  // Both times come from the frozen clock, so switchedAt serves as the expected value of at. The
  // comparison ignores keys that are undefined, which is how cleared fields pass.
  const { switchedFrom: _, switchedAt, ...stored } = getStoredShare('a') as Record<string, unknown>;
  expect(stored).toEqual({
    botId: 'a',
    kind: 'gift',
    at: switchedAt,
    grantId: 'two',
    sponsorInstanceId: 'sponsor:two',
  });
});

it('drops the models of the previous sponsor account when another account takes over', () => {
  const ofOne = { sponsor_instance_id: 'one', provider_label: 'Maker', model_label: 'Small' };
  const other = { grant_id: 'g', sponsor_instance_id: 'two' };
  redeemed('g', ofOne);
  // The grant is still g, so the sponsor's name stays while the provider, label and models of
  // account one must be gone.
  const fresh = { sponsor: 'Sponsor of g', provider: null, modelLabel: null, models: undefined };
  expect(detailsOf(other)).toMatchObject(fresh);
  // The alias of the grant names no different account, so the stored provider still applies.
  expect(detailsOf({ ...other, sponsor_instance_id: 'sponsor:g' })?.provider).toBe('Maker');
  // Once the new account is stored, the limit goes as well, because saveShare no longer merges the
  // old one.
  saveShare('a', { grantId: 'g', sponsorInstanceId: 'two' });
  expect(detailsOf(other)).toMatchObject({ ...fresh, limit: undefined });
});

it('matches the sponsor alias of a grant with the account behind it', () => {
  redeemed('g', { sponsor_instance_id: 'one', provider_label: 'Maker' });
  // The alias replaces the stored instance id, so account one survives only in
  // physicalInstanceSeq73. Without it, the id two below could not be told from one.
  saveShare('a', { sponsorInstanceId: 'sponsor:g', allowedModelId: 'large' });
  const providerOf = (id: string) =>
    detailsOf({ grant_id: 'g', sponsor_instance_id: id })?.provider;
  expect(['one', 'sponsor:g', 'two'].map(providerOf)).toEqual(['Maker', 'Maker', null]);
});

it('prefers the new label of a chosen model for two minutes or until the list changes', async () => {
  const labelIn = (label: string) => {
    const models = ['small', { id: 'large', label }];
    return detailsOf(wire('one', { allowed_models: models }))?.models?.[1]?.label;
  };
  // The list read here calls the model Old, and that is remembered as the label to be replaced.
  const choose = () =>
    chooseGrantModel('a', 'large', () =>
      detailsOf(wire('one', { allowed_models: [{ id: 'large', label: 'Old' }] })),
    );
  vi.spyOn(SharingApi, 'grantModel').mockResolvedValue({ model: 'large', label: 'New' });
  redeemed('one');
  await choose();
  expect(labelIn('Old')).toBe('New');
  // Newest is neither the old nor the new label, so the list has caught up and the remembered
  // label is deleted. The model is therefore chosen again before the time limit is tested.
  expect(labelIn('Newest')).toBe('Newest');
  await choose();
  // The remembered label is dropped only when its age exceeds the limit, hence one millisecond
  // more than two minutes.
  vi.advanceTimersByTime(120_001);
  expect(labelIn('Old')).toBe('Old');
});

it('stores the chosen model under the grant that offered it', async () => {
  redeemed('one', { lease_id: 'l' });
  vi.spyOn(SharingApi, 'grantModel').mockResolvedValue({ model: 'large', label: undefined });
  // Storage holds grant one while the share read here names two. Saving the choice is thus a
  // change of grant, which also clears lease id l.
  await chooseGrantModel('a', 'large', () => detailsOf(wire('two')));
  expect(getStoredShare('a')).toMatchObject({ grantId: 'two', allowedModelId: 'large' });
  expect(getStoredShare('a').leaseId).toBeUndefined();
});

it('prefers a just redeemed code over an older record of the bot for two minutes', () => {
  redeemed('one');
  redeemed('two');
  // Grant one was just switched away from, so a record naming it is taken as outdated. Grant three
  // was never left, so that record wins.
  expect(detailsOf(wire('one'))?.grantId).toBe('two');
  expect(detailsOf(wire('three'))?.grantId).toBe('three');
  // After two minutes the stored switch no longer outranks the bot's record, and grant one shows
  // again.
  vi.advanceTimersByTime(120_000);
  expect(detailsOf(wire('one'))?.sponsor).toBe('Sponsor of one');
});

it('shows the latest reported usage, and ignores leases of other grants', () => {
  redeemed('one');
  // The bot's own record stays at 10 used tokens throughout, so any other amount must come from a
  // stored lease.
  const bots = [makeBot('a', { shared: leaseOf('one', { used_amount: 10 }) })];
  const limit = () => formatLimit(bots[0] && getShareDetails(bots[0])?.limit);
  saveLease(leaseOf('two', { used_amount: 999 }), bots);
  expect(limit()).toBe('10 / 1K tokens');
  // With an empty grant id the lease id decides. None is stored, so l does not match and the lease
  // is ignored.
  saveLease(leaseOf('', { sponsor_instance_id: 'x', lease_id: 'l', used_amount: 999 }), bots);
  expect(limit()).toBe('10 / 1K tokens');
  saveLease(leaseOf('one', { used_amount: 500 }), bots);
  expect(limit()).toBe('500 / 1K tokens');
  // The stored amount is no longer fresh, so the bot's record comes first again and 500 gives way
  // to 10.
  vi.advanceTimersByTime(120_000);
  expect(limit()).toBe('10 / 1K tokens');
});

it('stores no lease of a bot that is no longer shared', () => {
  saveLease(leaseOf('one'), [makeBot('a', { shared: null })]);
  // The key must be absent altogether: saveLease returns before its first write.
  expect(localStorage.getItem(sharedBotsKey)).toBeNull();
  redeemed('one');
  // A null record also overrides a share that is still stored.
  expect(detailsOf(null)).toBeNull();
});

it('marks a shared bot even after access has ended, but not an own bot', () => {
  const markOf = (shared?: object | null) =>
    getShareBadge(
      makeBot('a', shared === undefined ? {} : { shared: shared && normalizeLease(shared) }),
    )?.text;
  const ended = { status: 'expired_readonly' };
  // Nothing is stored yet, so a missing record means an own bot. The ended one is marked by its
  // status alone, without a sponsor's name.
  expect([undefined, null, ended].map(markOf)).toEqual([
    undefined,
    undefined,
    'Shared with you · access ended',
  ]);
  redeemed('one');
  // The stored share now fills in for the missing record and supplies the sponsor of the ended
  // one, but null still means not shared.
  expect([undefined, null, ended].map(markOf)).toEqual([
    'Shared by Sponsor of one',
    undefined,
    'Shared by Sponsor of one · access ended',
  ]);
});

// At 00:16:40 the end on 2 January is still ahead, while 00:05:00 has passed. The last row has no
// end time and counts as ended by its status.
it.each([
  ['that is rented', wire('one', { kind: 'rent', expires_at: '1970-01-02' }), 'Rented'],
  [
    'whose rental period is over',
    wire('one', { kind: 'rent', expires_at: '1970-01-01T00:05:00Z' }),
    'Ended',
  ],
  ['whose access was revoked', { status: 'expired_readonly' }, 'Ended'],
])('shows a one-word badge for a bot %s', (_case, shared, word) => {
  redeemed('one', { lease_id: 'l' });
  const bot = makeBot('a', { shared: normalizeLease(shared) });
  expect(getShareBadge(bot)?.short).toBe(word);
});

it('formats the badge, the budget in dollars and the used part of it', () => {
  const rent = detailsOf({ kind: 'rent', sponsor_display_name: 'Anna', cap_usd: 20, used_usd: 5 });
  // A budget of 0 dollars allows no division and counts as fully used, so the expected fraction is
  // 1. The rental gives 5 / 20 = 0.25.
  const gift = detailsOf({ cap_usd: 0 });
  expect(rent && [sharedBadgeText(rent), formatLimit(rent.limit), getUsedFraction(rent)]).toEqual([
    'Rented · Anna',
    '$5.00 / $20.00',
    0.25,
  ]);
  expect(gift && [sharedBadgeText(gift), getUsedFraction(gift)]).toEqual(['Shared with you', 1]);
});

it('shows the shared contents only for the grant they came with', () => {
  redeemed('one');
  expect(detailsOf(wire('one'))?.contents?.history).toBe('fresh_only');
  // The contents were stored with grant one, so they must not appear under grant two, even though
  // they are still in storage.
  expect(detailsOf(wire('two'))?.contents).toBeUndefined();
});
