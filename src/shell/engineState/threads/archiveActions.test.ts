/*
 * Checks archiving, restoring and deleting bots against a real store with mocked requests. Each
 * test takes a fresh store from `setUp` and compares the request with the local change that
 * follows it. The last two tests cover bots that are refused without a request, and a request that
 * fails.
 */
import { expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { Bot } from '../../../engine/records/types';
import { createStore } from '../../../engine/store';
import type { EngineContext, EngineCore } from '../types';
import { createArchiveActions } from './archiveActions';

/**
 * The list has one bot for each rule: `main` is the default, `ada` is visible, and `old` is
 * archived and can be deleted. `chief` and `moved` are hidden too, but their extra flags rule out
 * a deletion.
 */
const bots = [
  { id: 'main', isDefault: true, threadId: 'm', mainThreadId: 'm2' },
  { id: 'ada', name: 'Ada', isDefault: false, threadId: 'a' },
  { id: 'old', name: 'Old', isDefault: false, threadId: 'o', hidden: true },
  { id: 'chief', isDefault: false, threadId: 'c', hidden: true, chiefOfStaff: true },
  { id: 'moved', isDefault: false, threadId: 'v', hidden: true, movedAway: true },
] as Bot[];

function setUp() {
  const core = createStore({
    allBots: bots,
    selection: { botId: 'ada', threadId: 'a' },
    archiveBusy676: null,
    notice: null,
  } as unknown as EngineCore);
  const calls = {
    patchBot: vi.fn(async () => {}),
    deleteArchivedBotPermanently: vi.fn(async () => {}),
  };
  // The reload always fails, so the tests also prove that its error never reaches the caller. The
  // changes they find in the list were made locally.
  const mockedActions = {
    selectThread: vi.fn(),
    refreshBots: vi.fn().mockRejectedValue(new Error()),
  };
  const api = mockEngineCalls(new EngineClient(), calls);
  const actions = createArchiveActions({
    api,
    core,
    actions: mockedActions,
  } as unknown as EngineContext);
  const find = (id: string) => core.get().allBots.find((bot) => bot.id === id);
  return { actions, calls, core, find, mockedActions };
}

it('archives the open bot, and opens the default bot', async () => {
  const { actions, calls, core, find, mockedActions } = setUp();
  const archived = actions.archiveBot676('ada');
  // This is checked before the await, because the mark is set synchronously and is gone once the
  // action has settled.
  expect(core.get().archiveBusy676).toBe('ada');
  await archived;
  expect(calls.patchBot).toHaveBeenCalledWith('ada', { hidden: true });
  expect(find('ada')?.hidden).toBe(true);
  // The default bot opens with its `mainThreadId`, `m2`, which takes precedence over its
  // `threadId`, `m`.
  expect(mockedActions.selectThread).toHaveBeenCalledExactlyOnceWith('main', 'm2');
  expect(core.get()).toMatchObject({
    archiveBusy676: null,
    notice: 'Bot moved to archive · History kept',
  });
});

it('restores a bot without changing the open chat', async () => {
  const { actions, calls, core, find, mockedActions } = setUp();
  await actions.restoreBot676('old');
  expect(calls.patchBot).toHaveBeenCalledWith('old', { hidden: false });
  // Restoring removes the property instead of setting it to false.
  expect(find('old')).not.toHaveProperty('hidden');
  expect(mockedActions.selectThread).not.toHaveBeenCalled();
  expect(core.get().notice).toBe('Bot restored');
});

it('deletes an archived bot with the typed name', async () => {
  const { actions, calls, core, find } = setUp();
  await actions.deleteBotPermanently677('old', 'Old');
  expect(calls.deleteArchivedBotPermanently).toHaveBeenCalledWith('old', 'Old');
  expect(find('old')).toBeUndefined();
  expect(core.get().notice).toBe('“Old” was deleted forever');
});

it('sends no request for a bot that cannot be archived or deleted', async () => {
  const { actions, calls } = setUp();
  // The default bot and an unknown id are refused with the same status.
  for (const id of ['main', 'gone']) {
    await expect(actions.archiveBot676(id)).rejects.toMatchObject({ status: 400 });
  }
  for (const id of ['ada', 'main', 'chief', 'moved', 'gone']) {
    await expect(actions.deleteBotPermanently677(id, 'x')).rejects.toMatchObject({
      status: 409,
      code: 'bot_must_be_archived_first',
    });
  }
  expect(calls.patchBot).not.toHaveBeenCalled();
  expect(calls.deleteArchivedBotPermanently).not.toHaveBeenCalled();
});

it('passes on an error, keeps the bot and clears the busy state', async () => {
  const { actions, calls, core, find } = setUp();
  calls.patchBot.mockRejectedValue(new Error('no'));
  await expect(actions.archiveBot676('ada')).rejects.toThrow('no');
  // The list is changed only after the request has succeeded, so a failure leaves nothing to undo.
  expect(find('ada')).not.toHaveProperty('hidden');
  expect(core.get()).toMatchObject({ archiveBusy676: null, notice: null });
});
