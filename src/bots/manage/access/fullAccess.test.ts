// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { deviceStorage } from '../../../engine/deviceStorage';
import { EngineError } from '../../../engine/errors';
import { normalizeLease } from '../../../engine/records/lease';
import type { Bot } from '../../../engine/records/types';
import type { BotBinding } from '../../../engine/records/workspaceTypes';
import { makeBot, makeThread } from '../../../shell/engineState/testEngine';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { readAdminSnapshot, saveAdminSnapshot } from './accessSnapshot';
import { grantFullAccess, restoreAccess } from './fullAccess';

/**
 * Sets every access field explicitly, so the snapshot copies these values instead of filling gaps.
 * With `mcpServers` present, for example, the server list is not requested. The mode `ask` also
 * differs from `full`, so both granting and restoring have a mode to copy to the desktop app.
 */
const chosen: Partial<Bot> = {
  computer: 'local',
  browser: false,
  approvalMode: 'ask',
  mcpServers: ['notes'],
};

/** Creates an engine whose vault contains items with these ids. */
function createEngine(values: Partial<Bot> = chosen, vault: Record<string, BotBinding> = {}) {
  const { api } = fakeClient();
  // A bot with `shared` set counts as another user's. It must stay out of the list that replaces
  // "all" when bot `a` loses an item.
  const sharedBot = makeBot('lent', { shared: normalizeLease({}) });
  const bots = [makeBot('a', values), makeBot('b'), sharedBot];
  // Vault writes change this copy, and `listVault` reads it on each call. A restore therefore sees
  // what a test or an earlier write put there.
  const items = { ...vault };
  const listVault = () => ({
    secrets: Object.entries(items).map(([id, bots]) => ({ id, name: id, bots })),
    logins: [],
    managers: [],
  });
  // These replace the engine's requests. `setBotAccessAll` changes neither the bots nor the vault,
  // so a test that needs the effects of full access has to set them itself.
  const calls = {
    getVault: vi.fn(async () => listVault()),
    getBotMcpServers: vi.fn(async () => [
      { id: 'on', name: 'On', on: true },
      { id: 'off', name: 'Off', on: false },
    ]),
    setBotAccessAll: vi.fn(async () => ({})),
    patchBot: vi.fn(async () => ({})),
    setThreadApproval: vi.fn(async () => ({})),
    updateVaultSecret: vi.fn(async (id: string, { bots }: { bots: BotBinding }) => {
      items[id] = bots;
    }),
  };
  mockEngineCalls(api, calls);
  const engine = Object.assign(fakeEngine({ bots }).state, { api, refreshBots: async () => bots });
  return { engine, items, ...calls };
}

// Nearly all tests use bot `a`. A snapshot left active by one test would be reused by the next
// grant in place of the bot's current rights.
beforeEach(() => localStorage.clear());

// A 403 or 409 means that the engine refused, so the earlier state (here no snapshot) is put back.
// After 0, 408 or 502 the request may have taken effect, so the snapshot must stay active. 408 is
// the one exception among the 4xx codes.
it.each([
  [403, false],
  [409, false],
  [0, true],
  [408, true],
  [502, true],
])(
  'after a failed request with status %i, full access is recorded as possible: %s',
  async (status, isPossible) => {
    const { engine, setBotAccessAll } = createEngine();
    setBotAccessAll.mockRejectedValueOnce(new EngineError('no', status));
    await expect(grantFullAccess(engine, 'a')).rejects.toThrow('no');
    expect(readAdminSnapshot('a')?.active ?? false).toBe(isPossible);
  },
);

// The second engine shows the bot as a granted request would leave it, with mode `full` and all
// servers. A new snapshot would record `full` as the original mode. Because the stored one is
// still active, it is reused and keeps `ask`.
it('repeating a lost request keeps the original rights for the later restore', async () => {
  const first = createEngine();
  first.setBotAccessAll.mockRejectedValueOnce(new EngineError('lost', 0));
  await expect(grantFullAccess(first.engine, 'a')).rejects.toThrow('lost');
  const again = createEngine({ approvalMode: 'full', mcpServers: null });
  await grantFullAccess(again.engine, 'a');
  expect(again.setBotAccessAll).toHaveBeenCalledOnce();
  expect(readAdminSnapshot('a')).toMatchObject({ approval: 'ask', surface: 'local' });
});

// The order matters here: the snapshot is written before the request. Without a stored copy,
// nothing could tell later what to restore.
it('requests no full access if the current rights cannot be stored on the device', async () => {
  const { engine, setBotAccessAll } = createEngine();
  vi.spyOn(deviceStorage, 'write').mockReturnValue(false);
  await expect(grantFullAccess(engine, 'a')).rejects.toThrow('Full access was not enabled');
  expect(setBotAccessAll).not.toHaveBeenCalled();
});

