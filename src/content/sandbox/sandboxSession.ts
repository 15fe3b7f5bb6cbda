/*
 * Runs the message exchange between the client and one sandboxed app page and publishes the
 * outcome in a store. The mode starts as connecting, or as fallback if the app cannot be loaded at
 * all. The first ready message from the page makes it live and sends out the HTML, while a timeout
 * or a lost connection ends in fallback. Incoming messages are validated first and then go to the
 * stored state, the chat bridge, the exports or the view. Nothing can be posted before `connect`
 * has supplied the frame.
 */
import { byteLength } from '../../engine/byteLength';
import { newUuid } from '../../engine/newUuid';
import { detectSandboxLibs } from '../../engine/sandbox/libraries';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { artifactId } from '../canvas/artifacts';
import { createChatBridge } from './createChatBridge';
import { createFrameExports } from './createFrameExports';
import { healCount } from './fixRequests';
import { type SandboxMessage, validateSandboxMessage } from './protocol';
import { createStateRequestLimiter } from './rateLimiters';
import { type SandboxRequest, validateSandboxRequest } from './sandboxRequests';
import { type SandboxTheme, sandboxThemeOf } from './sandboxTheme';
import type { FallbackReason, SandboxFrameProps } from './sandboxTypes';
import type { SandboxView } from './sandboxView';
import { canvasStateOp, type StateResult } from './stateStore';
import { type AppInteraction, watchInteraction } from './userInteraction';

/**
 * HTML cards in the chat use `v2`. The canvas uses `v3`, which adds stored state and the pick
 * mode.
 */
export type ProtocolVersion = 'v2' | 'v3';

/**
 * A preview drops these types before they are handled, so its view records no script errors
 * either. Ready, height and export messages still pass.
 */
const chatMessageTypes = ['tolva-canvas:action', 'tolva-canvas:context', 'tolva-canvas:error'];

const MAX_APP_BYTES = 2_000_000;

function getInitialFallbackReason(html: string): FallbackReason | null {
  // `onLine` is only reliable when it is false. If it is true without a working connection, the
  // timeout in `connect` leads to the fallback instead.
  if (navigator.onLine === false) return 'offline';
  // Exactly 2,000,000 bytes still pass, one more gives `too-large`.
  return byteLength(html) > MAX_APP_BYTES ? 'too-large' : null;
}

export type SandboxSession = ReturnType<typeof createSandboxSession>;

interface SandboxSessionOptions {
  getProps: () => SandboxFrameProps;
  /** Whether the chat that the page belongs to is open. */
  isChatOpen: () => boolean;
}

/**
 * Runs one app in one sandbox frame: the handshake, and then all messages between the app and the
 * client.
 */
