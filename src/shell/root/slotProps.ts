import type { ReactElement, ReactNode } from 'react';
import type { CloudAccountSession, Thread } from '../../engine/records/types';
import type { InboxItem } from '../../engine/records/workspaceTypes';
import type { EngineState, Selection } from '../engineState/types';
import type { SettingsStore, WorkspaceStore } from '../stores/types';
import type { ThemePreference } from '../theme/useThemePreference';
import type { NavigationMode, SidebarColor } from './preferences';

/**
 * What the root hands to its neighbours. An optional callback is there only when it leads
 * somewhere: without it, the screen leaves the control out.
 */

type Open = () => void;
type OpenView = (view: string) => void;

interface Engine {
  engine: EngineState;
}

/** `wave` is the settings store for some screens and the workspace store for others. */
interface WithSettings extends Engine {
  wave: SettingsStore;
}
interface WithWorkspace extends Engine {
  wave: WorkspaceStore;
}

export type PairIntent = { kind: 'qr'; token: string } | { kind: 'code'; code: string };

/** What is known of newer versions; the source of updates fills it. */
export interface UpdateInfo {
  status: { updateAvailable: boolean; severity?: string } | null;
  statusError: string | null;
  cards: unknown[];
  feedErrors: unknown[];
  checking: boolean;
  refresh: () => void;
}

interface SidebarProps extends Engine {
  wave2B: WorkspaceStore;
  mode: NavigationMode;
  onModeChange: (mode: NavigationMode) => void;
  showMainBot: boolean;
  onCreate?: Open;
  onOpenSearch?: Open;
  onOpenApps?: Open;
  onOpenInbox?: Open;
  onOpenSettings: (tab?: string) => void;
  onOpenProfile?: OpenView;
  onOpenUpdates?: Open;
  updateAvailable: boolean;
  updateSeverity?: string;
  onOpenAutomations?: Open;
  automationsOpen: boolean;
  onOpenMemory?: Open;
}

interface SettingsShellProps extends WithSettings {
  wave2B: WorkspaceStore;
  theme: ThemePreference;
  setTheme: (theme: ThemePreference) => void;
  tab: string;
  onTab: (tab: string) => void;
  sidebarColor: SidebarColor;
  onSidebarColor: (color: SidebarColor) => void;
  showMainBot: boolean;
  onShowMainBot: (isShown: boolean) => void;
  updateStatus: UpdateInfo | null;
  onOpenUpdates?: Open;
}

interface SettingsHomeProps extends SettingsShellProps {
  onOpenApps?: Open;
  onOpenMemoryV4?: Open;
  modeV4: NavigationMode;
  onModeChangeV4: (mode: NavigationMode) => void;
  onClose?: Open;
}

interface BotSettingsProps extends WithWorkspace {
  onClose: Open;
  onOpenSettings: (tab?: string) => void;
  onOpenTools?: (tab: string) => void;
  onOpenApps?: Open;
  onOpenSkills?: Open;
}

interface NewBotProps extends WithSettings {
  wave2B: WorkspaceStore;
  onClose: Open;
}

interface AppsProps extends WithSettings {
  wave2B: WorkspaceStore;
  onClose: Open;
}

export interface PairingProps {
  initialCode: string | null;
  /** The engine gave no answer. */
  unreachable: boolean;
  /** Runs after the code was accepted; answers whether the session is connected now. */
  onConnected: () => Promise<boolean>;
  /** Answers whether the engine can be reached. */
  onRetry: () => Promise<boolean>;
  startWithCodeEntry?: boolean;
  manualCodeR12?: boolean;
  emailSignInR12?: Open;
  onBack?: Open;
}

/** The workspace's root as the Telegram frame gets it. */
export type AppElement = ReactElement;

export interface ScreenProps {
  // Before and instead of the workspace.
  CloudCabinet: {
    session: CloudAccountSession | null;
    recheck: () => Promise<boolean>;
    onSignOut: () => Promise<boolean>;
  };
  LandingPage: { onConnected: () => Promise<boolean> };
  PairingScreen: PairingProps;
  PairIntentPendingNote: { intent: PairIntent };
  PairMacPage: { userCode: string | null };
  PublicShowcasePage: { slug: string | null };
  TmaRoot: { launch: unknown; app: AppElement };

