// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { SURFACE_CAPABILITIES, type SurfaceMode } from '../device/capabilities';
import type { EngineState } from '../engineState/types';
import { createNavigation } from './navigation';

/**
 * `start` reads the mode, the interface flag and the phase again on each call, so a test can
 * change them while a navigation exists. `scopes` is put into the session once, so it must be set
 * before `start`.
 */
let mode: SurfaceMode;
let isModernUi: boolean;
let authPhase: string;
let scopes: readonly string[];
const setNotice = vi.fn();

/**
 * Builds a new store each time, while `localStorage` is shared between the calls of one test. The
 * fake engine has only the two members that the navigation uses, hence the casts.
 */
function start() {
  const session = { kind: 'session', scopes };
  const engine = { get: () => ({ authPhase, session, selectedBot: null }), setNotice };
  const navigation = createNavigation({
    engine: engine as unknown as EngineState,
    profile: () => ({ capabilities: SURFACE_CAPABILITIES[mode] }),
    isModernUi: () => isModernUi,
  });
  return { engine: engine as unknown as EngineState, navigation };
}

// The storage is emptied because `createNavigation` reads the saved preferences at once. Empty
// scopes stand for a device without limits.
beforeEach(() => {
  localStorage.clear();
  setNotice.mockClear();
  mode = 'desktop';
  isModernUi = true;
  authPhase = 'connected';
  scopes = [];
});

it('shows one window at a time, and resets the classic view when its window closes', () => {
  const { navigation } = start();
  navigation.open('botProfile');
  navigation.showClassic('botProfile');
  expect(navigation.get()).toMatchObject({ overlay: 'botProfile', classicFallback: 'botProfile' });
  // The search replaces the profile, and `open` clears `classicFallback` with it. The profile that
  // opens next therefore starts in its current version.
  navigation.toggleSearch();
  navigation.open('botProfile');
  expect(navigation.get()).toMatchObject({ overlay: 'botProfile', classicFallback: null });
  // The profile is open here, so the first call opens the search and only the second one closes
  // it.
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
  // Only sets `stageView`. The shelf was already closed by `openAutomations`.
  navigation.leaveAutomations();
  expect(navigation.get().isShelfOpen).toBe(false);

  // The existing navigation becomes one with panes, so the settings now cover the chat, and
  // `openBookmarks` has to bring the chat pane back.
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
  navigation.openSettings();
  // The pane is `settings` before and after, so only the key shows that they were opened again: it
  // goes from 1 to 2.
  expect(navigation.get().settingsPaneKey).toBeGreaterThan(first.settingsPaneKey);
  navigation.openInbox();
  expect(navigation.get().pane).toBe('inbox');
  navigation.onThreadSelected({ botId: 'b', threadId: 't' });
  expect(navigation.get().pane).toBe('chat');
  navigation.openSettings();
  navigation.openAutomations();
  expect(navigation.get()).toMatchObject({ pane: 'chat', stageView: 'automations' });
});

it('keeps the settings open when the layout changes', () => {
  const { navigation } = start();
  navigation.openSettings('ai');
  // The new layout comes from the argument alone; `mode` stays `desktop`. The chosen tab must
  // survive the move from dialog to pane.
  navigation.onLayoutChange(true);
  expect(navigation.get()).toMatchObject({ overlay: null, pane: 'settings', settingsTab: 'ai' });
  navigation.onLayoutChange(false);
  expect(navigation.get()).toMatchObject({ overlay: 'settings', pane: 'chat' });
});

// The columns are the device, the modern interface flag, the phase, the scopes and a part of the
// expected notice, where null means that the dialog opens. The first row is also offline, which
// shows that the layout is checked before the connection.
it.each([
  ['on a phone in the classic layout', 'mobile', false, 'offline', [], 'full version'],
  ['on a phone in the current layout', 'mobile', true, 'connected', ['admin', 'client'], null],
  ['on a phone that may only chat', 'mobile', true, 'connected', ['client'], 'full rights'],
  ['without a connection', 'desktop', true, 'offline', [], 'No connection'],
  ['on a desktop', 'desktop', false, 'connected', [], null],
] as const)(
  'handles the request for a new bot %s',
  async (_, device, current, phase, rights, notice) => {
    [mode, isModernUi, authPhase, scopes] = [device, current, phase, rights];
    const { navigation } = start();
    navigation.requestCreateBot();
    expect(navigation.get().overlay).toBe(notice ? null : 'create');
    if (!notice) return expect(setNotice).not.toHaveBeenCalled();
    // A refusal gets its text from a promise, so the notice can arrive after `requestCreateBot`
    // has returned.
    await vi.waitFor(() => expect(setNotice).toHaveBeenCalledWith(expect.stringContaining(notice)));
  },
);

it('keeps the eight most recently opened threads, with the newest at the end', () => {
  const { navigation } = start();
  // After `i` the limit of eight has pushed out `a`, which leaves `b` to `i`. Opening `c` again
  // moves it to the end instead of adding a second entry, so nothing else drops out.
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'c']) {
    navigation.onThreadSelected({ botId: 'bot', threadId: id });
  }
  // Clearing the selection must leave the list as it is.
  navigation.onThreadSelected(null);
  const threads = navigation.get().recentSelections.map(({ threadId }) => threadId);
  expect(threads.join('')).toBe('bdefghic');
});

it('stores the sidebar preferences on the device', () => {
  start().navigation.savePreferences({ navigationMode: 'advanced', showMainBot: false });
  // A second navigation has its own store, so the two changed values can only come from the
  // device. `sidebarColor` was not changed and shows its default.
  expect(start().navigation.get()).toMatchObject({
    navigationMode: 'advanced',
    showMainBot: false,
    sidebarColor: 'brass',
  });
});
