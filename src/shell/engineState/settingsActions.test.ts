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

const status = {
  config: { browserEngine: { kind: 'engine' } },
  computers: [{ botId: 'b', kind: 'local', state: 'ready' }],
} as unknown as SurfaceStatus;

const saves = [
  'setBotSurface',
  'setThreadSurface',
  'setBotApproval',
  'setThreadApproval',
  'setModel',
  'setBotColor',
];

function setUp(bot: Partial<Bot> = {}, task: Partial<Thread> = {}, other: Partial<Thread> = {}) {
  const tasks = [
    { threadId: 't', ...task },
    { threadId: 'other', ...other },
  ];
  const core = createStore({
    allBots: [{ id: 'b', name: 'Ada', threadId: 'main', tasks, ...bot }],
    instances: [],
    surfaceStatus: status,
    notice: 'from before',
  } as unknown as EngineCore);
  const calls = vi.fn<(name: string, ...args: unknown[]) => unknown>();
  const api = mockEngineCalls(
    new EngineClient(),
    Object.fromEntries(
      saves.map((name) => [name, async (...args: unknown[]) => calls(name, ...args)]),
    ),
  );
  const reloads = {
    refreshBots: vi.fn(async () => []),
    refreshSurfaceStatus: vi.fn(async () => true),
  };
  const context = { api, core, actions: reloads } as unknown as EngineContext;
  const actions = createSettingsActions(context);
  return { actions, calls, core, reloads, notice: () => core.get().notice };
}

describe('where a bot or a thread works', () => {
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
  ] as const)('%s to %s, bot %j, thread %j', async (scope, surface, bot, task, call, text) => {
    const { actions, calls, reloads, notice } = setUp(bot, task);
    expect(await actions.saveSurface('b', 't', scope, surface)).toBe(true);
    expect(calls.mock.calls).toEqual([call]);
    expect(reloads.refreshBots).toHaveBeenCalledOnce();
    expect(reloads.refreshSurfaceStatus).toHaveBeenCalledOnce();
    expect(notice()).toBe(`Selected for ${text}`);
  });

  it('asks nothing of the engine when nothing changes', async () => {
    const { actions, calls, notice } = setUp({ computer: 'off' }, {});
    expect(await actions.saveSurface('b', 't', 'bot', 'chat')).toBe(true);
    expect(await actions.saveSurface('b', 't', 'thread', 'auto')).toBe(true);
    expect(calls).not.toHaveBeenCalled();
    expect(notice()).toBeNull();
  });

  it('refuses with the reason, and for a bot that is gone', async () => {
    const { actions, calls, notice } = setUp({ approvalMode: 'auto' });
    expect(await actions.saveSurface('b', 't', 'bot', 'local')).toBe(false);
    expect(notice()).toMatch(/^First explicitly choose/);
    expect(await actions.saveSurface('gone', 't', 'bot', 'vm')).toBe(false);
    expect(notice()).toBe('This bot is no longer available. Refresh the data.');
    expect(calls).not.toHaveBeenCalled();
  });

  it.each([
    [403, /^The server does not allow this change/],
    [409, /^State changed\./],
  ])('explains the status %i and catches up with the engine', async (code, text) => {
    const { actions, calls, reloads, notice } = setUp();
    calls.mockImplementation(() => {
      throw new EngineError('no', code);
    });
    reloads.refreshBots.mockRejectedValue(new Error('offline'));
    expect(await actions.saveSurface('b', 't', 'bot', 'vm')).toBe(false);
    expect(notice()).toMatch(text);
    expect(reloads.refreshSurfaceStatus).toHaveBeenCalledOnce();
  });
});