  // The parts of the workspace.
  MacBridgeBanner: object;
  BotSidebar: SidebarProps & {
    ownerName: string;
    ownerInitial: string;
    onOpenBotSettings?: (botId: string) => void;
  };
  ClassicBotSidebar: SidebarProps & { wave: SettingsStore };
  ThreadNavigator: WithWorkspace;
  ChatTabs: Engine & { threads: Selection[] };
  ChatScreen: Engine & {
    wave2B: WorkspaceStore;
    onConnectAI: Open;
    onOpenSettings: (tab?: string) => void;
    onOpenTools?: Open;
    onOpenApps?: Open;
    onOpenSkills?: Open;
    onOpenSearch?: Open;
    onOpenInbox?: Open;
    onOpenLiveScreen?: Open;
    onOpenProfile?: Open;
    navigationMode: NavigationMode;
    onNavigationModeChange: (mode: NavigationMode) => void;
  };
  SplitStage: Engine & { children: ReactNode };
  AutomationsScreen: WithSettings & { onBack: Open };
  RoomScreen: Engine & { roomId: string; mobile: boolean };
  SidePanel: WithWorkspace;
  MobileInbox: WithWorkspace & { onOpenChat: Open; onOpenDevices: Open };

  // Windows over the workspace.
  SettingsShell: SettingsShellProps;
  SettingsHome: SettingsHomeProps;
  WorkspaceModal: Engine & {
    wave2B: WorkspaceStore;
    initialTab: string;
    onClose: Open;
    onOpenChat: Open;
    onConnectAI: Open;
    onImport: Open;
  };
  BotProfileDrawer: BotSettingsProps & { onOpenLiveScreen?: Open; onAdvanced: Open };
  BotSettingsSheet: BotSettingsProps & { onClassic?: Open };
  CreateAssistantModal: NewBotProps;
  NewBotSheet: NewBotProps & { onClassic?: Open };
  GlobalSearch: Engine & { onClose: Open; onOpenSettings: (tab?: string) => void };
  AppsMcpModal: AppsProps;
  ConnectAppsSheet: AppsProps & { onClassic?: Open };
  UpdatesNewsPanel: {
    status: UpdateInfo['status'];
    statusError: string | null;
    cards: unknown[];
    feedErrors: unknown[];
    checking: boolean;
    onRefresh: Open;
  };
  InboxModal: WithWorkspace & { onClose: Open };
  ProfileToolsModal: WithWorkspace & {
    view: string;
    onClose: Open;
    onOpenAutomations?: Open;
    onOpenGroups: Open;
    onOpenThread: (botId: string, threadId: Thread['threadId']) => void;
  };
  PairIntentModal: Engine & { intent: PairIntent; onDone: Open };
  LiveScreenModal: { sessionId: string; onClose: Open };
  ComputerSetupWizard: Engine & { autoConnect: boolean; onClose: Open };

  // Always there; each decides itself when it shows something.
  MobileDrawer: Engine & {
    onCreate?: Open;
    onOpenSettings: (tab?: string) => void;
    onOpenSearch?: Open;
    onOpenAutomations?: Open;
    onOpenMemoryR13b?: Open;
    navigationModeR12: NavigationMode;
    onNavigationModeChangeR12: (mode: NavigationMode) => void;
  };
  BotsHomeSheet: Engine & {
    onConnectAI: Open;
    inbox60: InboxItem[];
    inboxCount: number;
    onOpenInbox?: Open;
    onOpenAutomations?: Open;
    onOpenMemory?: Open;
    mode: NavigationMode;
    onModeChange: (mode: NavigationMode) => void;
    ownerInitial: string;
    onCreate?: Open;
    onOpenSettings: Open;
    onOpenApps?: Open;
    onOpenSearch?: Open;
    onOpenBotSettings?: (botId: string) => void;
  };
  SharingLayerHost: Engine & { onCreateBot?: Open };
  RoomsHost: Engine;
  PrivateBotsHost: Engine;
  MigrationHubLauncher: WithSettings;
  ComputersLayerRouter: { botId?: string; threadId?: string };
  BugReportHost: { enabled: boolean };
  MutationConfirmHost: { enabled: boolean };
  PasskeyOffer: { enabled: boolean };

  // They draw nothing: each runs one hook of its area for as long as the workspace's root lives.
  SidePanelAutoOpen: Engine;
  BotDoneNotifications: Engine;
  OAuthHandoffReturn: { wave: SettingsStore; enabled: boolean; onReturn: Open };
  TmaAppBridge: Engine & { openInbox: Open };
  UpdateSource: { enabled: boolean; onChange: (updates: UpdateInfo) => void };
  RoomsSource: { onChange: (rooms: { available: boolean; openRoomId: string | null }) => void };
}

export type ScreenName = keyof ScreenProps;
