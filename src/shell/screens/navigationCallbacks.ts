/*
 * Turns requests from the screens into calls on shared state: `navigation` changes dialogs, panes
 * and preferences, and `engine` selects threads. Two callbacks use neither, since one emits a page
 * event and the other opens the side panel. Some methods of `navigation` are handed over unbound,
 * which works only as long as they do not use `this`.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import { sidePanel } from '../stores/sidePanel';
import type { WorkspaceParts } from './useWorkspace';

/** Creates the callbacks with which one screen opens another. */
export function createNavigationCallbacks({
  engine,
  navigation,
}: Pick<WorkspaceParts, 'engine' | 'navigation'>) {
  // Selects the main thread of the bot, or its `threadId` if it names no main one, before the
  // dialog opens. An id that is not in `bots` leaves the selection alone, but the dialog still
  // opens.
  const openBotSettings = (botId: string) => {
    const bot = engine.get().bots.find(({ id }) => id === botId);
    if (bot) engine.selectThread(bot.id, bot.mainThreadId ?? bot.threadId);
    navigation.open('botProfile');
  };
  return {
    /** Returns to the last chat, from a room or anything else that has replaced it. */
    onShowChat() {
      const { selection } = engine.get();
      if (selection) engine.selectThread(selection.botId, selection.threadId);
    },
    onCreate: navigation.requestCreateBot,
    onOpenSearch: navigation.openSearch,
    onOpenApps: () => navigation.open('apps'),
    onOpenInbox: navigation.openInbox,
    onOpenUpdates: () => navigation.open('updates'),
    onOpenAutomations: () => emitPageEvent('tolva:open-automations-590'),
    onOpenBookmarks: navigation.openBookmarks,
    onOpenMemory: () => navigation.openTools('memory'),
    onOpenTools: navigation.openTools,
    onOpenProfile: navigation.openProfile,
    // `openProfile` sends only the view `profile` to the settings, so these views open in the
    // profile dialog.
    onOpenProfileApps: () => navigation.openProfile('apps'),
    onOpenInstructions: () => navigation.openProfile('instructions'),
    onOpenSkills: () => navigation.openProfile('skills'),
    onOpenBot: () => navigation.open('botProfile'),
    onOpenBotSettings: openBotSettings,
    onOpenLive: () => navigation.open('live'),
    onShowScreen: () => sidePanel.openSidePanelLive(),
    onOpenSettings: navigation.openSettings,
    onConnectAI: () => navigation.openSettings('ai'),
    onModeChange: (navigationMode: 'simple' | 'advanced') =>
      navigation.savePreferences({ navigationMode }),
  };
}

export type NavigationCallbacks = ReturnType<typeof createNavigationCallbacks>;
