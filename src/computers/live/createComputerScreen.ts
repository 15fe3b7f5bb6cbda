import {
  type giveScreenBack,
  type openScreenSession,
  type ScreenLease,
  type ScreenSession,
  screenSocketPath,
  type takeScreen,
} from '../../engine/endpoints/screenSessions';
import { EngineError } from '../../engine/errors';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import type { openViewer, Viewer } from '../../screen/vnc/screenViewer';
import { type ComputerRecord, isOwnHardware, wildcardDnsPattern } from '../shared/computerRecord';

export interface ComputerScreenState {
  phase: 'connecting' | 'watching' | 'controlled' | 'paused';
  /** Whether screenshots replace the live screen, because no live connection is possible. */
  isFrameMode: boolean;
  isConnected: boolean;
  isBusy: boolean;
  error: string | null;
  zoom: number;
}

type Phase = ComputerScreenState['phase'];

interface ScreenDependencies {
  computer: ComputerRecord;
  calls: {
    openScreenSession: typeof openScreenSession;
    takeScreen: typeof takeScreen;
    giveScreenBack: typeof giveScreenBack;
  };
  openViewer: typeof openViewer;
  /** The host of this page, which is also that of the live connection. */
  pageHost?: string;
}

/** If the live screen is not connected after this time, screenshots are shown until it is. */
const CONNECT_TIMEOUT_MS = 1500;
const PAUSE_AFTER_HIDDEN_MS = 5000;

/**
 * Whether it is unknown if the engine has processed a failed request. The user's control of the
 * screen (the "lease") may then still exist.
 */
const isOutcomeUnknown = (failure: unknown) =>
  !(failure instanceof EngineError) || failure.status === 0 || failure.status >= 500;

const takeOverFailedText = () =>
  translate('Управление сейчас занято. Попробуй ещё раз через несколько секунд.');
const disconnectFailedText = () => translate('Не получилось отключить. Попробуй ещё раз.');
const releaseFailedText = () => translate('Не удалось вернуть управление боту. Попробуй ещё раз.');

export type ComputerScreen = ReturnType<typeof createComputerScreen>;

