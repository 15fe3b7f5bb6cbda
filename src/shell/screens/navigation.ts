import { createStore, type Store } from '../../engine/store';
import { translate } from '../../i18n/translate';
import type { DeviceProfile } from '../device/deviceProfile';
import type { EngineState, Selection } from '../engineState/types';
import { readShellPreferences, type ShellPreferences, storeShellPreferences } from './preferences';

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
/** Windows that exist in the classic and in the current look. */
export type ClassicOverlay = 'botProfile' | 'create' | 'apps';

export interface NavigationState extends ShellPreferences {
  /** One at a time. */
  overlay: AppOverlay | null;
  /** The current look shows the classic window instead, until it is closed. */
  classicFallback: ClassicOverlay | null;
  settingsTab: string;
  profileView: string;
  toolsTab: string;
  /** With what the search opens. */
  searchText: string;
  autoConnect: boolean;
  stageView: 'chat' | 'automations';
  pane: MobilePane;
  /** The room from which a phone went to the list of bots: the way back leads into it again. */
  leftRoomId: string | null;
  /** Counts up with each way into the settings, also when it leads to the same page again. */
  settingsPaneKey: number;
  /** The shelf of saved answers stands open under the header of the chat or the room. */
  isShelfOpen: boolean;
  /** Newest last. */
  recentSelections: Selection[];
}

interface Surroundings {
  engine: Pick<EngineState, 'get' | 'setNotice'>;
  profile: () => Pick<DeviceProfile, 'capabilities'>;
  isR18: () => boolean;
}

export function addRecentSelection(recent: Selection[], next: Selection): Selection[] {
  const others = recent.filter(({ threadId }) => threadId !== next.threadId);
  return [...others, next].slice(-8);
}

const offlineNotice =
  'Нет связи с Tolva. Без сети работает только очередь сообщений; изменения на сервере станут доступны после подключения.';

/** Where the user is in the workspace, and the ways from there. */
export function createNavigation({ engine, profile, isR18 }: Surroundings) {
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
    const asked = { settingsTab: tab, settingsPaneKey: store.get().settingsPaneKey + 1 };
    if (!hasPanes()) return open('settings', asked);
    close();
    store.set({ ...asked, pane: 'settings' });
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
      // On a phone another pane may stand in their place.
      store.set({ stageView: 'automations', pane: 'chat', leftRoomId: null, isShelfOpen: false });
      close();
    },

    openBookmarks() {
      store.set({ stageView: 'chat', pane: 'chat', leftRoomId: null, isShelfOpen: true });
      close();
    },

    openComputerSetup: (autoConnect: boolean) => open('computerSetup', { autoConnect }),

    requestCreateBot() {
      if (!profile().capabilities.showBotSkillBuilders && !isR18()) {
        engine.setNotice(
          translate(
            'Создавать ботов можно в полной версии (Desktop) или в приложении на компьютере.',
          ),
        );
      } else if (engine.get().authPhase === 'offline') engine.setNotice(translate(offlineNotice));
      else open('create');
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

    /** Keeps a choice on this device. */
    prefer(change: Partial<ShellPreferences>) {
      store.set(change);
      storeShellPreferences(change);
    },

    /** Another thread was opened: its chat comes into view. */
    followSelection(selection: Selection | null) {
      store.set(({ recentSelections }) => ({
        stageView: 'chat',
        pane: 'chat',
        leftRoomId: null,
        ...(selection && { recentSelections: addRecentSelection(recentSelections, selection) }),
      }));
    },

    /** A thread was put away. */
    closeTab(threadId: string) {
      store.set(({ recentSelections }) => ({
        recentSelections: recentSelections.filter((recent) => recent.threadId !== threadId),
      }));
    },

    /** Settings move with the layout: a pane on phones, a window elsewhere. */
    followLayout(usesPanes: boolean) {
      const { overlay, pane } = store.get();
      if (!usesPanes) {
        store.set({ pane: 'chat', ...(pane === 'settings' && { overlay: 'settings' as const }) });
      } else if (overlay === 'settings') store.set({ overlay: null, pane: 'settings' });
    },
  };
}

export type Navigation = ReturnType<typeof createNavigation>;
