import { findDesktopBridge } from '../../engine/desktopBridge';
import { tabStorage } from '../../engine/deviceStorage';
import { onPageEvent } from '../../engine/pageEvents';
import type { EngineState } from '../engineState/types';

/** Opens the live screen of a bot's own computer. Resolves to "legacy" if the bot has none. */
interface LiveScreen {
  openLiveScreenForBot(botId?: string): Promise<'screen' | 'where' | 'legacy'>;
}

/** The connection between Telegram and this computer. */
interface TelegramBridge {
  /** Never rejects. */
  loadTelegramBridgeStatus(): Promise<{
    available: boolean;
    status: string;
    devices: unknown[];
  }>;
  openTelegramBridgeSettings(): void;
}

/** A computer as it appears in a list of work places. */
interface ComputerSummary {
  text: string;
  tone: string;
  status: string;
  /** The name of the computer, without its type. */
  label: string;
}

export interface BestComputers {
  cloud: ComputerSummary | null;
  local: ComputerSummary | null;
  /** Whether the engine provides cloud computers. Undefined until the engine has responded. */
  isCloudOffered?: boolean;
}

/** The computers that are connected to the account. */
interface Computers {
  /** Finds the best computer of each type for a bot. */
  findBest(engine: EngineState, botId: string): Promise<BestComputers>;
  /** Binds a bot to a computer that matches its new work place. Never rejects. */
  mirrorSurfaceToBinding(surface: string, botId: string): Promise<void>;
}

/**
 * The address with which Telegram has opened the page. It contains the launch data of the
 * Telegram app.
 */
export interface TmaLaunch {
  href: string;
}

/** Functions that read the address before the page starts. They cannot load lazily. */
interface StartupFunctions {
  detectTmaLaunch(page: Window): TmaLaunch | null;
  /**
   * Returns the page's address if it contains the code of a Telegram link, or if this tab has
   * stored such a code.
   */
  takeTmaLinkCode(page: Window): string | null;
  /** Moves the link code from this address to the tab storage, for the next page of the tab. */
  saveTmaLinkCode(href: string): Promise<void>;
  installBridgeDeepLinks(page: Window): void;
}

export interface LazyFunctions extends StartupFunctions {
  liveScreen: LiveScreen;
  telegramBridge: TelegramBridge;
  computers: Computers;
  /** Scrolls to a message in any thread and highlights it for a moment. */
  showMessage(engine: EngineState, place: MessageLocation): Promise<void>;
}

export interface MessageLocation {
  botId: string;
  threadId: string;
  id: string;
  /**
   * The texts that a search has found in the message. The first one that is in the message is
   * shown.
   */
  words?: readonly string[];
  /** The room of the message, if it is not in one of the user's own threads. */
  roomId?: string;
}

const loadFunctions = () => import('./lazyFunctionLoaders');

/**
 * Functions that one area of the client provides for the others. Most of their code loads when it
 * is first needed.
 */
export const lazyFunctions: LazyFunctions = {
  liveScreen: {
    openLiveScreenForBot: async (...bot) => (await loadFunctions()).openLiveScreenForBot(...bot),
  },
  telegramBridge: {
    loadTelegramBridgeStatus: async () => (await loadFunctions()).loadTelegramBridgeStatus(),
    openTelegramBridgeSettings: async () => (await loadFunctions()).openTelegramBridgeSettings(),
  },
  computers: {
    findBest: async (_, botId) => (await loadFunctions()).findBest(botId),
    mirrorSurfaceToBinding: async (...choice) =>
      (await loadFunctions()).mirrorSurfaceToBinding(...choice),
  },
  showMessage: async (...place) => (await loadFunctions()).showMessage(...place),
  // The next two functions only check whether there is something to read. The code that reads it
  // loads later, because few users need it.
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
  async saveTmaLinkCode(href) {
    (await import('../../tma/link/linkCode')).readLinkCode(href);
  },
  installBridgeDeepLinks(page) {
    const open = async (link: unknown) =>
      (await import('../../computers/bridge/bridgeDeepLinks')).openBridgeLink(link);
    onPageEvent('tolva:mac-bridge:deep-link', open);
    try {
      findDesktopBridge('tolvaMacBridge', page)?.onDeepLink?.(open);
    } catch {
      // A failure must not keep the page from starting.
    }
  },
};
