// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeLease } from '../engine/records/lease';
import { sharedBotsKey } from '../engine/sharedBots';
import { makeInstance } from '../models/testing/makeInstance';
import { makeBot } from '../shell/engineState/testEngine';
import { sharedBotFor, sharedBotOf, upsertSharedBot } from './sharedBots';

const instances = [makeInstance('mine'), makeInstance('other')];
/**
 * The prefix "sponsor:" means that this id identifies a grant, not an account of the sponsor.
 */
const shared = normalizeLease({
  sponsor_instance_id: 'sponsor:x',
  sponsor_display_name: 'Anna',
});

beforeEach(() => localStorage.clear());

it('shows no sponsor after the bot moved to an own account, while that account exists', () => {
  const bot = makeBot('a', { shared });
  const isSponsored = (instanceId: string, list = instances) =>
    sharedBotFor(bot, list, instanceId) !== null;
  // Nothing is stored for the bot yet, so even an account of the user's own counts as sponsored.
  expect(isSponsored('mine')).toBe(true);
  const listener = vi.fn();
  // The listener has to be added before the write, because the event is expected to have arrived
  // when upsertSharedBot returns.
  window.addEventListener('tolva:iux-shared', listener, { once: true });
  upsertSharedBot({ botId: 'a', ownInstanceId: 'mine' });
  expect(listener).toHaveBeenCalledOnce();
  expect(isSponsored('mine')).toBe(false);
  // The user's own account was removed and cannot answer any more, so the bot counts as sponsored
  // again.
  expect(isSponsored('mine', [])).toBe(true);
  // The sponsor's own id is compared first, so the stored switch to 'mine' does not matter here.
  expect(isSponsored('sponsor:x')).toBe(true);
});

it('prefers the sponsor data of the engine over the data stored on the device', () => {
  localStorage.setItem(sharedBotsKey, '{"a":{"sponsor":"Boris","provider":"Claude"}}');
  const kept = { sponsor: 'Boris', provider: 'Claude' };
  expect(sharedBotOf(makeBot('a'))).toMatchObject(kept);
  // The fields are merged one by one: the engine names Anna but gives no provider, so Claude still
  // comes from the storage.
  expect(sharedBotOf(makeBot('a', { shared }))).toMatchObject({ ...kept, sponsor: 'Anna' });
  // Null from the engine overrides the stored record, while an undefined field, as in the first
  // case, leaves the decision to the storage.
  expect(sharedBotOf(makeBot('a', { shared: null }))).toBeNull();
  expect(sharedBotOf(makeBot('b'))).toBeNull();
});
