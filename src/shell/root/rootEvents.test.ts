// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { emitPageEvent } from '../../engine/pageEvents';
import { SURFACE_CAPABILITIES } from '../device/capabilities';
import { makeBot } from '../engineState/testEngine';
import type { EngineState } from '../engineState/types';
import { createNavigation } from '../screens/navigation';
import { listenToRootEvents } from './rootEvents';

function start() {
  const engine = {
    get: () => ({ authPhase: 'connected', selectedBot: null }),
    setNotice: vi.fn(),
  } as unknown as EngineState;
  const navigation = createNavigation({
    engine,
    profile: () => ({ capabilities: SURFACE_CAPABILITIES.desktop }),
    isModernUi: () => true,
  });
  return { engine, navigation };
}

beforeEach(() => localStorage.clear());

it.each([
  ['tolva:open-settings', undefined, { overlay: 'settings', settingsTab: 'general' }],
  ['tolva:open-settings', { tab: 'ai' }, { overlay: 'settings', settingsTab: 'ai' }],
  ['tolva:open-workspace-files-590', undefined, { overlay: 'tools', toolsTab: 'files' }],
  ['tolva:open-automations-590', undefined, { overlay: null, stageView: 'automations' }],
  ['tolva:open-computer-setup', {}, { overlay: 'computerSetup', autoConnect: false }],
  ['tolva:desktop-first-run', undefined, { overlay: 'computerSetup', autoConnect: true }],
  ['tolva:r19-create', { task: 'Plan my trips' }, { overlay: 'create' }],
  ['tolva:seq60-show-main-bot', false, { showMainBot: false }],
  ['tolva:seq60-show-main-bot', 'false', { showMainBot: true }],
])('handles the event %s with %o', (name, detail, expected) => {
  const { engine, navigation } = start();
  const stop = listenToRootEvents(engine, navigation);
  window.dispatchEvent(new CustomEvent(name, { detail }));
  stop();
  expect(navigation.get()).toMatchObject(expected);
  navigation.close();
  window.dispatchEvent(new CustomEvent(name, { detail }));
  expect(navigation.get().overlay).toBeNull();
});

it.each([
  ['signed-out', null],
  ['other-session', 'session'],
] as const)('after the sign-out reason "%s", the open window is %s', (reason, overlay) => {
  const { engine, navigation } = start();
  const stop = listenToRootEvents(engine, navigation);
  navigation.open('session');
  emitPageEvent('tolva:signed-out', { reason });
  expect(navigation.get().overlay).toBe(overlay);
  stop();
});

it('opens the live screen when no bot is selected', async () => {
  const { engine, navigation } = start();
  const stop = listenToRootEvents(engine, navigation);
  window.dispatchEvent(new Event('tolva:open-live-screen'));
  // The code that handles the event has to load first.
  await vi.waitFor(() => expect(navigation.get().overlay).toBe('live'), 10_000);
  navigation.close();
  emitPageEvent('tolva:open-live-screen-full-577');
  await vi.waitFor(() => expect(navigation.get().overlay).toBe('live'));
  stop();
});

it('creates only one new thread per bot when several are requested at the same time', async () => {
  const { engine, navigation } = start();
  let finish = () => {};
  const isFinished = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const createThread = vi.fn((botId: string) => isFinished.then(() => `new-${botId}`));
  let bot = makeBot('a');
  const opened: string[] = [];
  Object.assign(engine, {
    get: () => ({ selectedBot: bot }),
    api: mockEngineCalls(new EngineClient(), { createThread }),
    refreshBots: async () => {},
    selectThread: (_: string, threadId: string) => opened.push(threadId),
  });
  const stop = listenToRootEvents(engine, navigation);
  emitPageEvent('tolva:start-fresh');
  emitPageEvent('tolva:start-fresh');
  await vi.waitFor(() => expect(createThread).toHaveBeenCalledOnce(), 20_000);
  bot = makeBot('b');
  emitPageEvent('tolva:start-fresh');
  await vi.waitFor(() => expect(createThread).toHaveBeenCalledTimes(2));
  finish();
  await vi.waitFor(() => expect(opened).toEqual(['new-a', 'new-b']));
  stop();
});
