import type { ComponentType } from 'react';
import type { ScreenName, ScreenProps } from './slotProps';

type Slots = {
  [Name in ScreenName]:
    | (() => Promise<{ [Export in Name]: ComponentType<ScreenProps[Name]> }>)
    | null;
};

const quickSettings = () => import('../../settings/appearance/QuickSettings');

/**
 * Every screen of a neighbour, loaded when it is first shown. An area that is ready puts the import
 * of its screen in place of the `null`; the root and its controls follow by themselves.
 */
export const slots: Slots = {
  CloudCabinet: null,
  LandingPage: null,
  PairingScreen: () => import('../../account/pairing/PairingScreen'),
  PairIntentPendingNote: null,
  PairMacPage: null,
  PublicShowcasePage: null,
  TmaRoot: null,

  MacBridgeBanner: null,
  BotSidebar: () => import('../nav/sidebar/BotSidebar'),
  ClassicBotSidebar: () => import('../nav/classic/ClassicBotSidebar'),
  ThreadNavigator: () => import('../../chat/threads/navigator/ThreadNavigator'),
  ChatTabs: () => import('../nav/classic/ChatTabs'),
  ChatScreen: () => import('../../chat'),
  SplitStage: () => import('../../chat'),
  AutomationsScreen: null,
  RoomScreen: null,
  SidePanel: null,
  MobileInbox: () => import('../phone/inbox/MobileInbox'),

  SettingsShell: async () => ({ SettingsShell: (await quickSettings()).QuickSettings }),
  SettingsHome: async () => ({ SettingsHome: (await quickSettings()).QuickSettings }),
  WorkspaceModal: () => import('../workspace/WorkspaceModal'),
  BotProfileDrawer: null,
  BotSettingsSheet: () => import('../../bots/manage/settingsSheet/BotSettingsSheet'),
  CreateAssistantModal: null,
  NewBotSheet: null,
  GlobalSearch: () => import('../../settings/search/GlobalSearch'),
  AppsMcpModal: null,
  ConnectAppsSheet: null,
  UpdatesNewsPanel: null,
  InboxModal: () => import('../../chat/threads/inbox/InboxModal'),
  ProfileToolsModal: null,
  PairIntentModal: null,
  LiveScreenModal: null,
  ComputerSetupWizard: null,

  MobileDrawer: () => import('../nav/classic/MobileDrawer'),
  BotsHomeSheet: () => import('../nav/home/BotsHomeSheet'),
  SharingLayerHost: null,
  RoomsHost: null,
  PrivateBotsHost: null,
  MigrationHubLauncher: null,
  ComputersLayerRouter: null,
  BugReportHost: null,
  MutationConfirmHost: null,
  PasskeyOffer: null,

  SidePanelAutoOpen: null,
  BotDoneNotifications: null,
  OAuthHandoffReturn: null,
  TmaAppBridge: null,
  UpdateSource: null,
  RoomsSource: null,
};

/** A control that leads to a screen is shown only when there is one. */
export const hasScreen = (name: ScreenName): boolean => slots[name] !== null;
