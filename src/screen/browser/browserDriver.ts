import { translate } from '../../i18n/translate';
import type { Size } from '../../shell/kit/zoomView';
import { createActionClient } from './actionClient';
import { cleanNotice, getBrowserProblemText } from './browserNotice';
import {
  type BrowserInput,
  type BrowserInputBatch,
  type BrowserState,
  initialBrowserState,
  noControl,
  type ToolbarRequest,
} from './browserState';
import { toolbarAction } from './browserUrls';
import { createInputQueue } from './inputQueue';
import { createLiveStream } from './liveStream';
import { itemIdPattern, reduceBrowserEvent } from './reduceEvent';

const MAX_FILES = 20;

export type ViewportMode = 'fill' | 'phone' | 'desktop';

interface DriverOptions {
  botId: string;
  threadId: string;
  size?: Size;
  /**
   * The engine's id of an earlier connection. The new one continues it, so that the user stays in
   * control of the browser.
   */
  resume?: string | null;
  onState: (state: BrowserState) => void;
  fetch?: typeof fetch;
}

export type BrowserDriver = ReturnType<typeof createBrowserDriver>;

const viewportAction = (mode: ViewportMode) => ({
  type: 'viewport',
  setting: mode === 'fill' ? { mode } : { mode: 'preset', preset: mode },
});

const isRefused = (status: number) => status === 401 || status === 403;

const isPress = (input: BrowserInput | BrowserInputBatch): boolean =>
  input.type === 'input_batch' ? input.events.some(isPress) : input.eventType === 'mousePressed';

const noViewer = { viewerId: null, control: noControl };
const closedBrowser = { frame: null, tabs: [], url: '' };

/**
 * Connects to the browser of a bot in one thread, and controls it while the user is in control.
 * Connects at once and stays connected until `stop`. Only the engine's events change who is in
 * control.
 */
