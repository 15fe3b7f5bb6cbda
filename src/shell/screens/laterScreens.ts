/**
 * The screens that nobody sees at once, each loaded when it is first shown. Their addresses lie in
 * a file of their own, so that the first screen need not carry them.
 */
export const laterScreens = {
  // The parts of the workspace.
  ClassicBotSidebar: () => import('../nav/classic/ClassicBotSidebar'),
  // A key must equal the name of an export, because `loadScreen()` reads the module's field of
  // that name. A wrong name does not reject: it yields undefined, and a part rendered by `Screen`
  // would keep showing its skeleton.
  ChatTabs: () => import('../nav/classic/ChatTabs'),
  RoomScreen: () => import('../../sharing/rooms/RoomScreen'),
  // `hasScreen()` reads the table in `slots.ts`, not this one, so a loader here does not by itself
  // make a control visible.
  AutomationsScreen: () => import('../../bots/automations/AutomationsScreen'),
  SidePanel: () => import('../../screen/panel/SidePanel'),
  MacBridgeBanner: () => import('../../computers/macs/MacBridgeBanner'),

  // Tabs of the panel beside the chat.
  ScreenTab: () => import('../../screen/live/ScreenTab'),
  // Each arrow delays its import until it is called. A bare `import()` in this object would start
  // loading as soon as the object is created.
  PreviewTab: () => import('../../screen/preview/PreviewTab'),
  ActivityTab: () => import('../../screen/activity/ActivityTab'),
  ComputerTab: () => import('../../screen/computer/ComputerTab'),
  FilesTab: () => import('../../screen/files/FilesTab'),
  DataTab: () => import('../../screen/data/DataTab'),

  // Views of the layer about computers.
  WhereBotWorksPanel: () => import('../../computers/core/WhereBotWorksPanel'),
  ByoVpsSetup: () => import('../../computers/servers/ByoVpsSetup'),
  ComputerAuditLog: () => import('../../computers/core/ComputerAuditLog'),
  // This module serves three keys. The first of them to be shown loads the code for all three, and
  // the other two then get the same module without loading it again.
  PackageView: () => import('../../computers/packages'),
  HandoverBar: () => import('../../computers/packages'),
  ComputerPanel: () => import('../../computers/packages'),

  // Windows over it.
  SettingsShell: () => import('../../settings/frame/SettingsShell'),
  // Comes from a module of its own, apart from `SettingsShell`. In `slots.ts` both names lead to
  // `QuickSettings`, which has to be wrapped in an object with the expected key.
  SettingsHome: () => import('../../settings/frame/SettingsHome'),
  // With `as="window"`, `Screen` draws nothing while the code loads, and a failure appears as a
  // dialog that can be closed.
  WorkspaceModal: () => import('../workspace/WorkspaceModal'),
  BotProfileDrawer: () => import('../../bots/manage/profile/BotProfileDrawer'),
  BotSettingsSheet: () => import('../../bots/manage/settingsSheet/BotSettingsSheet'),
  CreateAssistantModal: () => import('../../bots/manage/create/CreateAssistantModal'),
  NewBotSheet: () => import('../../bots/manage/create/NewBotSheet'),
  // While the search is loading, `typeAhead()` can collect the keys: "a", "b" and Backspace leave
  // "a" in `searchText`.
  GlobalSearch: () => import('../../settings/search/GlobalSearch'),
  FoundInMessages: () => import('../../settings/search/FoundInMessages'),
  AppsMcpModal: () => import('../../connectors/apps/AppsMcpModal'),
  ConnectAppsSheet: () => import('../../connectors/apps/sheet/ConnectAppsSheet'),
  InboxModal: () => import('../../chat/threads/inbox/InboxModal'),
  UpdatesNewsPanel: () => import('../../settings/updates/UpdatesNewsPanel'),
  ProfileToolsModal: () => import('../../settings/profileTools/ProfileToolsModal'),
  PairIntentModal: () => import('../../account/pairing/PairIntentModal'),
  QrScanDialog: () => import('../../account/qr/QrScanDialog'),
  SessionWindow: () => import('../../account/session/SessionWindow'),
  // The file may have another name than the key, as here with `Hub`; only the export's name
  // counts.
  MigrationHubModal: () => import('../../migration/hub/Hub'),
  ComputerSetupWizard: () => import('../../account/computer/ComputerSetupWizard'),
  KovaImportModal: () => import('../../migration/predecessor/ImportModal'),
  LiveScreenModal: () => import('../../screen/desktop/LiveScreenModal'),
  ShareBotSheet: () => import('../../sharing/owner/ShareBotSheet'),
  AccessConsole: () => import('../../sharing/owner/AccessConsole'),
  ExploreBots: () => import('../../sharing/showcase/ExploreBots'),
  ModelFailoverModal: () => import('../../models/failover/ModelFailoverModal'),
  MobileModelSheet: () => import('../../models/pill/MobileModelSheet'),

  // Always there; each decides itself when it shows something.
  MobileDrawer: () => import('../nav/classic/MobileDrawer'),
  BotsHomeSheet: () => import('../nav/home/BotsHomeSheet'),
  // With `as="background"`, loading waits for the first screen unless an event from `opensOn` asks
  // for it earlier.
  ComputersLayerRouter: () => import('../../computers/layer/ComputersLayerRouter'),
  MigrationHubLauncher: () => import('../../migration/hub/MigrationHubLauncher'),
  SharingLayerHost: () => import('../../sharing/layer/SharingLayerHost'),
  RoomsHost: () => import('../../sharing/rooms/RoomsHost'),
  PrivateBotsHost: () => import('../../sharing/privateBots/PrivateBotsHost'),
  ToastHost: () => import('../kit/ToastHost'),
  MutationConfirmHost: () => import('../../connectors/approvals/MutationConfirmHost'),
  // Only the last early event is kept. If two arrive before the host has loaded, the second alone
  // is sent again.
  BugReportHost: () => import('../../settings/help/BugReportHost'),
  // A failure in the background shows no message and no Retry button. The first event from
  // `opensOn` can still start one more load.
  PasskeyOffer: () => import('../../account/security/PasskeyOffer'),

  // They draw nothing: each runs one hook of its area for as long as the workspace's root lives.
  TmaAppBridge: () => import('../../tma/TmaAppBridge'),
  // Even a screen that draws nothing waits for `loadAllTexts()`, since its name is not among those
  // of the first bundle. A failure of the texts is ignored and does not stop the screen.
  UpdateSource: () => import('../../settings/updates/UpdateSource'),
  SidePanelAutoOpen: () => import('../../screen/panel/SidePanelAutoOpen'),
  BotDoneNotifications: () => import('../../bots/manage/notify/BotDoneNotifications'),
  OAuthHandoffReturn: () => import('../../connectors/apps/OAuthHandoffReturn'),
  RoomsSource: () => import('../../sharing/rooms/RoomsSource'),

  // Pages of the window with the tools.
  BotsGrid: () => import('../../bots/manage/grid/BotsGrid'),
  AutopilotPage: () => import('../../bots/automations/AutopilotPage'),
  MemoryPanel: () => import('../../bots/memory/MemoryPanel'),
  MemoryOverview: () => import('../../bots/memory/MemoryOverview'),

  // Small parts that stand among bots and threads.
  ChiefIncidentsRow: () => import('../../bots/manage/chief/ChiefIncidentsRow'),
  // Without `as`, a small part shows the skeleton in its own place while it loads, and the error
  // message there if it fails.
  ArchivedBotsList: () => import('../../bots/manage/archive/ArchivedBotsList'),
  ArchiveBotControl: () => import('../../bots/manage/archive/ArchiveBotControl'),
  HelpMenu: () => import('../../settings/help/HelpMenu'),
  ProfileMenu: () => import('../../account/menu/ProfileMenu'),
  ThreadFolders: () => import('../../chat/threads/folders/ThreadFolders'),
  TeamSwitcher: () => import('../../sharing/rooms/TeamSwitcher'),
  ShowcaseEntry: () => import('../../sharing/privateBots/ShowcaseEntry'),
  HaveCodeButton: () => import('../../sharing/privateBots/HaveCodeButton'),
  PrivateBotsGate: () => import('../../sharing/privateBots/PrivateBotsGate'),
  // Once a name has loaded, further copies find their component during their first render, so a
  // repeated badge shows no skeleton again.
  SharedBotBadge: () => import('../../sharing/guest/SharedBotBadge'),
  SharedBotProfileCard: () => import('../../sharing/guest/SharedBotProfileCard'),
  ConnectionMiniIcon: () => import('../../connectors/apps/ConnectionMiniIcon'),

  // Windows that a bot's own screens open.
  RoutineEditorModal: () => import('../../bots/automations/editor/RoutineEditorModal'),
  // `ConfirmAccess` renders this only when there is a digest, so its code is not requested before.
  // It passes `onClose` twice: in the props for the dialog itself, and to `Screen` for the error
  // window.
  PasskeyStepUpModal: () => import('../../account/passkeys/PasskeyStepUpModal'),

  // Parts of the settings that come from other areas.
  PasskeysPanel: () => import('../../account/security/PasskeysPanel'),
  AboutDialog: () => import('../../settings/help/AboutDialog'),
  ReportBugButton: () => import('../../settings/help/ReportBugButton'),
  VersionCard: () => import('../../settings/help/VersionCard'),
  BotAccessPanel: () => import('../../bots/manage/access/BotAccessPanel'),
  // The file is `MyComputers`, but the export must be called `MyComputersSection`.
  MyComputersSection: () => import('../../computers/servers/MyComputers'),
  BrowserDesktopsSettings: () => import('../../computers/host/BrowserDesktopsSettings'),
  ImportBotsSection: () => import('../../migration/predecessor/ImportBotsSection'),
  PhoneImportEntryCard: () => import('../../migration/hub/PhoneImportEntryCard'),
  TelegramLinkRow: () => import('../../tma/link/TelegramLinkRow'),
  TelegramSettingsLink: () => import('../../settings/tabs/TelegramSettingsCard'),
  TelegramBridgePanel: () => import('../../account/computer/TelegramBridgePanel'),
  // Shares its module with the next entry, so both exports have to stay in `AppEntries`.
  ComputerSetupEntry: () => import('../../computers/page/AppEntries'),
  WebToAppHandoffCard: () => import('../../computers/page/AppEntries'),
  DesktopCard: () => import('../../screen/desktop/DesktopCard'),
  BotAccessLevel: () => import('../../computers/picker/BotAccessLevel'),
  ConnectedMacsSection: () => import('../../computers/macs/ConnectedMacsSection'),
  UnifiedBridgeCard: () => import('../../computers/bridge/UnifiedBridgeCard'),

  // Small parts of the chat.
  NewDeviceCardSlot: () => import('../../account/devices/NewDeviceCard'),
  OfflineUpgradeBanner: () => import('../../settings/updates/upgrades/OfflineUpgradeBanner'),
  SharedLimitMeter: () => import('../../sharing/guest/SharedLimitMeter'),
  RentedBotDock: () => import('../../sharing/dock/RentedBotDock'),
  HeldBrowserNote: () => import('../../screen/live/HeldBrowserNote'),
  CompactComputerPicker: () => import('../../computers/core/CompactComputerPicker'),
  BotModelPicker: () => import('../../models/pill/BotModelPicker'),
  BotProviderStatus: () => import('../../models/pill/BotProviderStatus'),
  StarterPill: () => import('../../models/starter/StarterPill'),
  StarterChoiceCard: () => import('../../models/starter/StarterChoiceCard'),
  StarterOperatorPanel: () => import('../../models/starter/StarterOperatorPanel'),
  DictationControl: () => import('../../composer/speech/DictationControl'),
  LiveCallControl: () => import('../../composer/voice/LiveCallControl'),
  KeepForMe: () => import('../../chat/tools/bookmarks/KeepForMe'),
  BridgeHeaderChip: () => import('../../computers/bridge/BridgeHeaderChip'),

  // Before and instead of the workspace.
  LandingPage: () => import('../../account/cloud/LandingPage'),
  // `Screen` uses the name as its React key. Changing from one page to another in the same place
  // therefore starts with fresh state, and an earlier page's failure does not carry over.
  CloudCabinet: () => import('../../account/cloud/CloudCabinet'),
  PairIntentPendingNote: () => import('../../account/pairing/PairIntentPendingNote'),
  TmaRoot: () => import('../../tma/TmaRoot'),
  TmaLinkDialog: () => import('../../tma/link/TmaLinkDialog'),
  PairMacPage: () => import('../../computers/bridge/PairMacPage'),
  // A failed import is not remembered as loaded, so Retry calls the loader again, unless
  // `findNewRelease()` reports a new release and the page reloads instead.
  PublicShowcasePage: () => import('../../sharing/showcase/PublicShowcasePage'),
};
