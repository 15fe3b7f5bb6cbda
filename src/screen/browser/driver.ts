import { translate } from '../../i18n/translate';
import type { Size } from '../../shell/kit/zoomView';
import { createActionCalls } from './actionCalls';
import { toolbarAction } from './addresses';
import { createInputQueue } from './inputQueue';
import { createLiveStream } from './liveStream';
import { cleanNotice, obstacleText } from './notice';
import { itemIdPattern, reduceBrowserEvent } from './reduceEvent';
import {
  type BrowserInput,
  type BrowserInputBatch,
  type BrowserState,
  initialBrowserState,
  noControl,
  type ToolbarRequest,
} from './types';

const MOST_FILES = 20;

export type ViewportMode = 'fill' | 'phone' | 'desktop';

interface DriverOptions {
  botId: string;
  threadId: string;
  size?: Size;
  /** The viewer of an earlier driver, which this one goes on as. */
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

const nobody = { viewerId: null, control: noControl };
const nothingOpen = { frame: null, tabs: [], url: '' };

/**
 * Watches the browser of one bot in one thread, and steers it while the user holds control. It
 * connects at once and lives until `stop`. Only the engine's events change who has control.
 */
export function createBrowserDriver(options: DriverOptions) {
  const { botId, threadId, onState, fetch: ask = window.fetch.bind(window) } = options;
  const root = `/api/bots/${encodeURIComponent(botId)}/browser`;
  const inThread = threadId ? `threadId=${encodeURIComponent(threadId)}` : '';
  const calls = createActionCalls(`${root}/action${inThread && `?${inThread}`}`, ask);

  let state = initialBrowserState;
  let size = options.size;
  let mode: ViewportMode = 'fill';
  let resumeId = options.resume ?? null;
  let isStopped = false;
  let isDenied = false;
  let requestId = 0;
  let isResizing = false;

  function report(change: Partial<BrowserState>): void {
    if (isStopped) return;
    state = { ...state, ...change };
    onState(state);
  }

  function stop(): void {
    isStopped = true;
    stream.end();
    calls.endAll();
    input.clear();
  }

  /** The session is no longer confirmed: nothing is tried again. */
  function deny(): void {
    if (isDenied) return;
    isDenied = true;
    stop();
    state = {
      ...{ ...state, ...nobody, phase: 'denied', frame: null, notice: null },
      ...{ retryable: false, fileChooser: null, selectPopup: null },
    };
    onState(state);
  }

  const stream = createLiveStream({
    fetch: ask,

    address() {
      const query = new URLSearchParams(inThread);
      if (size) {
        query.set('width', String(Math.round(size.width)));
        query.set('height', String(Math.round(size.height)));
      }
      if (resumeId) query.set('resume', resumeId);
      return `${root}/live?${query}`;
    },

    onConnect() {
      // Looking again for a browser that has not opened yet goes unnoticed.
      if (state.phase === 'none') return;
      report({ phase: state.frame ? 'reconnecting' : 'connecting', notice: null });
    },

    onEvent(event) {
      const { viewerId } = state;
      const { state: next, ack, stop: end } = reduceBrowserEvent(state, event);
      if (next !== state) report(next);
      if (event.event === 'heartbeat') stream.confirm();
      if (event.event === 'ready' && state.viewerId && state.viewerId !== viewerId) {
        stream.confirm();
        resumeId = null;
        if (mode === 'fill') void sendSize();
        else void act(viewportAction(mode));
      }
      if (event.event === 'control' && state.control.controlling) void input.flush();
      if (ack !== undefined) void act({ type: 'ack', seq: ack });
      return end;
    },

    onRefusal(status, { error, code }) {
      const notice = cleanNotice(error);
      const isBusy = status === 409 || status >= 500;
      if (isRefused(status)) deny();
      else if (isBusy) report({ notice });
      else if (status === 404 || status === 400) {
        // What was seen of it has ended with the browser.
        report({ phase: 'none', notice: obstacleText(code), retryable: false, ...nothingOpen });
      } else report({ phase: status === 429 ? 'busy' : 'error', notice, retryable: true });
      return isBusy;
    },

    onLoss(isTriedAgain) {
      resumeId = state.viewerId ?? resumeId;
      if (isTriedAgain) report({ ...nobody, phase: 'reconnecting' });
      else report({ ...nobody, phase: 'error', retryable: true });
    },
  });

  // The actions

  async function act(action: object) {
    const { viewerId } = state;
    if (!viewerId || isStopped) return { ok: false, status: 0, body: {} };
    const answer = await calls.send({ ...action, viewerId });
    if (isRefused(answer.status)) deny();
    // The engine no longer knows this viewer; the stream makes it known again.
    if (answer.status === 404 && state.viewerId === viewerId) stream.renew();
    return answer;
  }

  /** Does what the user pressed, and says why when it fails; what was said before is over. */
  async function tryTo(action: object): Promise<boolean> {
    if (state.notice) report({ notice: null });
    const { ok, body } = await act(action);
    if (!ok) report({ notice: cleanNotice(body.error) });
    return ok;
  }

  const input = createInputQueue({
    canSend: () => !isStopped && state.control.controlling,
    async send(events) {
      requestId += 1;
      const { ok, body } = await act({ ...events, requestId });
      const notice = cleanNotice(ok ? body.notice : body.error) || state.notice;
      if (!ok) report({ notice, inputHalted: true });
      else if (notice !== state.notice) report({ notice });
      return ok;
    },
  });

  async function sendSize(): Promise<void> {
    if (isResizing || !size || !state.viewerId || mode !== 'fill') return;
    const sent = size;
    isResizing = true;
    await act({ type: 'resize', ...sent });
    isResizing = false;
    if (size !== sent) void sendSize();
  }

  stream.start();

  return {
    state: () => state,

    async take(): Promise<boolean> {
      const ok = await tryTo({ type: 'take' });
      if (ok) report({ inputHalted: false });
      return ok;
    },

    async release(): Promise<boolean> {
      input.keepReleases();
      await input.flush();
      return tryTo({ type: 'release' });
    },

    async toolbar(request: ToolbarRequest): Promise<boolean> {
      const action = toolbarAction(request);
      if (!action || (action.type !== 'restart' && !state.control.controlling)) return false;
      return tryTo(action);
    },

    input(event: BrowserInput | BrowserInputBatch): void {
      if (!isStopped && state.control.controlling && !state.inputHalted) input.add(event);
    },

    async dialog(accept: boolean, promptText?: string): Promise<boolean> {
      const { ok } = await act({ type: 'dialog', accept, promptText: promptText?.slice(0, 4096) });
      if (ok) report({ control: { ...state.control, dialog: null } });
      return ok;
    },

    async selectChoose(id: string, index: number): Promise<boolean> {
      if (!itemIdPattern.test(id)) return false;
      const chosen = Math.min(499, Math.max(-1, Math.round(index) || 0));
      const { ok } = await act({ type: 'select_choose', id, index: chosen });
      if (ok && state.selectPopup?.id === id) report({ selectPopup: null });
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
      const { ok, body } = await act(viewportAction(next));
      if (!ok) {
        report({ notice: cleanNotice(body.error) || state.notice });
        return false;
      }
      mode = next;
      void sendSize();
      return true;
    },

    viewportMode: () => mode,

    /** The engine takes a number of files at a time; the user hears of those that stay behind. */
    async upload(files: readonly File[]): Promise<boolean> {
      const chooser = state.fileChooser;
      if (!chooser || files.length === 0 || isDenied) return false;
      const form = new FormData();
      const sent = files.slice(0, chooser.multiple ? MOST_FILES : 1);
      for (const file of sent) form.append('file', file, file.name);
      const query = [`chooser=${encodeURIComponent(chooser.id)}`, inThread].filter(Boolean);
      try {
        const { ok, status } = await ask(`${root}/upload?${query.join('&')}`, {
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
        report({ fileChooser: null, notice });
        return true;
      } catch {
        return false;
      }
    },

    downloadUrl(id: string): string | null {
      if (isDenied || !itemIdPattern.test(id)) return null;
      return `${root}/download/${id}${inThread && `?${inThread}`}`;
    },

    /** Whether the bot has opened its browser since it was missing. */
    lookAgain(): void {
      const mayHaveCome = state.phase === 'none' || state.phase === 'asleep';
      if (mayHaveCome && !isStopped && !stream.isOpen()) stream.start();
    },

    /** Ends the stream in favour of other windows, and says so. */
    giveWay(): void {
      stop();
      resumeId = state.viewerId ?? resumeId;
      state = { ...state, ...nobody, phase: 'busy', notice: null, retryable: true };
      onState(state);
    },

    /** Begins anew as the same viewer, also after `stop`. */
    reconnect(): void {
      if (isDenied) return;
      stop();
      isStopped = false;
      resumeId = state.viewerId ?? resumeId;
      state = { ...state, ...nobody };
      stream.start();
    },

    stop,
  };
}