export function createSandboxSession(
  protocolVersion: ProtocolVersion,
  { getProps, isChatOpen }: SandboxSessionOptions,
) {
  // Sent with the messages to the page and required again when its messages are validated, so each
  // session has its own.
  const nonce = newUuid();
  // Reads the props at each call, so the id follows a changed artifact or changed HTML.
  const getArtifactId = () => getProps().artifactId ?? artifactId('html', getProps().html);
  const reason = getInitialFallbackReason(getProps().html);
  const view = createStore<SandboxView>({
    mode: reason ? 'fallback' : 'connecting',
    reason,
    caps: [],
    height: getProps().initialHeight ?? 320,
    isRendered: false,
    error: null,
    isFixRequested: healCount(getArtifactId()) > 0,
    sentLabel: null,
    isBlockedByOtherChat: false,
    blockedActionCount: 0,
  });
  const getAppInfo = () => ({
    artifactId: getArtifactId(),
    title: getProps().title || translate('HTML-страница'),
    version: getProps().version,
  });
  const chatBridge = createChatBridge(view, { getAppInfo, isChatOpen });
  const isStateRequestAllowed = createStateRequestLimiter();
  let frame: HTMLIFrameElement | null = null;
  let interaction: ReturnType<typeof watchInteraction> | null = null;
  let readyTimer = 0;

  // `nonce` comes before the spread so that a message can replace it, which the exports of version
  // 2 rely on.
  const post = (message: Record<string, unknown>) =>
    // "*" allows any receiver. A specific origin is impossible here, because sandboxed pages have
    // an opaque one.
    frame?.contentWindow?.postMessage({ nonce, ...message }, '*');
  const exports = createFrameExports((message) =>
    // Pages with protocol version 2 identify an export by its nonce.
    post(protocolVersion === 'v2' ? { ...message, nonce: message.reqId } : message),
  );

  // Has an effect only while connecting: going offline later does not take a running app away.
  function showFallback(why: FallbackReason): void {
    if (view.get().mode === 'connecting') view.set({ mode: 'fallback', reason: why });
  }

  // Counts each refusal in the view. Before `connect` there is no interaction to ask, so the
  // answer is false.
  function isUserInitiated({ touch }: { touch?: AppInteraction }): boolean {
    if (interaction?.isUserInitiated(touch)) return true;
    view.set(({ blockedActionCount }) => ({ blockedActionCount: blockedActionCount + 1 }));
    return false;
  }

  const sendStateResult = (reqId: string, result: StateResult) =>
    post({ type: 'tolva-canvas:state-res', reqId, ...result });

  function handleRequest(request: SandboxRequest, data: object): void {
    // Requests that arrive before the render message has been sent get no reply.
    if (view.get().mode !== 'live') return;
    // The validator has already found the error. It goes back under the same `reqId`, without
    // touching the state or using up the rate limit.
    if (request.type === 'refused') {
      sendStateResult(request.reqId, { ok: false, error: request.error });
    } else if (request.type === 'state') {
      // Without a key from the parent, an artifact id `html-1` gives `a:html-1`, so pages with the
      // same id share their state.
      const { stateKey = `a:${getArtifactId()}` } = getProps();
      const result: StateResult = isStateRequestAllowed()
        ? canvasStateOp(stateKey, request)
        : { ok: false, error: 'rate' };
      sendStateResult(request.reqId, result);
    } else if (getProps().pickActive && isUserInitiated(data)) {
      // `pickActive` is checked before the interaction, so a pick outside the pick mode does not
      // raise `blockedActionCount`.
      const isSent = chatBridge.sendPickedElement(request.picked);
      // The page has ended its pick mode. It starts again if the user has to open another chat
      // first.
      post({ type: 'tolva-canvas:pick-mode', active: !isSent });
      if (isSent) getProps().onPicked?.();
    }
  }

  function startApp(caps: string[]): void {
    // Ignores a repeated ready message, and one that arrives after the fallback is shown, so the
    // app is rendered at most once per session.
    if (view.get().mode !== 'connecting') return;
    window.clearTimeout(readyTimer);
    const { html, title = '' } = getProps();
    post({
      type: 'tolva-canvas:render',
      html,
      title: title.slice(0, 200),
      libs: detectSandboxLibs(html),
      theme: sandboxThemeOf(frame),
    });
    // Set after posting, so that whoever reacts to the live mode sends messages that reach the
    // page after the render message.
    view.set({ mode: 'live', caps });
  }

  // Rejects at once if the page has not announced the capability, instead of waiting for a reply.
  // `caps` is empty until the app is live.
  const snapshot = (): Promise<string> =>
    view.get().caps.includes('snapshot')
      ? exports.request('snapshot')
      : Promise.reject(new Error('snapshot-unsupported'));

  function handleMessage(message: SandboxMessage, data: object): void {
    if (getProps().isPreview && chatMessageTypes.includes(message.type)) return;
    switch (message.type) {
      case 'tolva-canvas:ready':
        startApp(message.caps);
        break;
      case 'tolva-canvas:height':
        // Without a `maxHeight`, a reported 900 becomes 720 and a reported 400 stays 400.
        view.set({
          height: Math.min(getProps().maxHeight ?? 720, message.height),
          isRendered: true,
        });
        break;
      case 'tolva-canvas:error': {
        const text = message.message || translate('Скрипт приложения завершился с ошибкой');
        view.set({ error: { message: text, line: message.line } });
        break;
      }
      case 'tolva-canvas:action':
        // Actions need a click or key press of the user. Context is passed to the bridge without
        // that check.
        if (isUserInitiated(data)) chatBridge.sendChoice(message);
        break;
      case 'tolva-canvas:context':
        chatBridge.offerContext(message.context);
        break;
      default:
        exports.handleReply(message);
    }
  }

  function handleFrameMessage(event: MessageEvent): void {
    // Built for each message, because the frame is unknown until `connect` runs.
    const identity = { window: frame?.contentWindow, nonce };
    // Only version 3 can store state or pick elements. For version 2, such messages go straight to
    // the general validation.
    const request = protocolVersion === 'v3' ? validateSandboxRequest(event, identity) : null;
    if (request) {
      handleRequest(request, event.data);
      return;
    }
    const message = validateSandboxMessage(event, identity, exports.pending);
    if (message) handleMessage(message, event.data);
  }

  // Returns false and posts nothing before the app is live, as `caps` is still empty then.
  function postIfSupported(capability: string, message: Record<string, unknown>): boolean {
    const isSupported = view.get().caps.includes(capability);
    if (isSupported) post(message);
    return isSupported;
  }

  return {
    view,
    requestRepair: chatBridge.requestRepair,
    handleChatChange: chatBridge.handleChatChange,
    setTheme: (theme: SandboxTheme) => post({ type: 'tolva-canvas:theme', theme }),
    // `useSandboxExports` takes this and the export functions off the session, so they must not
    // depend on `this`.
    setPickMode: (active: boolean) =>
      postIfSupported('pick-mode', { type: 'tolva-canvas:pick-mode', active }),
    hydrate: (data: unknown) => postIfSupported('hydrate', { type: 'tolva-canvas:hydrate', data }),
    exportPng: () => exports.request('png'),
    snapshot,

    /** Starts listening to the messages of the frame. Returns a function that stops listening. */
    connect(block: HTMLElement, element: HTMLIFrameElement): () => void {
      frame = element;
      const handleOffline = () => showFallback('offline');
      // The local constant lets the cleanup end its own watcher, even if a later `connect` has
      // replaced `interaction`.
      const currentInteraction = watchInteraction(block, element);
      interaction = currentInteraction;
      const stopChatBridge = chatBridge.listen();
      // The window receives the messages of all frames, so the handler has to check the sender and
      // the nonce.
      window.addEventListener('message', handleFrameMessage);
      window.addEventListener('offline', handleOffline);
      // The page has 1.5 seconds to report that it is ready. In a session that began in fallback,
      // the timer changes nothing.
      readyTimer = window.setTimeout(() => showFallback('timeout'), 1500);
      return () => {
        currentInteraction.end();
        stopChatBridge();
        window.removeEventListener('message', handleFrameMessage);
        window.removeEventListener('offline', handleOffline);
        window.clearTimeout(readyTimer);
      };
    },
  };
}
