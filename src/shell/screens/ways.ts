/*
 * Collects the handlers that lead from one screen to another, so that screens need not know the
 * engine or navigation calls behind them. Some are navigation's own functions handed on as they
 * are, and others fix a destination or first adjust the selected thread.
 */
import { sidePanel } from '../stores/sidePanel';
import type { WorkspaceParts } from './useWorkspace';

/** The ways from a screen to its neighbours. */
export function findWays({ engine, navigation }: Pick<WorkspaceParts, 'engine' | 'navigation'>) {
  const openBotSettings = (botId: string) => {
    const bot = engine.get().bots.find(({ id }) => id === botId);
    // The selection moves before the profile opens, preferring the bot's main thread and falling
    // back to `threadId`. An unknown id leaves the selection as it was.
    if (bot) engine.selectThread(bot.id, bot.mainThreadId ?? bot.threadId);
    navigation.open('botProfile');
  };
  return {
    /** The chat that was open last, from a room or whatever else has taken its place. */
    onShowChat() {
      const { selection } = engine.get();
      // Selects the already selected thread again. With no selection, nothing happens.
      if (selection) engine.selectThread(selection.botId, selection.threadId);
    },
    onCreate: navigation.requestCreateBot,
    onOpenSearch: navigation.openSearch,
    // The wrapper fixes the destination, so arguments from the caller, such as a click event, do
    // not reach navigation.
    onOpenApps: () => navigation.open('apps'),
    onOpenInbox: navigation.openInbox,
    onOpenUpdates: () => navigation.open('updates'),
    onOpenAutomations: navigation.openAutomations,
    onOpenBookmarks: navigation.openBookmarks,
    onOpenMemory: () => navigation.openTools('memory'),
    onOpenTools: navigation.openTools,
    onOpenProfile: navigation.openProfile,
    onOpenProfileApps: () => navigation.openProfile('apps'),
    onOpenInstructions: () => navigation.openProfile('instructions'),
    onOpenSkills: () => navigation.openProfile('skills'),
    onOpenBot: () => navigation.open('botProfile'),
    onOpenBotSettings: openBotSettings,
    onOpenLive: () => navigation.open('live'),
    onShowScreen: () => sidePanel.openSidePanelLive(),
    onOpenSettings: navigation.openSettings,
    onConnectAI: () => navigation.openSettings('ai'),
    onModeChange: (navigationMode: 'simple' | 'advanced') => navigation.prefer({ navigationMode }),
  };
}

/**
 * Derived from the returned object, so a handler added there joins the type by itself.
 */
export type Ways = ReturnType<typeof findWays>;
