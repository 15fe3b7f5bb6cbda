// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Session } from '../../engine/records/types';
import { SURFACE_CAPABILITIES, type SurfaceMode } from '../device/capabilities';
import { makeBot } from '../engineState/testEngine';
import type { EngineState } from '../engineState/types';
import { createNavigation } from '../screens/navigation';
import { ownerLabels } from '../screens/ownerLabels';
import { listenToRootEvents } from './rootEvents';
import { chooseRootScreen, keepsSignInOpen } from './rootScreen';
import { findShortcut, shortcutKey } from './shortcuts';

/**
 * The fakes in start() read these variables at each call, so a test can change the device, layout
 * or phase even after the navigation was created.
 */
let mode: SurfaceMode;
let isModernUi: boolean;
let authPhase: string;
const setNotice = vi.fn();

function start() {
  // Only the parts of the engine that these tests reach are present. A test that needs more adds
  // it to this same object, which the navigation also holds.
  const engine = { get: () => ({ authPhase, selectedBot: null }), setNotice };
  const navigation = createNavigation({
    engine: engine as unknown as EngineState,
    profile: () => ({ capabilities: SURFACE_CAPABILITIES[mode] }),
    isModernUi: () => isModernUi,
  });
  return { engine: engine as unknown as EngineState, navigation };
}

beforeEach(() => {
  // Sidebar preferences are kept on the device and would otherwise leak into the next test.
  localStorage.clear();
  // The mock is shared, and one test checks that it was not called at all.
  setNotice.mockClear();
  mode = 'desktop';
  isModernUi = true;
  authPhase = 'connected';
});

it('shows one window at a time, and resets the classic view when its window closes', () => {
  const { navigation } = start();
  navigation.open('botProfile');
  navigation.showClassic('botProfile');
  expect(navigation.get()).toMatchObject({ overlay: 'botProfile', classicFallback: 'botProfile' });
  // Search takes the place of the profile window, which counts as closing it. The profile
  // therefore opens again without the classic view.
  navigation.toggleSearch();
  navigation.open('botProfile');
  expect(navigation.get()).toMatchObject({ overlay: 'botProfile', classicFallback: null });
  // The first toggle replaces the profile with the search, and the second closes the search.
  navigation.toggleSearch();
  navigation.toggleSearch();
  expect(navigation.get().overlay).toBeNull();
});

it('returns from the automations to the chat', () => {
  const { navigation } = start();
  navigation.open('botProfile');
  navigation.openAutomations();
  expect(navigation.get()).toMatchObject({ overlay: null, stageView: 'automations' });
  navigation.leaveAutomations();
  expect(navigation.get()).toMatchObject({ overlay: null, stageView: 'chat' });
});

it('opens the bookmarks over the chat from any view', () => {
  const { navigation } = start();
  navigation.openAutomations();
  navigation.open('search');
  navigation.openBookmarks();
  const shelf = { overlay: null, stageView: 'chat', pane: 'chat', isShelfOpen: true };
  expect(navigation.get()).toMatchObject(shelf);
  // The saved answers are closed when the user returns to the chat.
  navigation.openAutomations();
  // Leaving the automations leads to the plain chat, so a shelf that was open earlier must not
  // come back.
  navigation.leaveAutomations();
  expect(navigation.get().isShelfOpen).toBe(false);

  // The same must hold on a phone, where the settings are a pane and not a window: the chat pane
  // has to come to the front.
  mode = 'mobile';
  navigation.openSettings();
  navigation.openBookmarks();
  expect(navigation.get()).toMatchObject(shelf);
});

it('on a phone: shows settings and inbox as panes, and resets the settings each time', () => {
  mode = 'mobile';
  const { navigation } = start();
  navigation.open('search');
  navigation.openSettings('ai');
  const first = navigation.get();
  expect(first).toMatchObject({ overlay: null, pane: 'settings', settingsTab: 'ai' });
  // Opening the settings while they are already shown still has to raise the key, which is how a
  // repeated request can be told from no change.
  navigation.openSettings();
  expect(navigation.get().settingsPaneKey).toBeGreaterThan(first.settingsPaneKey);
  navigation.openInbox();
  expect(navigation.get().pane).toBe('inbox');
  // Choosing a thread must bring the chat pane forward, or the thread would open behind the inbox.
  navigation.onThreadSelected({ botId: 'b', threadId: 't' });
  expect(navigation.get().pane).toBe('chat');
  navigation.openSettings();
  // The automations are drawn in the stage, which is hidden on a phone unless the pane is the
  // chat. Opening them from the settings must switch both values.
  navigation.openAutomations();
  expect(navigation.get()).toMatchObject({ pane: 'chat', stageView: 'automations' });
});