describe('access level', () => {
  it('of a bot holds for all its threads', async () => {
    const { actions, calls, notice } = setUp({}, { approvalMode: 'ask' });
    expect(await actions.saveApproval('b', 't', 'bot', 'edits')).toBe(true);
    expect(calls.mock.calls).toEqual([['setBotApproval', 'b', 'edits', true, false, undefined]]);
    expect(notice()).toBe('Access level applied to all bot threads');
  });

  it.each([
    [{}, [], /^Access saved for the bot\. Individual/],
    [
      { approvalMode: 'ask' },
      [['setThreadApproval', 'b', 't', 'edits', false]],
      /^Access saved for the bot and current/,
    ],
  ] as const)('of a bot spares threads with custom permissions (%j)', async (task, more, text) => {
    const { actions, calls, notice } = setUp({}, task, { approvalMode: 'custom' });
    expect(await actions.saveApproval('b', 't', 'bot', 'edits')).toBe(true);
    expect(calls.mock.calls).toEqual([
      ['setBotApproval', 'b', 'edits', false, false, undefined],
      ...more,
    ]);
    expect(notice()).toMatch(text);
  });

  it('of a thread can be its own or its bot’s', async () => {
    const { actions, calls, notice } = setUp({}, { approvalMode: 'ask' });
    await actions.saveApproval('b', 't', 'thread', 'edits');
    expect(notice()).toBe('Access level saved only for this thread');
    await actions.saveApproval('b', 't', 'thread', null);
    expect(notice()).toBe('The thread uses the bot’s access level again');
    expect(calls.mock.calls).toEqual([
      ['setThreadApproval', 'b', 't', 'edits', false, undefined],
      ['setThreadApproval', 'b', 't', null, true, undefined],
    ]);
  });

  it('lets a bot act alone on this computer only after a clear yes', async () => {
    const { actions, calls, notice } = setUp({ computer: 'local' });
    expect(await actions.saveApproval('b', 't', 'bot', 'auto')).toBe(false);
    expect(notice()).toMatch(/require explicit confirmation/);
    expect(calls).not.toHaveBeenCalled();
    expect(await actions.saveApproval('b', 't', 'bot', 'auto', true)).toBe(true);
    expect(calls.mock.calls).toEqual([['setBotApproval', 'b', 'auto', true, true, undefined]]);
  });

  it('takes the yes of a passkey along', async () => {
    const grant = { token: 'yes', digest: 'full' };
    const { actions, calls } = setUp({ approvalMode: 'ask' });
    await actions.saveApproval('b', 't', 'bot', 'full', true, grant);
    expect(calls.mock.calls).toEqual([['setBotApproval', 'b', 'full', true, false, grant]]);
  });

  it('changes nothing without a mode for the bot, or with the one in force', async () => {
    const { actions, calls } = setUp({ approvalMode: 'ask' });
    expect(await actions.saveApproval('b', 't', 'bot', null)).toBe(false);
    expect(await actions.saveApproval('b', 't', 'bot', 'ask')).toBe(true);
    expect(await actions.saveApproval('b', 't', 'thread', null)).toBe(true);
    expect(calls).not.toHaveBeenCalled();
  });
});

describe('model', () => {
  const selection = { instanceId: 'i', model: 'm' };

  it.each([
    [{}, 'main', true],
    [{ mainThreadId: 't' }, 'main', false],
    [{ mainThreadId: 't' }, 't', true],
  ])('bot %j, thread %s: for the whole bot %s', async (bot, threadId, isMain) => {
    const { actions, calls, notice } = setUp(bot);
    expect(await actions.saveModel('b', threadId, selection)).toBe(true);
    expect(calls.mock.calls).toEqual([['setModel', 'b', threadId, selection, isMain]]);
    expect(notice()).toBe(
      isMain ? 'Model saved for the bot and main thread' : 'Model saved only for this thread',
    );
  });
});

describe('look', () => {
  const look = { family: 'violet', variant: 3 } as unknown as Parameters<
    ReturnType<typeof createSettingsActions>['saveAppearance']
  >[1];

  beforeEach(() => deviceStorage.remove('tolva-2a-bot-appearances-v1'));

  it('goes to the engine as a colour and to the device as a whole', async () => {
    const { actions, calls, notice } = setUp();
    expect(await actions.saveAppearance('b', look)).toBe(true);
    expect(calls.mock.calls).toEqual([['setBotColor', 'b', 'purple']]);
    expect(readJson(deviceStorage, 'tolva-2a-bot-appearances-v1')).toEqual({ b: look });
    expect(notice()).toBe('Tolva shape and color saved');
  });

  it('says when the device kept nothing', async () => {
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('blocked');
    });
    const { actions, notice } = setUp();
    expect(await actions.saveAppearance('b', look)).toBe(true);
    expect(notice()).toMatch(/^Color saved\. Allow local storage/);
  });

  it('is not stored when the engine refuses it', async () => {
    const { actions, calls, notice } = setUp();
    calls.mockImplementation(() => {
      throw new EngineError('no', 500);
    });
    expect(await actions.saveAppearance('b', look)).toBe(false);
    expect(readJson(deviceStorage, 'tolva-2a-bot-appearances-v1')).toBeNull();
    expect(notice()).toBeTruthy();
  });
});
