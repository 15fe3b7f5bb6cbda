import { createStore, type Store } from '../../engine/store';
import { translate } from '../../i18n/translate';
import type { DeviceProfile } from '../device/deviceProfile';
import type { EngineState, Selection } from '../engineState/types';
import { refuseOnLimitedDevice, showRefusal } from './missingRights';
import { readShellPreferences, type ShellPreferences, saveShellPreferences } from './preferences';

export type AppOverlay =
  | 'settings'
  | 'tools'
  | 'botProfile'
  | 'create'
  | 'search'
  | 'apps'
  | 'updates'
  | 'inbox'
  | 'profile'
  | 'pairing'
  | 'session'
  | 'live'
  | 'computerSetup';

export type MobilePane = 'chat' | 'inbox' | 'settings';
/** Dialogs that exist in the classic and in the current interface. */
export type ClassicOverlay = 'botProfile' | 'create' | 'apps';

export interface NavigationState extends ShellPreferences {
  /** Only one dialog can be open. */
  overlay: AppOverlay | null;
  /** The dialog that shows its classic version in the current interface, until it is closed. */
  classicFallback: ClassicOverlay | null;
  settingsTab: string;
  profileView: string;
  toolsTab: string;
  /** The text with which the search opens. */
  searchText: string;
  autoConnect: boolean;
  stageView: 'chat' | 'automations';
  pane: MobilePane;
  /**
   * The room from which the user of a phone has opened the bot list. The way back leads to this
   * room.
   */
  leftRoomId: string | null;
  /** Incremented each time the settings are opened, even on the same page. */
  settingsPaneKey: number;
  /** Whether the saved answers are open below the header of the chat or room. */
  isShelfOpen: boolean;
  /** The recently opened threads, the newest last. */
  recentSelections: Selection[];
}

interface NavigationDependencies {
  engine: Pick<EngineState, 'get' | 'setNotice'>;
  profile: () => Pick<DeviceProfile, 'capabilities'>;
  isModernUi: () => boolean;
}

/** The tabs above the chat show these. */
const MAX_RECENT_CHATS = 8;

export function addRecentSelection(recent: Selection[], next: Selection): Selection[] {
  const others = recent.filter(({ threadId }) => threadId !== next.threadId);
  return [...others, next].slice(-MAX_RECENT_CHATS);
}

/**
 * Stores what the user sees in the workspace, and provides the functions that open something
 * else.
 */
export function createNavigation({ engine, profile, isModernUi }: NavigationDependencies) {
  const store: Store<NavigationState> = createStore<NavigationState>({
    ...readShellPreferences(),
    overlay: null,
    classicFallback: null,
    settingsTab: 'general',
    profileView: 'team',
    toolsTab: 'memory',
    searchText: '',
    autoConnect: false,
    stageView: 'chat',
    pane: 'chat',
    leftRoomId: null,
    settingsPaneKey: 0,
    isShelfOpen: false,
    recentSelections: [],
  });
  const hasPanes = () => profile().capabilities.useBottomNav;

  const close = () => store.set({ overlay: null, classicFallback: null });

  const open = (overlay: AppOverlay, change: Partial<NavigationState> = {}) =>
    store.set({ classicFallback: null, ...change, overlay });

  const openSettings = (tab = 'general') => {
    const change = { settingsTab: tab, settingsPaneKey: store.get().settingsPaneKey + 1 };
    if (!hasPanes()) return open('settings', change);
    close();
    store.set({ ...change, pane: 'settings' });
  };

  const openSearch = (searchText = '') => open('search', { searchText });

  return {
    get: store.get,
    subscribe: store.subscribe,
    close,
    open,
    openSettings,
    openSearch,

    openInbox() {
      if (!hasPanes()) return open('inbox');
      close();
      store.set({ pane: 'inbox' });
    },

    openProfile(view: string) {
      if (view === 'profile') openSettings('account');
      else open('profile', { profileView: view });
    },

    openTools: (tab: string) => open('tools', { toolsTab: tab }),

    openAutomations() {
      // Also returns to the chat pane, because another pane would cover the automations on
      // phones.
      store.set({ stageView: 'automations', pane: 'chat', leftRoomId: null, isShelfOpen: false });
      close();
    },

    openBookmarks() {
      store.set({ stageView: 'chat', pane: 'chat', leftRoomId: null, isShelfOpen: true });
      close();
    },

    openComputerSetup: (autoConnect: boolean) => open('computerSetup', { autoConnect }),

    requestCreateBot() {
      if (!profile().capabilities.showBotSkillBuilders && !isModernUi()) {
        engine.setNotice(
          translate(
            'Создавать ботов можно в полной версии (Desktop) или в приложении на компьютере.',
          ),
        );
      } else if (engine.get().authPhase === 'offline') showRefusal(engine, 'offline_mode');
      else if (!refuseOnLimitedDevice(engine)) open('create');
    },

    toggleSearch() {
      if (store.get().overlay === 'search') close();
      else openSearch();
    },

    showClassic: (overlay: ClassicOverlay) => store.set({ classicFallback: overlay }),
    showPane: (pane: MobilePane) => store.set({ pane, leftRoomId: null }),
    showShelf: (isShelfOpen: boolean) => store.set({ isShelfOpen }),
    leaveRoom: (leftRoomId: string) => store.set({ leftRoomId }),
    leaveAutomations: () => store.set({ stageView: 'chat' }),
    setSettingsTab: (settingsTab: string) => store.set({ settingsTab }),

    /** Changes preferences and saves them on this device. */
    savePreferences(change: Partial<ShellPreferences>) {
      store.set(change);
      saveShellPreferences(change);
    },

    /** Shows the chat of a thread that was selected. */
    onThreadSelected(selection: Selection | null) {
      store.set(({ recentSelections }) => ({
        stageView: 'chat',
        pane: 'chat',
        leftRoomId: null,
        ...(selection && { recentSelections: addRecentSelection(recentSelections, selection) }),
      }));
    },

    /** Closes the tab of a thread that was archived. */
    closeTab(threadId: string) {
      store.set(({ recentSelections }) => ({
        recentSelections: recentSelections.filter((recent) => recent.threadId !== threadId),
      }));
    },

    /**
     * Keeps the settings open when the layout changes. They are a pane on phones and a dialog
     * elsewhere.
     */
    onLayoutChange(usesPanes: boolean) {
      const { overlay, pane } = store.get();
      if (!usesPanes) {
        store.set({ pane: 'chat', ...(pane === 'settings' && { overlay: 'settings' as const }) });
      } else if (overlay === 'settings') store.set({ overlay: null, pane: 'settings' });
    },
  };
}

export type Navigation = ReturnType<typeof createNavigation>;
