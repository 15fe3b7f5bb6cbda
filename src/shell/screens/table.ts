/**
 * Every screen by its name, loaded when it is first shown. This is the one place where a screen
 * joins the product: its import replaces the `null`, and the controls that lead to it appear by
 * themselves. What it needs it takes from `useWorkspace()`.
 */
export const screens = {
  // Before and instead of the workspace.
  CloudCabinet: null,
  LandingPage: null,
  PairingScreen: () => import('../../account/pairing/PairingScreen'),
  PairIntentPendingNote: null,
  PairMacPage: null,
  PublicShowcasePage: null,
  TmaRoot: null,

  // The parts of the workspace.
  MacBridgeBanner: null,
  BotSidebar: () => import('../nav/sidebar/BotSidebar'),
  ClassicBotSidebar: () => import('../nav/classic/ClassicBotSidebar'),
  ThreadNavigator: () => import('../../chat/threads/navigator/ThreadNavigator'),
  ChatTabs: () => import('../nav/classic/ChatTabs'),
  ChatScreen: () => import('../../chat'),
  SplitStage: () => import('../../chat'),
  AutomationsScreen: () => import('../../bots/automations/AutomationsScreen'),
  RoomScreen: null,
  SidePanel: () => import('../../screen/panel/SidePanel'),
  MobileInbox: () => import('../phone/inbox/MobileInbox'),

  // Tabs of the panel beside the chat.
  ScreenTab: () => import('../../screen/live/ScreenTab'),
  PreviewTab: () => import('../../screen/preview/PreviewTab'),
  ActivityTab: () => import('../../screen/activity/ActivityTab'),
  ComputerTab: () => import('../../screen/computer/ComputerTab'),
  FilesTab: () => import('../../screen/files/FilesTab'),
  DataTab: () => import('../../screen/data/DataTab'),

  // Views of the layer about computers.
  WhereBotWorksPanel: () => import('../../computers/core/WhereBotWorksPanel'),
  ByoVpsSetup: () => import('../../computers/servers/ByoVpsSetup'),
  PackageView: null,
  ComputerPanel: null,
  ComputerAuditLog: () => import('../../computers/core/ComputerAuditLog'),
  HandoverBar: null,

  // Windows over it.
  SettingsShell: () => import('../../settings/frame/SettingsShell'),
  SettingsHome: () => import('../../settings/frame/SettingsHome'),
  WorkspaceModal: () => import('../workspace/WorkspaceModal'),
  BotProfileDrawer: () => import('../../bots/manage/profile/BotProfileDrawer'),
  BotSettingsSheet: () => import('../../bots/manage/settingsSheet/BotSettingsSheet'),
  CreateAssistantModal: () => import('../../bots/manage/create/CreateAssistantModal'),
  NewBotSheet: () => import('../../bots/manage/create/NewBotSheet'),
  GlobalSearch: () => import('../../settings/search/GlobalSearch'),
  AppsMcpModal: () => import('../../connectors/apps/AppsMcpModal'),
  ConnectAppsSheet: () => import('../../connectors/apps/sheet/ConnectAppsSheet'),
  UpdatesNewsPanel: null,
  InboxModal: () => import('../../chat/threads/inbox/InboxModal'),
  ProfileToolsModal: () => import('../../settings/profileTools/ProfileToolsModal'),
  SessionWindow: () => import('../../account/session/SessionWindow'),
  PairIntentModal: null,
  LiveScreenModal: () => import('../../screen/desktop/LiveScreenModal'),
  ComputerSetupWizard: null,
  ModelFailoverModal: () => import('../../models/failover/ModelFailoverModal'),
  MobileModelSheet: () => import('../../models/pill/MobileModelSheet'),

  // Always there; each decides itself when it shows something.
  MobileDrawer: () => import('../nav/classic/MobileDrawer'),
  BotsHomeSheet: () => import('../nav/home/BotsHomeSheet'),
  SharingLayerHost: null,
  RoomsHost: null,
  PrivateBotsHost: null,
  MigrationHubLauncher: null,
  ComputersLayerRouter: () => import('../../computers/layer/ComputersLayerRouter'),
  BugReportHost: null,
  MutationConfirmHost: () => import('../../connectors/approvals/MutationConfirmHost'),
  PasskeyOffer: null,

  // They draw nothing: each runs one hook of its area for as long as the workspace's root lives.
  SidePanelAutoOpen: () => import('../../screen/panel/SidePanelAutoOpen'),
  BotDoneNotifications: () => import('../../bots/manage/notify/BotDoneNotifications'),
  OAuthHandoffReturn: () => import('../../connectors/apps/OAuthHandoffReturn'),
  TmaAppBridge: null,
  UpdateSource: null,
  RoomsSource: null,

  // Pages of the window with the tools.
  BotsGrid: () => import('../../bots/manage/grid/BotsGrid'),
  AutopilotPage: () => import('../../bots/automations/AutopilotPage'),
  MemoryPanel: () => import('../../bots/memory/MemoryPanel'),
  MemoryOverview: () => import('../../bots/memory/MemoryOverview'),
  TelegramSettingsLink: null,

  // Small parts that stand among bots and threads.
  ShowcaseEntry: null,
  TeamSwitcher: null,
  PrivateBotsGate: null,
  HaveCodeButton: null,
  SharedBotBadge: null,
  SharedBotProfileCard: null,
  ChiefOfStaffBadge: null,
  ChiefIncidentsRow: () => import('../../bots/manage/chief/ChiefIncidentsRow'),
  ArchivedBotsList: () => import('../../bots/manage/archive/ArchivedBotsList'),
  ArchiveBotControl: () => import('../../bots/manage/archive/ArchiveBotControl'),
  ThreadFolders: () => import('../../chat/threads/folders/ThreadFolders'),
  HelpMenu: null,
  ProfileMenu: null,
  ConnectionMiniIcon: () => import('../../connectors/apps/ConnectionMiniIcon'),

  // Windows that a bot's own screens open.
  RoutineEditorModal: () => import('../../bots/automations/editor/RoutineEditorModal'),
  PasskeyStepUpModal: () => import('../../account/passkeys/PasskeyStepUpModal'),

  // Parts of the settings that come from other areas.
  BotAccessPanel: () => import('../../bots/manage/access/BotAccessPanel'),
  PasskeysPanel: null,
  TelegramBridgePanel: null,
  AboutDialog: null,
  ReportBugButton: null,
  VersionCard: null,
  UnifiedBridgeCard: null,
  ConnectedMacsSection: null,
  MyComputersSection: () => import('../../computers/servers/MyComputers'),
  ImportBotsSection: null,
  PhoneImportEntryCard: null,
  BrowserDesktopsSettings: () => import('../../computers/host/BrowserDesktopsSettings'),

  // Small parts of the chat.
  SharedLimitMeter: null,
  BridgeHeaderChip: null,
  SurfacePicker: () => import('../../computers/picker/SurfacePicker'),
  CompactComputerPicker: () => import('../../computers/core/CompactComputerPicker'),
  ModelPill: () => import('../../models/pill/ModelPill'),
  BotModelPicker: () => import('../../models/pill/BotModelPicker'),
  BotProviderStatus: () => import('../../models/pill/BotProviderStatus'),
  NewDeviceCardSlot: null,
  OfflineUpgradeBanner: null,
  ChiefQuickActions: () => import('../../bots/manage/chief/ChiefQuickActions'),
  StarterTipCard: () => import('../../models/starter/StarterTipCard'),
  StarterPill: () => import('../../models/starter/StarterPill'),
  StarterChoiceCard: () => import('../../models/starter/StarterChoiceCard'),
  StarterOperatorPanel: () => import('../../models/starter/StarterOperatorPanel'),
  RentedBotDock: null,
  DictationControl: null,
  LiveCallControl: null,
};

type Screens = typeof screens;
export type ScreenName = keyof Screens;

type View<Name extends ScreenName> = Screens[Name] extends () => Promise<infer Module>
  ? Module[Name & keyof Module]
  : never;

/** What a screen is told about this one use of it. Nobody knows yet what one that is missing takes. */
export type ScreenProps<Name extends ScreenName> = Screens[Name] extends null
  ? object
  : View<Name> extends (props: infer Props) => unknown
    ? Props
    : object;

/** A control that leads to a screen is shown only when there is one. */
export const hasScreen = (name: ScreenName): boolean => screens[name] !== null;
