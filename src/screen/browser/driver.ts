import { asRecord, type RawRecord } from '../../engine/records/coerce';
import { toolbarAction } from './addresses';
import { createInputQueue } from './inputQueue';
import { cleanNotice } from './notice';
import { createEventParser, type StreamEvent } from './parseEvents';
import { itemIdPattern, reduceBrowserEvent } from './reduceEvent';
import {
  type BrowserInput,
  type BrowserInputBatch,
  type BrowserState,
  initialBrowserState,
  noControl,
  type Size,
  type ToolbarRequest,
} from './types';

const RETRY_AFTER = [1000, 2000, 4000, 8000, 15_000];
const STALLED_AFTER = 25_000;
const LOOK_EVERY = 5000;
const ACTION_TIMEOUT = 15_000;
const MOST_FILES = 20;

export type ViewportMode = 'fill' | 'phone' | 'desktop';

interface DriverOptions {
  botId: string;
  threadId: string;
  size?: Size;
  onState: (state: BrowserState) => void;
  fetch?: typeof fetch;
}

interface Answer {
  ok: boolean;
  status: number;
  body: RawRecord;
}

export type BrowserDriver = ReturnType<typeof createBrowserDriver>;

const viewportAction = (mode: ViewportMode) => ({
  type: 'viewport',
  setting: mode === 'fill' ? { mode } : { mode: 'preset', preset: mode },
});

const isRefused = (status: number) => status === 401 || status === 403;

const jsonOf = (response: Response): Promise<RawRecord> =>
  response.json().then(asRecord, () => ({}));

/**
 * Watches the browser of one bot in one thread, and steers it while the user holds control. It
 * connects at once and lives until `stop`. Only the engine's events change who has control.
 */
