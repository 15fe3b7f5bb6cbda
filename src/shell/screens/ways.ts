import { sidePanel } from '../stores/sidePanel';
import { hasScreen, type ScreenName } from './table';
import type { WorkspaceParts } from './useWorkspace';

const offer = <Way>(screen: ScreenName, way: Way): Way | undefined =>
  hasScreen(screen) ? way : undefined;

/**
 * The ways from a screen to its neighbours. A way to a screen that does not exist is left out, and
 * with it the control that would lead there.
 */
export function findWays(
  { engine, navigation }: Pick<WorkspaceParts, 'engine' | 'navigation'>,
  isR18: boolean,
  usesPanes: boolean,
) {
  const botSettings = isR18 ? 'BotSettingsSheet' : 'BotProfileDrawer';
  const openBotSettings = (botId: string) => {
    const bot = engine.get().bots.find(({ id }) => id === botId);
    if (bot) engine.selectThread(bot.id, bot.mainThreadId ?? bot.threadId);
    navigation.open('botProfile');
  };
  return {
    onCreate: offer(isR18 ? 'NewBotSheet' : 'CreateAssistantModal', navigation.requestCreateBot),
    onOpenSearch: offer('GlobalSearch', navigation.openSearch),
    onOpenApps: offer(isR18 ? 'ConnectAppsSheet' : 'AppsMcpModal', () => navigation.open('apps')),
    onOpenInbox: offer(usesPanes ? 'MobileInbox' : 'InboxModal', navigation.openInbox),
    onOpenUpdates: offer('UpdatesNewsPanel', () => navigation.open('updates')),
    onOpenAutomations: offer('AutomationsScreen', navigation.openAutomations),
    onOpenMemory: offer('WorkspaceModal', () => navigation.openTools('memory')),
    onOpenTools: offer('WorkspaceModal', navigation.openTools),
    onOpenProfile: offer('ProfileToolsModal', navigation.openProfile),
    onOpenProfileApps: offer('ProfileToolsModal', () => navigation.openProfile('apps')),
    onOpenSkills: offer('ProfileToolsModal', () => navigation.openProfile('skills')),
    onOpenBot: offer(botSettings, () => navigation.open('botProfile')),
    onOpenBotSettings: offer(botSettings, openBotSettings),
    onOpenLive: offer('LiveScreenModal', () => navigation.open('live')),
    onShowScreen: offer('ScreenTab', () => sidePanel.openSidePanelLive()),
    onOpenSettings: navigation.openSettings,
    onConnectAI: () => navigation.openSettings('ai'),
    onModeChange: (navigationMode: 'simple' | 'advanced') => navigation.prefer({ navigationMode }),
  };
}

export type Ways = ReturnType<typeof findWays>;
