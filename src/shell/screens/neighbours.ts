import { findBridge } from '../../engine/desktopBridge';
import { tabStorage } from '../../engine/deviceStorage';
import { hear } from '../../engine/pageEvents';
import type { EngineState } from '../engineState/types';

/** Opens the live screen of a bot's own computer, or answers "legacy" when there is none. */
interface LiveScreen {
  openLiveScreenForBot(botId?: string): Promise<'screen' | 'where' | 'legacy'>;
}

/** The way from Telegram to this computer. */
interface TelegramBridge {
  /** Never fails. */
  loadTelegramBridgeStatus(): Promise<{
    available: boolean;
    status: string;
    devices: unknown[];
  }>;
  openTelegramBridgeSettings(): void;
}

/** A computer as a list of places tells it. */
interface ComputerLine {
  text: string;
  tone: string;
  status: string;
  /** Its own name, without its kind. */
  label: string;
}

export interface BestComputers {
  cloud: ComputerLine | null;
  local: ComputerLine | null;
}

/** The computers that are connected to the account. */
interface Computers {
  /** The best one of each kind for a bot. */
  findBest(engine: EngineState, botId: string): Promise<BestComputers>;
  /** Tells the computers of a place that was chosen for a bot; never fails. */
  mirrorSurfaceToBinding(surface: string, botId: string): Promise<void>;
}

/** The address with which Telegram opened the page; it holds what the Telegram frame reads. */
export interface TmaLaunch {
  href: string;
}

/** What has to read the address before the page starts, and therefore answers at once. */
interface Start {
  detectTmaLaunch(page: Window): TmaLaunch | null;
  /** The address, when it holds the code of a Telegram link or this tab keeps one. */
  takeTmaLinkCode(page: Window): string | null;
  installBridgeDeepLinks(page: Window): void;
}

export interface Neighbours extends Start {
  liveScreen: LiveScreen;
  telegramBridge: TelegramBridge;
  computers: Computers;
  /** Scrolls to a message, in whatever thread it stands, and marks it for a moment. */
  showMessage(engine: EngineState, place: MessagePlace): Promise<void>;
}

export interface MessagePlace {
  botId: string;
  threadId: string;
  id: string;
  /** What was found in it: the first of these texts that stands there is shown. */
  words?: readonly string[];
  /** The room in which it was said, instead of a thread of the user's own. */
  roomId?: string;
}

const later = () => import('./laterNeighbours');

/** What else areas offer besides their screens: functions and small stores. Each stands here once. */
export const neighbours: Neighbours = {
  liveScreen: {
    openLiveScreenForBot: async (...bot) => (await later()).openLiveScreenForBot(...bot),
  },
  telegramBridge: {
    loadTelegramBridgeStatus: async () => (await later()).loadTelegramBridgeStatus(),
    openTelegramBridgeSettings: async () => (await later()).openTelegramBridgeSettings(),
  },
  computers: {
    findBest: async (_, botId) => (await later()).findBest(botId),
    mirrorSurfaceToBinding: async (...choice) => (await later()).mirrorSurfaceToBinding(...choice),
  },
  showMessage: async (...place) => (await later()).showMessage(...place),
  // Both only look whether there is something: what reads it loads for the few who need it.
  detectTmaLaunch: (page) => {
    const { href } = page.location;
    const { Telegram } = page as { Telegram?: { WebApp?: { initData?: unknown } } };
    const isLaunched =
      /tgWebAppData=|[?&]tma=1/.test(href) ||
      Telegram?.WebApp?.initData ||
      tabStorage.read('tolva.tma73.launch.v1');
    return isLaunched ? { href } : null;
  },
  takeTmaLinkCode: ({ location: { href } }) =>
    /tmaLinkCode=/.test(href) || tabStorage.read('tolva.tma73.linkcode.v1') ? href : null,
  installBridgeDeepLinks(page) {
    const open = async (link: unknown) =>
      (await import('../../computers/bridge/deepLinks')).openBridgeLink(link);
    hear('tolva:mac-bridge:deep-link', open);
    try {
      findBridge('tolvaMacBridge', page)?.onDeepLink?.(open);
    } catch {
      // The page starts all the same.
    }
  },
};