export function createBrowserDriver(options: DriverOptions) {
  const { botId, threadId, onState, fetch: ask = window.fetch.bind(window) } = options;
  const root = `/api/bots/${encodeURIComponent(botId)}/browser`;
  const inThread = threadId ? `threadId=${encodeURIComponent(threadId)}` : '';

  let state = initialBrowserState;
  let size = options.size;
  let mode: ViewportMode = 'fill';
  let isStopped = false;
  let isDenied = false;

  let stream: AbortController | null = null;
  let lastBytesAt = 0;
  let resumeId: string | null = null;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const calls = new Set<AbortController>();
  let requestId = 0;
  let isResizing = false;

  function report(change: Partial<BrowserState>): void {
    state = { ...state, ...change };
    if (!isStopped || isDenied) onState(state);
  }

  function endWork(): void {
    isStopped = true;
    clearTimeout(retry);
    stream?.abort();
    stream = null;
    for (const call of calls) call.abort();
    input.clear();
  }

  /** The session is no longer confirmed: nothing is tried again. */
  function deny(): void {
    isDenied = true;
    endWork();
    report({
      ...{ phase: 'denied', viewerId: null, frame: null, control: noControl, notice: null },
      ...{ retryable: false, fileChooser: null, selectPopup: null },
    });
  }

  // The stream

  async function connect(): Promise<void> {
    if (isStopped || isDenied) return;
    stream?.abort();
    const own = new AbortController();
    stream = own;
    report({ phase: state.frame ? 'reconnecting' : 'connecting', notice: null });
    const query = new URLSearchParams(inThread);
    if (size) {
      query.set('width', String(Math.round(size.width)));
      query.set('height', String(Math.round(size.height)));
    }
    if (resumeId) query.set('resume', resumeId);
    let response: Response;
    try {
      response = await ask(`${root}/live?${query}`, {
        headers: { accept: 'text/event-stream' },
        credentials: 'include',
        signal: own.signal,
      });
    } catch {
      if (stream === own) retryLater();
      return;
    }
    if (stream !== own) return;
    const isStream = response.headers.get('content-type')?.includes('text/event-stream');
    if (isRefused(response.status)) deny();
    else if (!response.ok || !isStream || !response.body) await readRefusal(response, own);
    else await read(response.body, own);
  }

  async function readRefusal(response: Response, own: AbortController): Promise<void> {
    const notice = cleanNotice((await jsonOf(response)).error);
    if (stream !== own) return;
    const { status } = response;
    if (status === 404 || status === 400) report({ phase: 'none', notice: null, retryable: false });
    else if (status === 429) report({ phase: 'busy', notice, retryable: true });
    else if (status === 409 || status >= 500) {
      report({ notice });
      retryLater();
    } else report({ phase: 'error', notice, retryable: true });
  }

  async function read(body: ReadableStream<Uint8Array>, own: AbortController): Promise<void> {
    const parse = createEventParser();
    const decoder = new TextDecoder();
    const reader = body.getReader();
    let stop: 'final' | 'retry' | undefined;
    lastBytesAt = Date.now();
    try {
      while (!stop) {
        const { done, value } = await reader.read();
        if (done || stream !== own) break;
        lastBytesAt = Date.now();
        for (const event of parse(decoder.decode(value, { stream: true }))) {
          stop = take(event);
          if (stop) break;
        }
      }
    } catch {
      // A lost stream is taken up again below.
    }
    if (stream !== own) return;
    own.abort();
    stream = null;
    resumeId = state.viewerId ?? resumeId;
    if (isStopped || stop === 'final') return;
    report({ viewerId: null, control: noControl });
    retryLater();
  }

  function take(event: StreamEvent): 'final' | 'retry' | undefined {
    const { viewerId } = state;
    const { state: next, ack, stop } = reduceBrowserEvent(state, event);
    if (next !== state) report(next);
    if (event.event === 'heartbeat') failures = 0;
    if (event.event === 'ready' && state.viewerId && state.viewerId !== viewerId) {
      failures = 0;
      resumeId = null;
      if (mode === 'fill') void sendSize();
      else void act(viewportAction(mode));
    }
    if (event.event === 'control' && state.control.controlling) void input.flush();
    if (ack !== undefined && state.viewerId) void act({ type: 'ack', seq: ack });
    return stop;
  }

  function retryLater(): void {
    if (isStopped || isDenied) return;
    const delay = RETRY_AFTER[failures];
    const ended = { viewerId: null, control: noControl };
    if (delay === undefined) {
      report({ ...ended, phase: 'error', retryable: true });
      return;
    }
    failures += 1;
    report({ ...ended, phase: 'reconnecting' });
    clearTimeout(retry);
    retry = setTimeout(connect, delay);
  }

  const watch = setInterval(() => {
    const isStalled = state.viewerId && Date.now() - lastBytesAt > STALLED_AFTER;
    if (stream && isStalled) stream.abort();
  }, LOOK_EVERY);

  // The actions

  async function act(action: object): Promise<Answer> {
    const { viewerId } = state;
    if (!viewerId || isDenied) return { ok: false, status: 0, body: {} };
    const call = new AbortController();
    calls.add(call);
    const timer = setTimeout(() => call.abort(), ACTION_TIMEOUT);
    try {
      const response = await ask(`${root}/action${inThread && `?${inThread}`}`, {
        method: 'POST',
        headers: { accept: 'application/json', 'content-type': 'application/json' },
        credentials: 'include',
        body: JSON.stringify({ ...action, viewerId }),
        signal: call.signal,
      });
      if (isRefused(response.status)) {
        deny();
        return { ok: false, status: response.status, body: {} };
      }
      const body = await jsonOf(response);
      if (call.signal.aborted) throw new Error('timeout');
      // The engine no longer knows this viewer; the stream makes it known again.
      if (response.status === 404 && state.viewerId === viewerId) {
        resumeId = viewerId;
        stream?.abort();
      }
      return { ok: response.ok, status: response.status, body };
    } catch {
      return call.signal.aborted
        ? { ok: false, status: 408, body: { error: 'timeout' } }
        : { ok: false, status: 0, body: { error: '' } };
    } finally {
      clearTimeout(timer);
      calls.delete(call);
    }
  }

  /** Does what the user pressed, and says why when it fails. */
  async function tryTo(action: object): Promise<boolean> {
    const { ok, body } = await act(action);
    if (!ok && !isStopped) report({ notice: cleanNotice(body.error) });
    return ok;
  }

  const input = createInputQueue({
    canSend: () => !isStopped && state.control.controlling,
    async send(events) {
      requestId += 1;
      const { ok, body } = await act({ ...events, requestId });
      const notice = cleanNotice(ok ? body.notice : body.error) || state.notice;
      if (!isStopped && (!ok || notice !== state.notice)) {
        report({ notice, inputHalted: !ok || state.inputHalted });
      }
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

  void connect();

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
      if (isDenied || !state.viewerId) return false;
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
        else if (ok) report({ fileChooser: null });
        return ok;
      } catch {
        return false;
      }
    },

    downloadUrl(id: string): string | null {
      if (isDenied || !itemIdPattern.test(id)) return null;
      return `${root}/download/${id}${inThread && `?${inThread}`}`;
    },

    reconnect(): void {
      if (isDenied) return;
      isStopped = false;
      failures = 0;
      clearTimeout(retry);
      void connect();
    },

    stop(): void {
      clearInterval(watch);
      endWork();
    },
  };
}