export function createBrowserDriver(options: DriverOptions) {
  const { botId, threadId, onState, fetch: fetchFn = window.fetch.bind(window) } = options;
  const root = `/api/bots/${encodeURIComponent(botId)}/browser`;
  const threadQuery = threadId ? `threadId=${encodeURIComponent(threadId)}` : '';
  const actionClient = createActionClient(
    `${root}/action${threadQuery && `?${threadQuery}`}`,
    fetchFn,
  );

  let state = initialBrowserState;
  let size = options.size;
  let mode: ViewportMode = 'fill';
  let resumeId = options.resume ?? null;
  let isStopped = false;
  let isDenied = false;
  let requestId = 0;
  let isResizing = false;
  const pressListeners = new Set<() => void>();

  function updateState(change: Partial<BrowserState>): void {
    if (isStopped) return;
    state = { ...state, ...change };
    onState(state);
  }

  function stop(): void {
    isStopped = true;
    stream.end();
    actionClient.abortAll();
    input.clear();
  }

  /**
   * Disconnects after the engine has refused access, for example because the session has ended.
   * Nothing is retried.
   */
  function deny(): void {
    if (isDenied) return;
    isDenied = true;
    stop();
    state = {
      ...{ ...state, ...noViewer, phase: 'denied', frame: null, notice: null },
      ...{ retryable: false, fileChooser: null, selectPopup: null },
    };
    onState(state);
  }

  const stream = createLiveStream({
    fetch: fetchFn,

    getUrl() {
      const query = new URLSearchParams(threadQuery);
      if (size) {
        query.set('width', String(Math.round(size.width)));
        query.set('height', String(Math.round(size.height)));
      }
      if (resumeId) query.set('resume', resumeId);
      return `${root}/live?${query}`;
    },

    onConnect() {
      // While no browser is open, the driver only checks regularly whether there is one. These
      // checks do not change the displayed state.
      if (state.phase === 'none') return;
      updateState({ phase: state.frame ? 'reconnecting' : 'connecting', notice: null });
    },

    onEvent(event) {
      const { viewerId } = state;
      const { state: next, ack, stop } = reduceBrowserEvent(state, event);
      if (next !== state) updateState(next);
      if (event.event === 'heartbeat') stream.confirm();
      if (event.event === 'ready' && state.viewerId && state.viewerId !== viewerId) {
        stream.confirm();
        resumeId = null;
        if (mode === 'fill') void sendSize();
        else void sendAction(viewportAction(mode));
      }
      if (event.event === 'control' && state.control.controlling) void input.flush();
      if (ack !== undefined) void sendAction({ type: 'ack', seq: ack });
      return stop;
    },

    onErrorResponse(status, { error, code }) {
      const notice = cleanNotice(error);
      const isBusy = status === 409 || status >= 500;
      if (isRefused(status)) deny();
      else if (isBusy) updateState({ notice });
      else if (status === 404 || status === 400) {
        // The browser has closed, so its last picture, tabs and URL are removed.
        updateState({
          phase: 'none',
          notice: getBrowserProblemText(code),
          retryable: false,
          ...closedBrowser,
        });
      } else updateState({ phase: status === 429 ? 'busy' : 'error', notice, retryable: true });
      return isBusy;
    },

    onDisconnect(isTriedAgain) {
      resumeId = state.viewerId ?? resumeId;
      if (isTriedAgain) updateState({ ...noViewer, phase: 'reconnecting' });
      else updateState({ ...noViewer, phase: 'error', retryable: true });
    },
  });

  async function sendAction(action: object) {
    const { viewerId } = state;
    if (!viewerId || isStopped) return { ok: false, status: 0, body: {} };
    const response = await actionClient.send({ ...action, viewerId });
    if (isRefused(response.status)) deny();
    // The engine no longer knows this viewer. A new connection registers it again.
    if (response.status === 404 && state.viewerId === viewerId) stream.reconnect();
    return response;
  }

  /** Runs an action of the user and shows the error if it fails. Clears the previous notice. */
  async function runAction(action: object): Promise<boolean> {
    if (state.notice) updateState({ notice: null });
    const { ok, body } = await sendAction(action);
    if (!ok) updateState({ notice: cleanNotice(body.error) });
    return ok;
  }

  const input = createInputQueue({
    canSend: () => !isStopped && state.control.controlling,
    async send(events) {
      requestId += 1;
      const { ok, body } = await sendAction({ ...events, requestId });
      const notice = cleanNotice(ok ? body.notice : body.error) || state.notice;
      if (!ok) updateState({ notice, inputHalted: true });
      else if (notice !== state.notice) updateState({ notice });
      return ok;
    },
  });

  async function sendSize(): Promise<void> {
    if (isResizing || !size || !state.viewerId || mode !== 'fill') return;
    const sent = size;
    isResizing = true;
    await sendAction({ type: 'resize', ...sent });
    isResizing = false;
    if (size !== sent) void sendSize();
  }

  stream.start();

  return {
    state: () => state,

    async take(): Promise<boolean> {
      const ok = await runAction({ type: 'take' });
      if (ok) updateState({ inputHalted: false });
      return ok;
    },

    async release(): Promise<boolean> {
      input.dropAllButReleases();
      await input.flush();
      return runAction({ type: 'release' });
    },

    async toolbar(request: ToolbarRequest): Promise<boolean> {
      const action = toolbarAction(request);
      if (!action || (action.type !== 'restart' && !state.control.controlling)) return false;
      return runAction(action);
    },

    input(event: BrowserInput | BrowserInputBatch): void {
      if (isStopped || !state.control.controlling || state.inputHalted) return;
      if (isPress(event)) for (const notify of pressListeners) notify();
      input.add(event);
    },

    /** Calls `listener` before each press is sent to the page. Returns a function that ends this. */
    onPress(listener: () => void): () => void {
      pressListeners.add(listener);
      return () => pressListeners.delete(listener);
    },

    async dialog(accept: boolean, promptText?: string): Promise<boolean> {
      const { dialog } = state.control;
      const { ok } = await sendAction({
        type: 'dialog',
        accept,
        promptText: promptText?.slice(0, 4096),
      });
      // The page may have opened its next dialog before this response arrived.
      if (ok && state.control.dialog === dialog) {
        updateState({ control: { ...state.control, dialog: null } });
      }
      return ok;
    },

    async selectChoose(id: string, index: number): Promise<boolean> {
      if (!itemIdPattern.test(id)) return false;
      const chosen = Math.min(499, Math.max(-1, Math.round(index) || 0));
      const { ok } = await sendAction({ type: 'select_choose', id, index: chosen });
      if (ok && state.selectPopup?.id === id) updateState({ selectPopup: null });
      return ok;
    },

    resize({ width, height }: Size): void {
      if (!(width > 0 && height > 0)) return;
      const isSame = size && Math.abs(size.width - width) < 2 && Math.abs(size.height - height) < 2;
      if (isSame) return;
      size = { width: Math.round(width), height: Math.round(height) };
      void sendSize();
    },

    async setViewport(next: ViewportMode): Promise<boolean> {
      if (!state.viewerId) return false;
      const { ok, body } = await sendAction(viewportAction(next));
      if (!ok) {
        updateState({ notice: cleanNotice(body.error) || state.notice });
        return false;
      }
      mode = next;
      void sendSize();
      return true;
    },

    viewportMode: () => mode,

    /**
     * Uploads files to the page. The engine accepts a limited number at a time, so a notice
     * appears if some were not sent.
     */
    async upload(files: readonly File[]): Promise<boolean> {
      const chooser = state.fileChooser;
      if (!chooser || files.length === 0 || isDenied) return false;
      const form = new FormData();
      const sent = files.slice(0, chooser.multiple ? MAX_FILES : 1);
      for (const file of sent) form.append('file', file, file.name);
      const query = [`chooser=${encodeURIComponent(chooser.id)}`, threadQuery].filter(Boolean);
      try {
        const { ok, status } = await fetchFn(`${root}/upload?${query.join('&')}`, {
          method: 'POST',
          credentials: 'include',
          body: form,
        });
        if (isRefused(status)) deny();
        if (!ok) return false;
        const counts = { value0: sent.length, value1: files.length };
        const notice =
          sent.length < files.length
            ? translate(
                'Отправлено файлов: {value0} из {value1}. Остальные отправьте ещё раз.',
                counts,
              )
            : state.notice;
        const isSame = state.fileChooser?.id === chooser.id;
        updateState({ notice, ...(isSame && { fileChooser: null }) });
        return true;
      } catch {
        return false;
      }
    },

    downloadUrl(id: string): string | null {
      if (isDenied || !itemIdPattern.test(id)) return null;
      return `${root}/download/${id}${threadQuery && `?${threadQuery}`}`;
    },

    /** Reconnects if the bot may have opened its browser meanwhile. */
    checkForBrowser(): void {
      const mayBeOpen = state.phase === 'none' || state.phase === 'asleep';
      if (mayBeOpen && !isStopped && !stream.isOpen()) stream.start();
    },

    /** Disconnects because other windows need the connection, and shows the "busy" state. */
    yieldConnection(): void {
      stop();
      resumeId = state.viewerId ?? resumeId;
      state = { ...state, ...noViewer, phase: 'busy', notice: null, retryable: true };
      onState(state);
    },

    /** Connects again as the same viewer, also after `stop`. */
    reconnect(): void {
      if (isDenied) return;
      stop();
      isStopped = false;
      resumeId = state.viewerId ?? resumeId;
      state = { ...state, ...noViewer };
      stream.start();
    },

    stop,
  };
}