// Each row holds a name, the bot's settings before the grant, and the fields that the restoring
// patch must contain. In the second row the missing `mcpServers` is resolved through the server
// list, where only `on` is enabled, so the patch names that server explicitly.
it.each<[string, Partial<Bot>, object]>([
  [
    'the settings chosen before',
    chosen,
    { computer: 'local', browser: false, approvalMode: 'ask', mcpServers: ['notes'] },
  ],
  [
    'default values for missing settings',
    {},
    { computer: null, browser: true, approvalMode: 'full', autoApprove: false, mcpServers: ['on'] },
  ],
  [
    'computer access that was off, with automatic approval',
    { computer: 'off', autoApprove: true, mcpServers: null },
    { computer: 'off', approvalMode: 'auto', autoApprove: true, mcpServers: null },
  ],
  [
    'automatic approval on this computer, with its confirmation',
    { computer: 'local', approvalMode: 'auto', mcpServers: [] },
    { approvalMode: 'auto', acknowledgeLocalAuto: true, mcpServers: [] },
  ],
])('restores the access settings after full access: %s', async (_, values, expected) => {
  const { engine, patchBot } = createEngine(values);
  await restoreAccess(engine, 'a', await grantFullAccess(engine, 'a'));
  expect(patchBot).toHaveBeenCalledWith('a', expect.objectContaining(expected));
  // The snapshot stays stored after a restore and is only marked inactive.
  expect(readAdminSnapshot('a')?.active).toBe(false);
});

// Only threads with a mode of their own enter the snapshot, so `plain` causes no request. The two
// prepared answers are used in the order of the threads: `kept` succeeds and `gone` gets a 404,
// which the restore swallows.
it('restores the approval modes of threads, and skips deleted threads', async () => {
  const tasks = [
    makeThread('kept', { approvalMode: 'edits' }),
    makeThread('plain'),
    makeThread('gone', { approvalMode: 'auto' }),
  ];
  const { engine, setThreadApproval } = createEngine({ ...chosen, tasks });
  const snapshot = await grantFullAccess(engine, 'a');
  setThreadApproval.mockResolvedValueOnce({}).mockRejectedValueOnce(new EngineError('', 404));
  await restoreAccess(engine, 'a', snapshot);
  // Drops the bot id and the last argument, leaving the thread id and its mode.
  expect(setThreadApproval.mock.calls.map((call: unknown[]) => call.slice(1, 3))).toEqual([
    ['kept', 'edits'],
    ['gone', 'auto'],
  ]);
});

// The first call to the bridge rejects, yet the grant completes, because the copy to the desktop
// app is not awaited and its error is caught. The restore then sends the earlier mode, `ask`.
it('also changes the approval mode of the desktop app, and ignores its errors', async () => {
  const setMode = vi.fn().mockRejectedValueOnce(new Error('asleep'));
  vi.stubGlobal('tolvaBridge', { approvals: { setMode } });
  const { engine } = createEngine();
  await restoreAccess(engine, 'a', await grantFullAccess(engine, 'a'));
  expect(setMode.mock.calls.map(([bot, mode]) => [bot, mode])).toEqual([
    ['a', 'full'],
    ['a', 'ask'],
  ]);
});

// Items are compared with the snapshot, not simply reset. `narrowed` gets `a` added to its current
// list and does not return to "all". `others` loses `a`. `newForAll` is not in the snapshot, so it
// becomes a list of the remaining own bots, which is `b` without `lent`.
it('grants and revokes vault access only for this bot', async () => {
  const { engine, items, updateVaultSecret } = createEngine(chosen, {
    forAll: 'all',
    narrowed: 'all',
    mine: ['a'],
    others: ['b'],
  });
  const snapshot = await grantFullAccess(engine, 'a');
  // Imitates changes made while the bot had full access: one item narrowed, one opened to `a`, and
  // two created.
  Object.assign(items, { narrowed: ['b'], others: ['b', 'a'], newForAll: 'all', newForB: ['b'] });
  await restoreAccess(engine, 'a', snapshot);
  expect(items).toEqual({
    forAll: 'all',
    narrowed: ['b', 'a'],
    mine: ['a'],
    others: ['b'],
    newForAll: ['b'],
    newForB: ['b'],
  });
  // Only `narrowed`, `others` and `newForAll` change. The other three items keep their binding and
  // cause no write.
  expect(updateVaultSecret).toHaveBeenCalledTimes(3);
});

// The empty `vault` makes the restore take both items away from `a`, so `x` becomes an empty list
// and `y` becomes `['b']`. The first write fails, but the second is still sent. The error is
// thrown before the inactive mark is saved, so the stored snapshot stays active and the restore
// can be repeated.
it('keeps the stored rights if not all of them could be restored', async () => {
  const { engine, patchBot, updateVaultSecret } = createEngine(chosen, { x: ['a'], y: ['b', 'a'] });
  const snapshot = { ...(await grantFullAccess(engine, 'a')), vault: {} };
  updateVaultSecret.mockRejectedValueOnce(new EngineError('', 500));
  await expect(restoreAccess(engine, 'a', snapshot)).rejects.toThrow();
  expect(patchBot).toHaveBeenCalled();
  expect(updateVaultSecret).toHaveBeenCalledTimes(2);
  expect(readAdminSnapshot('a')?.active).toBe(true);
});

// The four texts are broken JSON, a list instead of a record, an `active` that is not a boolean,
// and an entry without `surface`. An empty `vault` is valid, as the complete snapshot at the end
// shows.
it('ignores damaged stored rights', () => {
  for (const text of ['{', '[]', '{"a":{"active":1}}', '{"a":{"active":true,"vault":{}}}']) {
    deviceStorage.write('tolva-460-admin-access', text);
    expect(readAdminSnapshot('a')).toBeNull();
  }
  const snapshot = { active: true, surface: 'auto', mcpServers: null, vault: {} } as const;
  expect(saveAdminSnapshot('a', snapshot)).toBe(true);
  expect(readAdminSnapshot('a')).toEqual(snapshot);
});