/** Shows the screen of one computer and lets the user take over from the bot. */
export function createComputerScreen({
  computer,
  calls,
  openViewer: open,
  pageHost = window.location.host,
}: ScreenDependencies) {
  const { computerId } = computer;
  const isOwn = isOwnHardware(computer);
  // The operator of such a DNS service could lead the connection to another server.
  const canConnect = !isOwn && !wildcardDnsPattern.test(pageHost);
  const store = createStore<ComputerScreenState>({
    phase: 'connecting',
    isFrameMode: false,
    isConnected: false,
    isBusy: false,
    error: null,
    zoom: 1,
  });
  let session: ScreenSession | null = null;
  let lease: ScreenLease | null = null;
  let viewer: Viewer | null = null;
  let target: HTMLElement | null = null;
  let endConnection = () => {};
  let hiddenAt = 0;
  let isClosed = false;

  const phase = () => store.get().phase;
  const finishConnecting = () => phase() === 'connecting' && store.set({ phase: 'watching' });

  async function connect(element: HTMLElement): Promise<void> {
    if (!canConnect) {
      store.set({ isFrameMode: true, phase: 'watching' });
      return;
    }
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let opened: Viewer | null = null;
    endConnection = () => {
      isCurrent = false;
      clearTimeout(timer);
      opened?.close();
      viewer = null;
    };
    const showFrames = () => {
      store.set({ isFrameMode: true });
      finishConnecting();
    };
    try {
      const newSession = await calls.openScreenSession(computerId);
      if (!isCurrent) return;
      session = newSession;
      opened = open(element, screenSocketPath(computerId, newSession), newSession.wsTicket, {
        onReady() {
          if (!isCurrent) return;
          store.set({ isConnected: true, isFrameMode: false });
          finishConnecting();
        },
        onEnd: () => isCurrent && store.set({ isFrameMode: true }),
        onZoom: (zoom) => isCurrent && store.set({ zoom }),
      });
      viewer = opened;
      timer = setTimeout(() => !store.get().isConnected && showFrames(), CONNECT_TIMEOUT_MS);
    } catch {
      if (isCurrent) showFrames();
    }
  }

  /**
   * Releases control to the bot. Resolves to whether that worked. If the outcome is unknown, the
   * lease is kept for another attempt.
   */
  async function release(next: Phase): Promise<boolean> {
    store.set({ isBusy: true, error: null });
    viewer?.setInputEnabled(false);
    let isReleased = true;
    if (session) {
      const currentLease = lease;
      await calls.giveScreenBack(computerId, session.sid, currentLease).catch((failure) => {
        isReleased = currentLease === null || !isOutcomeUnknown(failure);
      });
    }
    if (isReleased) lease = null;
    store.set({
      isBusy: false,
      ...(isReleased ? { phase: next } : { error: releaseFailedText() }),
    });
    return isReleased;
  }

  async function takeOver(): Promise<void> {
    if (store.get().isBusy) return;
    store.set({ isBusy: true, error: null });
    try {
      if (!isOwn) {
        session ??= await calls.openScreenSession(computerId);
        const { sid } = session;
        const taken = await calls.takeScreen(computerId, sid);
        // The view was closed while the request was running, so control is returned to the bot
        // immediately.
        if (isClosed) return void calls.giveScreenBack(computerId, sid, taken).catch(() => {});
        lease = taken;
      }
      viewer?.setInputEnabled(true);
      store.set({ phase: 'controlled' });
    } catch {
      store.set({ error: takeOverFailedText() });
    }
    store.set({ isBusy: false });
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    takeOver,
    release,

    /**
     * Returns control to the bot and then runs an action, such as a disconnect. Resolves to
     * whether the action worked.
     */
    async releaseAndRun(work: () => Promise<unknown>): Promise<boolean> {
      await release('watching');
      store.set({ isBusy: true });
      try {
        await work();
        return true;
      } catch {
        store.set({ isBusy: false, error: disconnectFailedText() });
        return false;
      }
    },

    /** Connects the screen to an element. Null disconnects it. */
    setTarget(element: HTMLElement | null): void {
      // With a live connection, the engine returns control to the bot when the connection closes.
      // Screenshots have no connection, so control is returned here.
      if (!element && session && lease && store.get().isFrameMode) {
        void calls.giveScreenBack(computerId, session.sid, lease).catch(() => {});
      }
      endConnection();
      target = element;
      isClosed = element === null;
      if (element) void connect(element);
    },

    async reconnect(): Promise<void> {
      if (!(await release('watching')) || !target) return;
      endConnection();
      session = null;
      store.set({ phase: 'connecting', isFrameMode: false, isConnected: false, zoom: 1 });
      await connect(target);
    },

    async pause(): Promise<void> {
      if (phase() === 'controlled') await release('paused');
      else store.set({ phase: 'paused' });
    },
    async resume(): Promise<void> {
      if (lease) await release('watching');
      else store.set({ phase: 'watching' });
    },

    /**
     * Releases control if the page was hidden for a while, because the user may have forgotten
     * that the bot is waiting.
     */
    handleVisibilityChange(isHidden: boolean, now = Date.now()): void {
      const wasAway = hiddenAt > 0 && now - hiddenAt > PAUSE_AFTER_HIDDEN_MS;
      hiddenAt = isHidden ? now : 0;
      if (!isHidden && wasAway && phase() === 'controlled') void release('paused');
    },

    handleOffline(): void {
      viewer?.setInputEnabled(false);
      if (phase() === 'watching' || phase() === 'controlled') store.set({ phase: 'paused' });
    },
    /**
     * When the network is back, returns the control that the user had before the connection was
     * lost.
     */
    handleOnline: () => lease && void release('paused'),

    setZoom: (zoom: number) => viewer?.setZoom(zoom),
    /** The viewer ignores keys unless the user is in control. */
    sendKey: (...key: Parameters<Viewer['sendKey']>) => viewer?.sendKey(...key),
  };
}
