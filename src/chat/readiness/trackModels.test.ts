// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { createStore } from '../../engine/store';
import { makeInstance } from '../../models/testing/makeInstance';
import { leasesCheck } from '../../sharing/leasesCheck';
import { connectedEngine, makeBot, makeMessage, settle } from '../../shell/engineState/testEngine';
import { claude, own } from './testStates';
import { isMoveToOwnModel, trackModels } from './trackModels';
import type { ReadinessValues } from './types';

beforeEach(() => {
  localStorage.clear();
  // This store lives outside the tracker and keeps its state between cases. A leftover 'unknown'
  // would delay the repairs.
  leasesCheck.set({ state: 'ok' });
});

const quota = 'Error: usage limit reached, try again in 5 minutes';

/**
 * Starts a tracker for a bot on account 'one', with a second account to switch to. By default the
 * latest message is a quota error, and the bot is shared only if a record is passed.
 */
async function open(
  model: string,
  shared?: object,
  messages = [makeMessage('n', 1, { text: quota })],
) {
  const bot = makeBot('a', {
    isDefault: true,
    ...(shared && { shared: normalizeLease(shared) }),
    modelSelection: { instanceId: 'one', model },
  });
  // The mock returns a copy of this array on each call, so choose can replace the bot and let the
  // engine load it like a change made elsewhere.
  const bots = [bot];
  const { engine } = await connectedEngine(({ calls }) => {
    calls.getBots.mockImplementation(async () => [...bots]);
    calls.getInstances.mockResolvedValue([makeInstance('one'), makeInstance('two')] as never);
    calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: null });
  });
  const refreshInstances = vi.spyOn(engine, 'refreshInstances');
  // A save that reports false leaves the selection as it was, so a broken model stays broken and a
  // repeated repair would show up in the calls.
  const saveModel = vi.spyOn(engine, 'saveModel').mockResolvedValue(false);
  // Only isSwitching is set, because trackModels fills in the model values during its first
  // refresh.
  const state = createStore({ isSwitching: false } as ReadinessValues);
  const models = trackModels(engine, state);
  await settle();
  const choose = async (instanceId: string) => {
    bots[0] = { ...bot, modelSelection: { instanceId, model: 'sonnet' } };
    await engine.refreshBots();
  };
  return { engine, saveModel, refreshInstances, state, models, choose };
}

it('tries to repair a missing model only once, also when that fails', async () => {
  const { engine, saveModel } = await open('gone');
  await engine.refreshInstances();
  await engine.refreshBots();
  // Both reloads still find the model 'gone', but the key of the repair was stored before the
  // save, so the failed attempt is not repeated.
  expect(saveModel.mock.calls).toEqual([['a', 'a-main', { instanceId: 'one', model: 'sonnet' }]]);
});

it('repairs a missing model when the leases are loaded, or after four seconds', async () => {
  vi.useFakeTimers();
  leasesCheck.set({ state: 'unknown' });
  const checked = await open('gone');
  expect(checked.saveModel).not.toHaveBeenCalled();
  // The tracker listens to this store and refreshes at once, so the save is expected without
  // waiting.
  leasesCheck.set({ state: 'ok' });
  expect(checked.saveModel).toHaveBeenCalledOnce();
  // Ends the first tracker, which would otherwise react to the next change of the shared store as
  // well.
  checked.models.stop();

  leasesCheck.set({ state: 'unknown' });
  const unchecked = await open('gone');
  // The limit is 4000 ms, so nothing may happen at 3999. One millisecond later 'unknown' is read
  // as 'failed', which is enough here because the account itself is known and only its model is
  // missing.
  vi.advanceTimersByTime(3999);
  expect(unchecked.saveModel).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(unchecked.saveModel).toHaveBeenCalledOnce();
  unchecked.models.stop();
  vi.useRealTimers();
});

