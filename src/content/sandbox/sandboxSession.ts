import { detectSandboxLibs } from '../../engine/sandbox/libraries';
import { createNonce } from '../../engine/sandbox/nonce';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { artifactId as idOfArtifact } from '../canvas/artifacts';
import { createChatReports } from './chatReports';
import { createFrameExports } from './frameExports';
import { healCount } from './healBudget';
import { type AppTouch, watchInteraction } from './interaction';
import { createStateRequestLimiter } from './limiters';
import { byteLength } from './measures';
import { type SandboxMessage, validateSandboxMessage } from './protocol';
import { type SandboxRequest, validateSandboxRequest } from './requests';
import type { SandboxView } from './sandboxView';
import { canvasStateOp, type StateResult } from './stateStore';
import { type SandboxTheme, sandboxThemeOf } from './theme';
import type { FallbackReason, SandboxFrameProps } from './types';

/** `v2` runs the cards of the chat, `v3` the canvas, which also keeps state and picks elements. */
export type Generation = 'v2' | 'v3';

const reportsToChat = ['tolva-canvas:action', 'tolva-canvas:context', 'tolva-canvas:error'];

/** In bytes. */
const LARGEST_APP = 2_000_000;

function firstReason(html: string): FallbackReason | null {
  if (navigator.onLine === false) return 'offline';
  return byteLength(html) > LARGEST_APP ? 'too-large' : null;
}

export type SandboxSession = ReturnType<typeof createSandboxSession>;

interface Surroundings {
  read: () => SandboxFrameProps;
  /** Whether the chat to which the page belongs is the open one. */
  isChatOpen: () => boolean;
}

/** One frame with one app: the handshake, then everything that passes between app and client. */
export function createSandboxSession(generation: Generation, { read, isChatOpen }: Surroundings) {
  const nonce = createNonce();
  const artifactId = () => read().artifactId ?? idOfArtifact('html', read().html);
  const reason = firstReason(read().html);
  const view = createStore<SandboxView>({
    mode: reason ? 'fallback' : 'connecting',
    reason,
    caps: [],
    height: read().initialHeight ?? 320,
    isDrawn: false,
    error: null,
    isHealed: healCount(artifactId()) > 0,
    sentLabel: null,
    isKeptBack: false,
    refusals: 0,
  });
  const describe = () => ({
    artifactId: artifactId(),
    title: read().title || translate('HTML-страница'),
    version: read().version,
  });
  const reports = createChatReports(view, { describe, isChatOpen });
  const isStateRequestAllowed = createStateRequestLimiter();
  let frame: HTMLIFrameElement | null = null;
  let interaction: ReturnType<typeof watchInteraction> | null = null;
  let readyTimer = 0;

  const post = (message: Record<string, unknown>) =>
    // The frame has no origin of its own that could be named here.
    frame?.contentWindow?.postMessage({ nonce, ...message }, '*');
  const exports = createFrameExports((message) =>
    // Pages of the older generation know an export by its nonce.
    post(generation === 'v2' ? { ...message, nonce: message.reqId } : message),
  );

  function giveUp(why: FallbackReason): void {
    if (view.get().mode === 'connecting') view.set({ mode: 'fallback', reason: why });
  }

  function isMeant({ touch }: { touch?: AppTouch }): boolean {
    if (interaction?.isMeant(touch)) return true;
    view.set(({ refusals }) => ({ refusals: refusals + 1 }));
    return false;
  }

  const answerState = (reqId: string, result: StateResult) =>
    post({ type: 'tolva-canvas:state-res', reqId, ...result });

  function hearRequest(request: SandboxRequest, data: object): void {
    if (view.get().mode !== 'live') return;
    if (request.type === 'refused') {
      answerState(request.reqId, { ok: false, error: request.error });
    } else if (request.type === 'state') {
      const { stateKey = `a:${artifactId()}` } = read();
      const result: StateResult = isStateRequestAllowed()
        ? canvasStateOp(stateKey, request)
        : { ok: false, error: 'rate' };
      answerState(request.reqId, result);
    } else if (read().pickActive && isMeant(data)) {
      reports.tellPicked(request.picked);
      post({ type: 'tolva-canvas:pick-mode', active: false });
      read().onPicked?.();
    }
  }

  function start(caps: string[]): void {
    if (view.get().mode !== 'connecting') return;
    window.clearTimeout(readyTimer);
    const { html, title = '' } = read();
    post({
      type: 'tolva-canvas:render',
      html,
      title: title.slice(0, 200),
      libs: detectSandboxLibs(html),
      theme: sandboxThemeOf(frame),
    });
    view.set({ mode: 'live', caps });
  }

  const snapshot = (): Promise<string> =>
    view.get().caps.includes('snapshot')
      ? exports.request('snapshot')
      : Promise.reject(new Error('snapshot-unsupported'));

  function hearMessage(message: SandboxMessage, data: object): void {
    if (read().isPreview && reportsToChat.includes(message.type)) return;
    switch (message.type) {
      case 'tolva-canvas:ready':
        start(message.caps);
        break;
      case 'tolva-canvas:height':
        view.set({ height: Math.min(read().maxHeight ?? 720, message.height), isDrawn: true });
        break;
      case 'tolva-canvas:error': {
        const text = message.message || translate('Скрипт приложения завершился с ошибкой');
        view.set({ error: { message: text, line: message.line } });
        break;
      }
      case 'tolva-canvas:action':
        if (isMeant(data)) reports.sendChoice(message);
        break;
      case 'tolva-canvas:context':
        reports.offerContext(message.context);
        break;
      default:
        exports.settle(message);
    }
  }

  function hearFrame(event: MessageEvent): void {
    const identity = { window: frame?.contentWindow, nonce };
    const request = generation === 'v3' ? validateSandboxRequest(event, identity) : null;
    if (request) {
      hearRequest(request, event.data);
      return;
    }
    const message = validateSandboxMessage(event, identity, exports.pending);
    if (message) hearMessage(message, event.data);
  }

  function postIfAble(capability: string, message: Record<string, unknown>): boolean {
    const isAble = view.get().caps.includes(capability);
    if (isAble) post(message);
    return isAble;
  }

  return {
    view,
    requestRepair: reports.requestRepair,
    hearOfChat: reports.hearOfChat,
    setTheme: (theme: SandboxTheme) => post({ type: 'tolva-canvas:theme', theme }),
    setPickMode: (active: boolean) =>
      postIfAble('pick-mode', { type: 'tolva-canvas:pick-mode', active }),
    hydrate: (data: unknown) => postIfAble('hydrate', { type: 'tolva-canvas:hydrate', data }),
    exportPng: () => exports.request('png'),
    snapshot,

    /** Listens to the frame until the returned function is called. */
    connect(block: HTMLElement, element: HTMLIFrameElement): () => void {
      frame = element;
      const goOffline = () => giveUp('offline');
      const watched = watchInteraction(block, element);
      interaction = watched;
      const endReports = reports.listen();
      window.addEventListener('message', hearFrame);
      window.addEventListener('offline', goOffline);
      readyTimer = window.setTimeout(() => giveUp('timeout'), 1500);
      return () => {
        watched.end();
        endReports();
        window.removeEventListener('message', hearFrame);
        window.removeEventListener('offline', goOffline);
        window.clearTimeout(readyTimer);
      };
    },
  };
}
