// @vitest-environment jsdom

import { beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { EngineError } from '../../engine/errors';
import type { Bot, Thread } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import { createSettingsActions } from './settingsActions';
import type { EngineContext, EngineCore, SurfaceStatus } from './types';

/**
 * The ready local entry for bot `b` lets the cases below choose `local` without a confirmation. A
 * later test swaps it for an `auto` entry and is refused at first.
 */
const status = {
  config: { browserEngine: { kind: 'engine' } },
  computers: [{ botId: 'b', kind: 'local', state: 'ready' }],
} as unknown as SurfaceStatus;

/**
 * Each of these endpoints is replaced by one that reports its name and arguments to a single mock.
 * A test can therefore check the order of requests across endpoints, and that no other save was
 * sent.
 */
const saves = [
  'setBotSurface',
  'setThreadSurface',
  'setBotApproval',
  'setThreadApproval',
  'setModel',
  'setBotColor',
];

/**
 * Builds the actions around a real store with one bot `b`, whose main thread is `main` and whose
 * further threads are `t` and `other`. The parameters override fields of the bot, of `t` and of
 * `other`, in this order.
 */
function setUp(bot: Partial<Bot> = {}, task: Partial<Thread> = {}, other: Partial<Thread> = {}) {
  const tasks = [
    { threadId: 't', ...task },
    { threadId: 'other', ...other },
  ];
  // The notice starts with an old text, so a test that expects null proves that the action cleared
  // it.
  const core = createStore({
    allBots: [{ id: 'b', name: 'Ada', threadId: 'main', tasks, ...bot }],
    instances: [],
    surfaceStatus: status,
    notice: 'from before',
  } as unknown as EngineCore);
  const calls = vi.fn<(name: string, ...args: unknown[]) => unknown>();
  // The wrappers are async, so a test that makes `calls` throw gets a rejected request, as with a
  // real engine error.
  const api = mockEngineCalls(
    new EngineClient(),
    Object.fromEntries(
      saves.map((name) => [name, async (...args: unknown[]) => calls(name, ...args)]),
    ),
  );
  // The reloads succeed but leave the store as it was. After a save, the bot list still holds the
  // values given to `setUp`, which matters to tests that save twice.
  const reloads = {
    refreshBots: vi.fn(async () => []),
    refreshSurfaceStatus: vi.fn(async () => true),
  };
  const context = { api, core, actions: reloads } as unknown as EngineContext;
  const actions = createSettingsActions(context);
  return { actions, calls, core, reloads, notice: () => core.get().notice };
}

describe('saving the computer of a bot or thread', () => {
  // A row holds the scope, the chosen surface, the overrides for the bot and for thread `t`, the
  // expected request and the end of the notice. For a thread, `auto` and `cloud` are both sent as
  // null, which means that it follows its bot. A surface with the source `auto` is not yet a
  // choice of its own, so choosing the same `local` still sends a request.
  it.each([
    ['bot', 'vm', {}, {}, ['setBotSurface', 'b', 'vm', undefined], 'bot: Isolated desktop'],
    [
      'bot',
      'local',
      { computer: 'vm' },
      {},
      ['setBotSurface', 'b', 'local', undefined],
      'bot: This computer',
    ],
    [
      'bot',
      'local',
      { computer: 'local', browser: false },
      {},
      ['setBotSurface', 'b', 'local', false],
      'bot: This computer',
    ],
    [
      'thread',
      'browser',
      {},
      {},
      ['setThreadSurface', 'b', 't', 'browser'],
      'this thread: Browser',
    ],
    [
      'thread',
      'local',
      {},
      { surface: 'local', surfaceSource: 'auto' },
      ['setThreadSurface', 'b', 't', 'local'],
      'this thread: This computer',
    ],
    [
      'thread',
      'auto',
      {},
      { surface: 'local' },
      ['setThreadSurface', 'b', 't', null],
      'this thread: Same as bot',
    ],
    ['thread', 'cloud', {}, {}, ['setThreadSurface', 'b', 't', null], 'this thread: Same as bot'],
  ] as const)(
    'sets the computer of a %s to %s, with the bot %j and the thread %j',
    async (scope, surface, bot, task, call, text) => {
      const { actions, calls, reloads, notice } = setUp(bot, task);
      expect(await actions.saveSurface('b', 't', scope, surface)).toBe(true);
      // Comparing the whole list of calls also proves that exactly one request was sent.
      expect(calls.mock.calls).toEqual([call]);
      expect(reloads.refreshBots).toHaveBeenCalledOnce();
      expect(reloads.refreshSurfaceStatus).toHaveBeenCalledOnce();
      expect(notice()).toBe(`Selected for ${text}`);
    },
  );

  it('sends no request when nothing changes', async () => {
    // A bot whose computer is `off` already has what `chat` stands for, and a thread without a
    // surface already follows its bot. Both saves therefore count as successful without a request.
    const { actions, calls, notice } = setUp({ computer: 'off' }, {});
    expect(await actions.saveSurface('b', 't', 'bot', 'chat')).toBe(true);
    expect(await actions.saveSurface('b', 't', 'thread', 'auto')).toBe(true);
    expect(calls).not.toHaveBeenCalled();
    expect(notice()).toBeNull();
  });

  it('explains why a change is not allowed, also for a missing bot', async () => {
    // The bot has the access level `auto`, so a move to the local computer is refused before a
    // request is made.
    const { actions, calls, notice } = setUp({ approvalMode: 'auto' });
    expect(await actions.saveSurface('b', 't', 'bot', 'local')).toBe(false);
    expect(notice()).toMatch(/^First explicitly choose/);
    expect(await actions.saveSurface('gone', 't', 'bot', 'vm')).toBe(false);
    expect(notice()).toBe('This bot is no longer available. Refresh the data.');
    expect(calls).not.toHaveBeenCalled();
  });

  it('accepts "this computer" with an online Mac whose screen was never used', async () => {
    const { actions, calls, core, notice } = setUp();
    // The entry is ready, but its `autoKind` is `browser`, so nothing shows that the screen works.
    // The first attempt ends with a notice; the fifth argument, true, accepts this state and lets
    // the request through.
    const computers = [{ botId: 'b', kind: 'auto', autoKind: 'browser', state: 'ready' }];
    core.set({ surfaceStatus: { ...status, computers } as SurfaceStatus });
    expect(await actions.saveSurface('b', 't', 'bot', 'local')).toBe(false);
    expect(notice()).toBe('This Mac’s screen isn’t checked yet');
    expect(await actions.saveSurface('b', 't', 'bot', 'local', true)).toBe(true);
    expect(calls).toHaveBeenCalledExactlyOnceWith('setBotSurface', 'b', 'local', undefined);
  });

  it.each([
    [403, /^The server does not allow this change/],
    [409, /^State changed\./],
  ])('explains the status %i, and reloads the state of the engine', async (code, text) => {
    const { actions, calls, reloads, notice } = setUp();
    calls.mockImplementation(() => {
      throw new EngineError('no', code);
    });
    // The failing reload of the bots must neither replace the notice about the status code nor
    // keep the computers from being reloaded.
    reloads.refreshBots.mockRejectedValue(new Error('offline'));
    expect(await actions.saveSurface('b', 't', 'bot', 'vm')).toBe(false);
    expect(notice()).toMatch(text);
    expect(reloads.refreshSurfaceStatus).toHaveBeenCalledOnce();
  });
});

describe('saving the access level', () => {
  it('of a bot applies to all its threads', async () => {
    const { actions, calls, notice } = setUp({}, { approvalMode: 'ask' });
    expect(await actions.saveApproval('b', 't', 'bot', 'edits')).toBe(true);
    // No thread has custom permissions here, so one request covers the bot and its threads. The
    // first flag, true, extends the change to the threads, although `t` has a mode of its own.
    expect(calls.mock.calls).toEqual([['setBotApproval', 'b', 'edits', true, false, undefined]]);
    expect(notice()).toBe('Access level applied to all bot threads');
  });

  // Thread `other` is custom in both rows, so the bot request carries false and leaves the threads
  // alone. Thread `t` gets a request of its own only in the second row, where it has the mode
  // `ask`; in the first row it has no mode to replace.
  it.each([
    [{}, [], /^Access saved for the bot\. Individual/],
    [
      { approvalMode: 'ask' },
      [['setThreadApproval', 'b', 't', 'edits', false]],
      /^Access saved for the bot and current/,
    ],
  ] as const)(
    'of a bot does not change threads with custom permissions (%j)',
    async (task, more, text) => {
      const { actions, calls, notice } = setUp({}, task, { approvalMode: 'custom' });
      expect(await actions.saveApproval('b', 't', 'bot', 'edits')).toBe(true);
      expect(calls.mock.calls).toEqual([
        ['setBotApproval', 'b', 'edits', false, false, undefined],
        ...more,
      ]);
      expect(notice()).toMatch(text);
    },
  );

  it('of a thread can be set separately or follow its bot', async () => {
    const { actions, calls, notice } = setUp({}, { approvalMode: 'ask' });
    await actions.saveApproval('b', 't', 'thread', 'edits');
    expect(notice()).toBe('Access level saved only for this thread');
    // The store still shows `ask` for `t`, because the mocked reload changed nothing, so null is a
    // real change here. It is sent with the flag true, whereas a mode of its own is sent with
    // false.
    await actions.saveApproval('b', 't', 'thread', null);
    expect(notice()).toBe('The thread uses the bot’s access level again');
    expect(calls.mock.calls).toEqual([
      ['setThreadApproval', 'b', 't', 'edits', false, undefined],
      ['setThreadApproval', 'b', 't', null, true, undefined],
    ]);
  });

  it('requires a confirmation before a bot may act automatically on this computer', async () => {
    // With the local computer, `auto` needs the confirmation in the fifth argument. The refused
    // attempt sends nothing, and the confirmed one passes the confirmation on as the second flag
    // of the request.
    const { actions, calls, notice } = setUp({ computer: 'local' });
    expect(await actions.saveApproval('b', 't', 'bot', 'auto')).toBe(false);
    expect(notice()).toMatch(/require explicit confirmation/);
    expect(calls).not.toHaveBeenCalled();
    expect(await actions.saveApproval('b', 't', 'bot', 'auto', true)).toBe(true);
    expect(calls.mock.calls).toEqual([['setBotApproval', 'b', 'auto', true, true, undefined]]);
  });

  it('sends the passkey confirmation to the engine', async () => {
    const grant = { token: 'yes', digest: 'full' };
    const { actions, calls } = setUp({ approvalMode: 'ask' });
    // The confirmation is true here as well, yet the second flag of the request is false: this bot
    // is not set to the local computer. The grant is passed on unchanged as the last argument.
    await actions.saveApproval('b', 't', 'bot', 'full', true, grant);
    expect(calls.mock.calls).toEqual([['setBotApproval', 'b', 'full', true, false, grant]]);
  });

  it('sends no request without a mode for the bot, or with the current mode', async () => {
    const { actions, calls } = setUp({ approvalMode: 'ask' });
    // A bot has no level above it to follow, so null fails. For a thread without a mode, null is
    // what it already has and counts as saved.
    expect(await actions.saveApproval('b', 't', 'bot', null)).toBe(false);
    expect(await actions.saveApproval('b', 't', 'bot', 'ask')).toBe(true);
    expect(await actions.saveApproval('b', 't', 'thread', null)).toBe(true);
    expect(calls).not.toHaveBeenCalled();
  });
});

describe('saving the model', () => {
  const selection = { instanceId: 'i', model: 'm' };

  // Without a `mainThreadId`, the `threadId` of the bot, `main`, is its main thread. With
  // `mainThreadId` set to `t`, the thread `main` becomes an ordinary one, and the choice for `t`
  // applies to the whole bot.
  it.each([
    [{}, 'main', true],
    [{ mainThreadId: 't' }, 'main', false],
    [{ mainThreadId: 't' }, 't', true],
  ])(
    'with the bot %j and the thread %s, applies to the whole bot: %s',
    async (bot, threadId, isMain) => {
      const { actions, calls, notice } = setUp(bot);
      expect(await actions.saveModel('b', threadId, selection)).toBe(true);
      expect(calls.mock.calls).toEqual([['setModel', 'b', threadId, selection, isMain]]);
      expect(notice()).toBe(
        isMain ? 'Model saved for the bot and main thread' : 'Model saved only for this thread',
      );
    },
  );
});

describe('saving the appearance', () => {
  const look = { family: 'violet', variant: 3 } as unknown as Parameters<
    ReturnType<typeof createSettingsActions>['saveAppearance']
  >[1];

  // The device storage outlives a single test. Without this step, the last test could find the
  // appearance stored by the first one instead of null.
  beforeEach(() => deviceStorage.remove('tolva-2a-bot-appearances-v1'));

  it('stores the colour in the engine and the full appearance on the device', async () => {
    const { actions, calls, notice } = setUp();
    expect(await actions.saveAppearance('b', look)).toBe(true);
    // The engine gets only a colour, here `purple` for the family `violet`. The variant has no
    // place in that request, so the device has to keep it.
    expect(calls.mock.calls).toEqual([['setBotColor', 'b', 'purple']]);
    expect(readJson(deviceStorage, 'tolva-2a-bot-appearances-v1')).toEqual({ b: look });
    expect(notice()).toBe('Tolva shape and color saved');
  });

  it('shows a notice when the device cannot store the appearance', async () => {
    // With writes blocked, the save still returns true, because the engine has accepted the
    // colour. Only the notice tells that the exact shape was not kept.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('blocked');
    });
    const { actions, notice } = setUp();
    expect(await actions.saveAppearance('b', look)).toBe(true);
    expect(notice()).toMatch(/^Color saved\. Allow local storage/);
  });

  it('stores nothing on the device when the engine rejects the change', async () => {
    const { actions, calls, notice } = setUp();
    calls.mockImplementation(() => {
      throw new EngineError('no', 500);
    });
    expect(await actions.saveAppearance('b', look)).toBe(false);
    // The request comes before the write to the device, so a rejected colour leaves no entry
    // behind.
    expect(readJson(deviceStorage, 'tolva-2a-bot-appearances-v1')).toBeNull();
    expect(notice()).toBeTruthy();
  });
});