it('keeps the settings open when the layout changes', () => {
  const { navigation } = start();
  navigation.openSettings('ai');
  // The argument alone tells the new layout here, as mode stays on desktop. True moves the
  // settings from a window to a pane, and false moves them back.
  navigation.onLayoutChange(true);
  expect(navigation.get()).toMatchObject({ overlay: null, pane: 'settings', settingsTab: 'ai' });
  navigation.onLayoutChange(false);
  expect(navigation.get()).toMatchObject({ overlay: 'settings', pane: 'chat' });
});

// The first row is offline as well, yet expects the message about the full version, so the layout
// is checked before the connection. A null notice means that no message may appear.
it.each([
  ['on a phone in the classic layout', 'mobile', false, 'offline', 'full version', null],
  ['on a phone in the current layout', 'mobile', true, 'connected', null, 'create'],
  ['without a connection', 'desktop', true, 'offline', 'No connection', null],
  ['on a desktop', 'desktop', false, 'connected', null, 'create'],
] as const)(
  'handles the request for a new bot %s',
  (_, device, current, phase, notice, overlay) => {
    [mode, isModernUi, authPhase] = [device, current, phase];
    const { navigation } = start();
    navigation.requestCreateBot();
    expect(navigation.get().overlay).toBe(overlay);
    if (notice) expect(setNotice).toHaveBeenCalledWith(expect.stringContaining(notice));
    else expect(setNotice).not.toHaveBeenCalled();
  },
);

it('keeps the eight most recently opened threads, with the newest at the end', () => {
  const { navigation } = start();
  // After the ninth thread, i, the oldest one, a, drops out and leaves bcdefghi. Opening c again
  // moves it to the end without a second entry, which gives bdefghic.
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'c']) {
    navigation.onThreadSelected({ botId: 'bot', threadId: id });
  }
  // An empty selection must neither be added nor clear the list.
  navigation.onThreadSelected(null);
  const threads = navigation.get().recentSelections.map(({ threadId }) => threadId);
  expect(threads.join('')).toBe('bdefghic');
});

it('stores the sidebar preferences on the device', () => {
  // The second start() builds a new navigation, so the values can only have come from storage. The
  // colour was not saved and shows its default.
  start().navigation.savePreferences({ navigationMode: 'advanced', showMainBot: false });
  expect(start().navigation.get()).toMatchObject({
    navigationMode: 'advanced',
    showMainBot: false,
    sidebarColor: 'brass',
  });
});

// Details come from outside and may be missing or of the wrong type. Settings without a tab open
// on general, and only the boolean false hides the main bot: the string 'false' leaves it shown.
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
  // The listener is removed before the check, so the event must have been handled synchronously.
  // The same event is sent once more below to show that stop() really detached it.
  stop();
  expect(navigation.get()).toMatchObject(expected);
  navigation.close();
  window.dispatchEvent(new CustomEvent(name, { detail }));
  expect(navigation.get().overlay).toBeNull();
});

// Only a real sign-out closes the window. The other reason must leave it open.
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
  // The window is closed in between, so that the second event has to open it by itself. Its
  // handler is loaded by now, and the default time limit is enough.
  navigation.close();
  emitPageEvent('tolva:open-live-screen-full-577');
  await vi.waitFor(() => expect(navigation.get().overlay).toBe('live'));
  stop();
});

// A Latin letter counts as typed, even if its position differs: u on KeyF stays u. For a Cyrillic
// letter the position decides, so л on KeyK becomes k. The full stop depends on the position too:
// on the Slash key it means the slash.
it.each([
  ['K', 'KeyK', 'k'],
  ['л', 'KeyK', 'k'],
  ['а', 'KeyF', 'f'],
  ['б', 'Comma', ','],
  ['.', 'Slash', '/'],
  ['.', 'Period', '.'],
  ['u', 'KeyF', 'u'],
])('maps the key %s with the code %s to the shortcut key %s', (key, code, expected) => {
  expect(shortcutKey({ key, code })).toBe(expected);
});

