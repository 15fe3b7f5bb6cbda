import type { ComponentType, LazyExoticComponent, ReactNode } from 'react';
import type { Bot, ModelSelection } from '../engine/records/types';
import type { Device } from '../engine/records/workspaceTypes';
import type { EngineState } from '../shell/engineState/types';

type Open = () => void;
type OpenTab = (tab?: string) => void;

interface OfBot {
  engine: EngineState;
  bot: Bot;
}

/** The free allowance of a new workspace, as its hook reports it. */
interface Starter {
  status: unknown;
  phase: string;
}

interface SlotProps {
  // The header.
  ChiefOfStaffBadge: { compact?: boolean };
  SharedBotBadge: { bot: Bot; compact?: boolean };
  SharedLimitMeter: { bot: Bot; place: 'header' | 'menu' };
  BridgeHeaderChip: { onOpenSettings: Open };
  SurfacePicker: {
    engine: EngineState;
    onOpenLiveScreen: Open;
    onOpenSettings: OpenTab;
  };
  ModelPill: { engine: EngineState; botId: string; threadId: string; onConnect: Open };

  // Between header and feed.
  NewDeviceCardSlot: { engine: EngineState; device: Device; slot: 'chat'; priority: number };
  OfflineUpgradeBanner: { show: boolean };

  // The feed.
  ChiefQuickActions: {
    botName: string;
    onSend: (text: string) => void;
    disabled: boolean;
    intro: boolean;
  };
  StarterTipCard: Starter & {
    answersInThread: number;
    lastIsAnswer: boolean;
    busy: boolean;
    onStarterModel: boolean;
    onConnectSubscription: Open;
    choiceCardVisible: boolean;
  };

  // The composer area.
  StarterPill: Starter;
  StarterChoiceCard: Starter & { onSignedIn: (status: unknown) => void; onByo: Open };
  RentedBotDock: {
    botId: string;
    errorRaw: string | null;
    busySeq85: boolean;
    hasOwnModel: boolean;
    onUseOwnModel: Open;
    onConnectModel: Open;
    onOpenBotSettings: Open;
    onCreateBot: (templateId?: string) => void;
    onReadonly: (isReadOnly: boolean) => void;
  };

  // Windows.
  ModelFailoverModal: OfBot & { onClose: Open; onConnectAI: Open; onOpenBotSettings: Open };
  MobileModelSheet: OfBot & {
    threadId: string;
    selection: ModelSelection | null;
    initialView: 'overview' | 'model';
    onClose: Open;
    onConnectAI: Open;
    /** Absent for a bot that answers on its sponsor's model. */
    onEditAll?: Open;
    quota586?: ReactNode;
  };
}

type Slots = {
  [Name in keyof SlotProps]: LazyExoticComponent<ComponentType<SlotProps[Name]>> | null;
};

/**
 * What other areas show inside the chat. An area that is ready puts
 * `lazyNamed(() => import('../models/ModelPill'), 'ModelPill')` in place of the `null`; the chat
 * draws it from then on, and without it leaves out the controls that would lead nowhere.
 */
export const slots: Slots = {
  ChiefOfStaffBadge: null,
  SharedBotBadge: null,
  SharedLimitMeter: null,
  BridgeHeaderChip: null,
  SurfacePicker: null,
  ModelPill: null,

  NewDeviceCardSlot: null,
  OfflineUpgradeBanner: null,

  ChiefQuickActions: null,
  StarterTipCard: null,

  StarterPill: null,
  StarterChoiceCard: null,
  RentedBotDock: null,

  ModelFailoverModal: null,
  MobileModelSheet: null,
};

/** Whether a layer answers `tolva:r19`, which shares bots and threads. */
export const hasSharingLayer: boolean = false;
