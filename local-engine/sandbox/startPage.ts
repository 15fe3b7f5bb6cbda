import { newUuid } from '../../src/engine/newUuid';
import { LOCAL_STORAGE } from './app/storage';
import { type App, createAppDocument } from './createAppDocument';
import type { Message } from './message';
import { createAppPolicy } from './policy';

/**
 * `v2` runs the cards of the chat. `v3` runs the canvas, which also stores state and lets the
 * user pick elements.
 */
export type Generation = 'v2' | 'v3';

const capabilities = { v2: ['snapshot'], v3: ['snapshot', 'pick-mode', 'hydrate'] };

const appMessages =
  /^tolva-canvas:(height|error|action|context|png|snapshot-html|export-error|picked|state-req)$/;

/**
 * Runs the page between the client and one app. The app has its own frame, so that it can neither
 * change this page nor navigate it away. All messages between client and app pass through this
 * page.
 */
export function startPage(generation: Generation): void {
  applyPolicy();
  const client = new URLSearchParams(location.search).get('origin') ?? '*';
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-scripts');
  let nonce: unknown;
  let app: App = {};
  const secret = newUuid();
  const storedStateRequest = {
    type: 'tolva-canvas:state-req',
    reqId: newUuid(),
    op: 'get',
    key: LOCAL_STORAGE,
  };
  /** When the user last pressed the mouse or a key in the app. */
  const lastInputAt = { press: Number.NEGATIVE_INFINITY, key: Number.NEGATIVE_INFINITY };
  /** Until the new app has started, messages may still come from the previous one. */
  let isOpening = false;
  /** Messages that the app needs at its start. They are sent again when it reloads itself. */
  const messagesForApp = new Map<unknown, Message>();

  // Limits the messages per second, so that an app cannot keep the client busy.
  let messagesLeft = 200;
  setInterval(() => {
    messagesLeft = 200;
  }, 1000);

  const sendToClient = (message: Message) => parent.postMessage(message, client);
  const sendToApp = (message: Message) => {
    if (!isOpening) frame.contentWindow?.postMessage(message, '*');
  };

  function openApp(): void {
    isOpening = true;
    const facts = { ...app, secret, opening: newUuid() };
    frame.srcdoc = createAppDocument(facts, generation, location.origin);
    document.body.append(frame);
  }

  function handleClientMessage(message: Message): void {
    switch (message.type) {
      case 'tolva-canvas:ping':
        if (frame.isConnected) return;
        sendToClient({ type: 'tolva-canvas:ready', caps: capabilities[generation] });
        return;
      case 'tolva-canvas:render':
        if (nonce !== undefined) return;
        nonce = message.nonce;
        showTheme(message.theme);
        frame.title = String(message.title || 'App');
        app = { ...app, ...(message as App) };
        if (generation === 'v2') openApp();
        // The stored state must be in the document before the app's first script runs.
        else sendToClient({ ...storedStateRequest, nonce });
        return;
      case 'tolva-canvas:state-res':
        if (message.reqId !== storedStateRequest.reqId) break;
        app.kept = { [LOCAL_STORAGE]: message.value };
        openApp();
        return;
      case 'tolva-canvas:theme':
        app.theme = message.theme;
        showTheme(message.theme);
    }
    if (message.type !== 'tolva-canvas:state-res') {
      messagesForApp.set(message.reqId ?? message.type, message);
    }
    sendToApp(message);
  }

  function handleAppMessage(message: Message): void {
    if (message.type === 'touched' && message.secret === secret) {
      lastInputAt[message.touch as keyof typeof lastInputAt] = performance.now();
      return;
    }
    if (message.type === 'started') {
      isOpening = false;
      for (const one of messagesForApp.values()) sendToApp(one);
    }
    if (isOpening || !appMessages.test(message.type) || messagesLeft === 0) return;
    messagesLeft -= 1;
    messagesForApp.delete(message.reqId);
    const now = performance.now();
    // Adds how long ago the user last used the mouse and the keyboard in the app. The client
    // cannot see input inside the app's frame.
    const touch = { sincePress: now - lastInputAt.press, sinceKey: now - lastInputAt.key };
    sendToClient({ ...message, nonce, touch });
  }

  window.addEventListener('message', ({ source, origin, data }) => {
    if (typeof data?.type !== 'string' || !source) return;
    if (source === frame.contentWindow) handleAppMessage(data);
    else if (source === parent && (client === '*' || origin === client)) handleClientMessage(data);
  });
}

/**
 * The app's frame inherits the policy of this page. It is set here because only the page knows
 * the host name of its files.
 */
function applyPolicy(): void {
  const policy = document.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  policy.content = createAppPolicy(location.origin);
  document.head.append(policy);
}

/** The app's frame inherits the colour scheme of this page. */
function showTheme(theme: unknown): void {
  document.documentElement.style.colorScheme = theme === 'light' ? 'light' : 'dark';
}
