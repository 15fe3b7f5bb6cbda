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
import type { openViewer, Viewer } from '../../screen/vnc/viewer';
import { type ComputerRecord, isOwnHardware } from '../core/records';

export interface ComputerScreenState {
  phase: 'connecting' | 'watching' | 'controlled' | 'paused';
  /** Single pictures stand where no live screen arrives. */
  isFrameMode: boolean;
  isConnected: boolean;
  isBusy: boolean;
  error: string | null;
  zoom: number;
}

type Phase = ComputerScreenState['phase'];

interface Surroundings {
  computer: ComputerRecord;
  calls: {
    openScreenSession: typeof openScreenSession;
    takeScreen: typeof takeScreen;
    giveScreenBack: typeof giveScreenBack;
  };
  openViewer: typeof openViewer;
}

/** A screen that has not arrived by then is shown in single pictures. */
const CONNECT_GRACE = 1500;
const AWAY_FOR = 5000;

/** Nobody can say whether the engine still holds the lease. */
const isUnclear = (failure: unknown) =>
  !(failure instanceof EngineError) || failure.status === 0 || failure.status >= 500;

const notTaken = () =>
  translate('Управление сейчас занято. Попробуй ещё раз через несколько секунд.');
const notDisconnected = () => translate('Не получилось отключить. Попробуй ещё раз.');
const notGivenBack = () => translate('Не удалось вернуть управление боту. Попробуйте ещё раз.');

export type ComputerScreen = ReturnType<typeof createComputerScreen>;

/** Watches one computer and lets its user take over from the bot. */
export function createComputerScreen({ computer, calls, openViewer: open }: Surroundings) {
  const { computerId } = computer;
  const isOwn = isOwnHardware(computer);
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
  let isOver = false;

  const phase = () => store.get().phase;
  const settle = () => phase() === 'connecting' && store.set({ phase: 'watching' });

  async function connect(element: HTMLElement): Promise<void> {
    if (isOwn) {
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
      settle();
    };
    try {
      const made = await calls.openScreenSession(computerId);
      if (!isCurrent) return;
      session = made;
      opened = open(element, screenSocketPath(computerId, made), made.wsTicket, {
        onReady() {
          if (!isCurrent) return;
          store.set({ isConnected: true, isFrameMode: false });
          settle();
        },
        onEnd: () => isCurrent && store.set({ isFrameMode: true }),
        onZoom: (zoom) => isCurrent && store.set({ zoom }),
      });
      viewer = opened;
      timer = setTimeout(() => !store.get().isConnected && showFrames(), CONNECT_GRACE);
    } catch {
      if (isCurrent) showFrames();
    }
  }

  /** Whether the bot may go on. Without a clear answer the lease is kept for another try. */
  async function release(next: Phase): Promise<boolean> {
    store.set({ isBusy: true, error: null });
    viewer?.setInputEnabled(false);
    let isReleased = true;
    if (session) {
      const held = lease;
      await calls.giveScreenBack(computerId, session.sid, held).catch((failure) => {
        isReleased = held === null || !isUnclear(failure);
      });
    }
    if (isReleased) lease = null;
    store.set({
      isBusy: false,
      ...(isReleased ? { phase: next } : { error: notGivenBack() }),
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
        // Nobody could give it back any more.
        if (isOver) return void calls.giveScreenBack(computerId, sid, taken).catch(() => {});
        lease = taken;
      }
      viewer?.setInputEnabled(true);
      store.set({ phase: 'controlled' });
    } catch {
      store.set({ error: notTaken() });
    }
    store.set({ isBusy: false });
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    takeOver,
    release,

    /** Gives control back and does the last thing here; whether that worked. */
    async leaveBy(work: () => Promise<unknown>): Promise<boolean> {
      await release('watching');
      store.set({ isBusy: true });
      try {
        await work();
        return true;
      } catch {
        store.set({ isBusy: false, error: notDisconnected() });
        return false;
      }
    },

    /** Shows the screen in an element, until that goes. */
    setTarget(element: HTMLElement | null): void {
      // The end of a live screen tells the engine that its viewer is gone; pictures have no end.
      if (!element && session && lease && store.get().isFrameMode) {
        void calls.giveScreenBack(computerId, session.sid, lease).catch(() => {});
      }
      endConnection();
      target = element;
      isOver = element === null;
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

    /** Whoever comes back after a while has forgotten that the bot waits. */
    noteVisibility(isHidden: boolean, now = Date.now()): void {
      const wasAway = hiddenAt > 0 && now - hiddenAt > AWAY_FOR;
      hiddenAt = isHidden ? now : 0;
      if (!isHidden && wasAway && phase() === 'controlled') void release('paused');
    },

    noteOffline(): void {
      viewer?.setInputEnabled(false);
      if (phase() === 'watching' || phase() === 'controlled') store.set({ phase: 'paused' });
    },
    /** The lease of before waits to be given back. */
    noteOnline: () => lease && void release('paused'),

    setZoom: (zoom: number) => viewer?.setZoom(zoom),
    /** Only while the user is in control; otherwise the viewer keeps it to itself. */
    sendKey: (...key: Parameters<Viewer['sendKey']>) => viewer?.sendKey(...key),
  };
}