it('leaves Command-K to the browser on phones', () => {
  const { navigation } = start();
  // The result is the action of the shortcut, or null if the key is left alone. The lookup itself
  // runs nothing.
  const find = (key: string, isShift: boolean, device: SurfaceMode) =>
    findShortcut(key, isShift, navigation, { capabilities: SURFACE_CAPABILITIES[device] });
  expect(find('k', false, 'desktop')).not.toBeNull();
  expect(find('k', false, 'mobile')).toBeNull();
  expect(find('k', true, 'mobile')).not.toBeNull();
  expect(find('x', false, 'desktop')).toBeNull();
  // Calling the returned action opens the settings, which is checked through their tab.
  find(',', false, 'desktop')?.();
  expect(navigation.get().settingsTab).toBe('account');
});

it('keeps the sign-in page open while a sign-in is being checked', () => {
  let isHeld = false;
  const screens = (['loading', 'pairing', 'loading', 'connected', 'loading'] as const).map(
    (phase) => {
      // Each result feeds the next step, so the order of the phases matters. The first loading has
      // nothing to hold and shows the boot screen; the one after pairing keeps the sign-in;
      // connected ends the hold, so the last loading shows the boot screen again.
      isHeld = keepsSignInOpen(phase, isHeld);
      return chooseRootScreen(phase, isHeld);
    },
  );
  expect(screens).toEqual(['boot', 'signIn', 'signIn', 'workspace', 'boot']);
  expect(chooseRootScreen('loading', false)).toBe('boot');
});

it('takes the owner name from the session, and the initial from the account first', () => {
  const session: Session = {
    kind: 'session',
    id: '1',
    label: 'anna’s Mac',
    scopes: [],
    expiresAt: 0,
  };
  expect(ownerLabels(session, null)).toEqual({ ownerName: 'anna’s Mac', ownerInitial: 'A' });
  // The masked address gives only the initial, N. The name falls back to a general word, since the
  // session has none.
  const cloud = { emailMasked: 'no***@x.org' } as Parameters<typeof ownerLabels>[1];
  expect(ownerLabels({ kind: 'loopback', scopes: [] }, cloud)).toEqual({
    ownerName: 'Profile',
    ownerInitial: 'N',
  });
  const named: Session = { kind: 'loopback', scopes: [], name: 'Bea' };
  expect(ownerLabels(named, null)).toEqual({ ownerName: 'Bea', ownerInitial: 'B' });
  // With neither a session nor an account there is still a letter to show.
  expect(ownerLabels(null, null).ownerInitial).toBe('T');
});

it('creates only one new thread per bot when several are requested at the same time', async () => {
  const { engine, navigation } = start();
  // The promise runs its callback at once, so finish is already the real resolver when it is
  // called below.
  let finish = () => {};
  const isFinished = new Promise<void>((resolve) => {
    finish = resolve;
  });
  // Creation hangs until finish() is called, which makes the requests overlap.
  const createThread = vi.fn((botId: string) => isFinished.then(() => `new-${botId}`));
  let bot = makeBot('a');
  const opened: string[] = [];
  Object.assign(engine, {
    // The bot is read at each call, so assigning a new one below acts like a change of selection.
    get: () => ({ selectedBot: bot }),
    api: mockEngineCalls(new EngineClient(), { createThread }),
    refreshBots: async () => {},
    selectThread: (_: string, threadId: string) => opened.push(threadId),
  });
  const stop = listenToRootEvents(engine, navigation);
  emitPageEvent('tolva:start-fresh');
  emitPageEvent('tolva:start-fresh');
  // The bot may change only after the first call has been made. A handler that reads the selection
  // late would otherwise see b for the first requests too.
  await vi.waitFor(() => expect(createThread).toHaveBeenCalledOnce(), 20_000);
  bot = makeBot('b');
  // Creation for a is still pending here, so a second call proves that the limit applies per bot
  // and not to all of them.
  emitPageEvent('tolva:start-fresh');
  await vi.waitFor(() => expect(createThread).toHaveBeenCalledTimes(2));
  finish();
  // The duplicate request for a must not open its thread twice, so exactly one entry per bot is
  // expected.
  await vi.waitFor(() => expect(opened).toEqual(['new-a', 'new-b']));
  stop();
});