it('shows the quota notice only while its model is selected, until it is dismissed', async () => {
  const { state, models, choose } = await open('sonnet');
  expect(state.get().quota?.text).toBe(quota);
  // The notice was first seen with one/sonnet, so it is hidden for two/sonnet and comes back with
  // the first account.
  await choose('two');
  expect(state.get().quota).toBeNull();
  await choose('one');
  expect(state.get().quota?.text).toBe(quota);
  models.dismissQuota();
  expect(state.get().quota).toBeNull();
});

it('switches the model only once for two calls, and shows a notice', async () => {
  const { engine, saveModel, state, models } = await open('sonnet');
  // The save has to succeed here, or switchModel would return before it sets the notice.
  saveModel.mockResolvedValue(true);
  // The first call sets isSwitching before it waits for the save, so the second one finds it set
  // and returns.
  await Promise.all([models.switchModel(), models.switchModel()]);
  expect(saveModel.mock.calls).toEqual([['a', 'a-main', { instanceId: 'two', model: 'sonnet' }]]);
  expect(engine.get().notice).toBe('Bot switched to two · sonnet');
  expect(state.get().isSwitching).toBe(false);
});

it('treats a shared bot as sponsored until the user asks for an own model', async () => {
  const { state, models, choose } = await open('sonnet', { sponsor_instance_id: 'one' });
  // The account 'two' is neither the sponsor's nor unknown, but no wish was expressed and no own
  // account is recorded, so this is not yet a move.
  await choose('two');
  expect(state.get().isSponsored).toBe(true);
  await choose('one');
  // The wish has to come before the change and while the same bot stays selected, because the
  // tracker drops it when the bot changes.
  models.requestOwnModel(true);
  await choose('two');
  expect(state.get().isSponsored).toBe(false);
});

it('reloads the accounts after a failed answer', async () => {
  const answered = await open('sonnet');
  // A ready account that has answered is no contradiction, so nothing is reloaded.
  expect(answered.refreshInstances).not.toHaveBeenCalled();
  const failed = [makeMessage('n', 1, { text: 'No key.', hasFailed: true })];
  const { engine, refreshInstances } = await open('sonnet', undefined, failed);
  await engine.refreshBots();
  // The failed answer contradicts the ready account. Its id is remembered, so reloading the bots
  // does not request the accounts again.
  expect(refreshInstances).toHaveBeenCalledOnce();
});

it('reports no missing model before the accounts are loaded', async () => {
  const { engine } = await connectedEngine(({ calls }) => {
    const modelSelection = { instanceId: 'one', model: 'sonnet' };
    calls.getBots.mockResolvedValue([makeBot('a', { isDefault: true, modelSelection })]);
    // This promise never settles, so the account list stays the initial one.
    calls.getInstances.mockReturnValue(new Promise(() => {}));
    const messages = [makeMessage('n', 1)];
    calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: null });
  });
  const state = createStore({} as ReadinessValues);
  // The first refresh runs inside trackModels, so the values are there even though the tracker is
  // stopped immediately.
  trackModels(engine, state).stop();
  // Loading is already false here, so the tracker has to compare the list with the initial one to
  // know that the accounts are missing.
  expect(engine.get().loading).toBe(false);
  expect(state.get()).toMatchObject({ check: 'checking', hasNoModel: false, composerLabel: '' });
});

it.each([
  [{ from: 'sponsor:x', to: 'own', wantsOwnModel: true }, true],
  [{ from: 'sponsor:x', to: 'own', wantsOwnModel: false }, false],
  [{ from: 'claude', to: 'own', wantsOwnModel: false }, true],
  [{ from: 'claude', to: 'sponsor:x', wantsOwnModel: true }, false],
  [{ from: 'claude', to: 'unknown', wantsOwnModel: true }, false],
])('detects in %j a switch to an own model: %s', (move, expected) => {
  const shared = { sponsorInstanceId: 'sponsor:x', ownInstanceId: 'claude' };
  const record = { ...shared, sponsor: null, provider: null, modelLabel: null };
  expect(isMoveToOwnModel({ shared: record, instances: [claude, own], ...move })).toBe(expected);
});
