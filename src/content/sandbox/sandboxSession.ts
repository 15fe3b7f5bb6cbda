import { detectSandboxLibs } from '../../engine/sandbox/libraries';
import { makeNonce } from '../../engine/sandbox/nonce';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { artifactId as idOfArtifact } from '../canvas/artifacts';
import { type CaughtTyping, catchTyping } from './catchTyping';
import { createChatReports } from './chatReports';
import { createFrameExports } from './frameExports';
import { healCount } from './healBudget';
import { type AppTouch, watchInteraction } from './interaction';
import { type JoinedState, joinState } from './joinState';
import { createActionLimiter, createStateRequestLimiter } from './limiters';
import { byteLength } from './measures';
import { type JoinedFrame, joinFrames, pageEntries } from './pageEntries';
import { keepLook, pageLooks } from './pageLooks';
import { type SandboxMessage, validateSandboxMessage } from './protocol';
import { type SandboxRequest, validateSandboxRequest } from './requests';
import type { SandboxView } from './sandboxView';
import type { StateRequest, StateResult } from './stateStore';
import { type SandboxTheme, sandboxThemeOf } from './theme';
import type { FallbackReason, SandboxFrameProps } from './types';

/** `v2` runs the cards of the chat, `v3` the canvas, which also keeps state and picks elements. */
export type Generation = 'v2' | 'v3';

const reportsToChat = ['tolva-canvas:action', 'tolva-canvas:context', 'tolva-canvas:error'];

/** What an app makes of an entry shows a moment later, and somebody who types needs no copy of each letter. */
const LOOK_MS = 150;

/** In bytes. */
const LARGEST_APP = 2_000_000;

function firstReason(html: string): FallbackReason | null {
  if (navigator.onLine === false) return 'offline';
  return byteLength(html) > LARGEST_APP ? 'too-large' : null;
}

export type SandboxSession = ReturnType<typeof createSandboxSession>;

interface Surroundings {
  read: () => SandboxFrameProps;
  /** By it the page shares what was entered with its other frames. */
  key: string;
  /** Whether the chat to which the page belongs is the open one. */
  isChatOpen: () => boolean;
}

/** One frame with one app: the handshake, then everything that passes between app and client. */
export function createSandboxSession(
  generation: Generation,
  { read, key, isChatOpen }: Surroundings,
) {
  const nonce = makeNonce();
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
  const isActionAllowed = createActionLimiter();
  const isStateRequestAllowed = createStateRequestLimiter();
  let frame: HTMLIFrameElement | null = null;
  let interaction: ReturnType<typeof watchInteraction> | null = null;
  let readyTimer = 0;
  let lookTimer = 0;
  let joined: JoinedFrame | null = null;
  let state: JoinedState | null = null;
  let typing: CaughtTyping | null = null;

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

  const isByHand = ({ touch }: { touch?: AppTouch }): boolean =>
    interaction?.isMeant(touch) ?? false;

  function isMeant(data: object): boolean {
    if (isByHand(data)) return true;
    view.set(({ refusals }) => ({ refusals: refusals + 1 }));
    return false;
  }

  function keepState(request: StateRequest, data: object): StateResult | undefined {
    if (isByHand(data)) noteLook();
    return state?.run(request, isByHand(data));
  }

  const answerState = (reqId: string, result: StateResult) =>
    post({ type: 'tolva-canvas:state-res', reqId, ...result });

  function hearRequest(request: SandboxRequest, data: object): void {
    if (view.get().mode !== 'live') return;
    if (request.type === 'refused') {
      answerState(request.reqId, { ok: false, error: request.error });
    } else if (request.type === 'state') {
      const result = isStateRequestAllowed() && keepState(request, data);
      answerState(request.reqId, result || { ok: false, error: 'rate' });
    } else if (read().pickActive && isMeant(data)) {
      reports.tellPicked(request.picked);
      post({ type: 'tolva-canvas:pick-mode', active: false });
      read().onPicked?.();
    }
  }

  function showEntries(): void {
    joined?.leave();
    joined = joinFrames(key, (entries) => {
      // One that is outdated hears of them when it opens anew, or they would meet other fields there.
      if (state?.isOutdated()) return;
      post({ type: 'tolva-canvas:entries', entries });
      // The frame in which the user was busy may be closed before its own look is kept.
      if (view.get().isDrawn) noteLook();
    });
  }

  function openAnew(): void {
    post({ type: 'tolva-canvas:kept', kept: state?.read() });
    showEntries();
    noteLook();
  }

  function start(caps: string[]): void {
    if (view.get().mode !== 'connecting') return;
    window.clearTimeout(readyTimer);
    const { html, title = '', pressedAt } = read();
    const { stateKey = generation === 'v3' && `a:${artifactId()}` } = read();
    if (stateKey) state = joinState(stateKey, openAnew);
    const kept = state?.read() ?? {};
    // Before the app, which finds it there from its first line on.
    if (Object.keys(kept).length > 0) post({ type: 'tolva-canvas:kept', kept });
    post({
      type: 'tolva-canvas:render',
      html,
      title: title.slice(0, 200),
      libs: detectSandboxLibs(html),
      theme: sandboxThemeOf(frame),
      ...(pressedAt && { pressed: { ...pressedAt, html: pageLooks.get()(key) ?? html } }),
    });
    view.set({ mode: 'live', caps });
    showEntries();
    const isUsed = key in pageEntries.get() || Object.keys(kept).length > 0;
    if (isUsed && !pageLooks.get()(key)) noteLook();
  }

  const snapshot = (): Promise<string> =>
    view.get().caps.includes('snapshot')
      ? exports.request('snapshot')
      : Promise.reject(new Error('snapshot-unsupported'));

  function noteLook(): void {
    window.clearTimeout(lookTimer);
    const look = () => snapshot().then((html) => keepLook(key, read().html, html));
    lookTimer = window.setTimeout(() => look().catch(() => {}), LOOK_MS);
  }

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
        if (isMeant(data) && isActionAllowed()) reports.sendChoice(message);
        break;
      case 'tolva-canvas:entries':
        joined?.keep(message.entries);
        noteLook();
        break;
      case 'tolva-canvas:pressed':
        typing?.handOver((text, presses) => {
          frame?.focus();
          post({ type: 'tolva-canvas:press', text, presses });
        });
        break;
      case 'tolva-canvas:keep':
        keepState({ op: 'set', key: message.key, value: message.value }, data);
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
      if (read().pressedAt) typing = catchTyping(block.parentElement);
      const watched = watchInteraction(block, element);
      interaction = watched;
      const endReports = reports.listen();
      window.addEventListener('message', hearFrame);
      window.addEventListener('offline', goOffline);
      readyTimer = window.setTimeout(() => giveUp('timeout'), 1500);
      return () => {
        typing?.leave();
        watched.end();
        endReports();
        joined?.leave();
        state?.leave();
        window.removeEventListener('message', hearFrame);
        window.removeEventListener('offline', goOffline);
        window.clearTimeout(readyTimer);
        window.clearTimeout(lookTimer);
      };
    },
  };
}
