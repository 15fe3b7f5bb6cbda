import { makeNonce } from '../../src/engine/sandbox/nonce';
import { LOCAL } from './app/storage';
import { type App, appDocument } from './appDocument';
import type { Message } from './message';
import { appPolicy } from './policy';

/** `v2` runs the cards of the chat, `v3` the canvas, which also keeps state and picks elements. */
export type Generation = 'v2' | 'v3';

const capabilities = { v2: ['snapshot'], v3: ['snapshot', 'pick-mode', 'hydrate'] };

const appMessages =
  /^tolva-canvas:(height|error|action|context|png|snapshot-html|export-error|picked|state-req)$/;

/**
 * The page between the client and one app. The app runs in a frame of its own, so that it can
 * neither change this page nor lead it elsewhere; messages pass through here in both directions.
 */
export function startPage(generation: Generation): void {
  keepInside();
  const client = new URLSearchParams(location.search).get('origin') ?? '*';
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-scripts');
  let nonce: unknown;
  let app: App = {};
  const secret = makeNonce();
  const askForStored = {
    type: 'tolva-canvas:state-req',
    reqId: makeNonce(),
    op: 'get',
    key: LOCAL,
  };
  /** When the user last pressed something in the app, and last hit a key there. */
  const touchedAt = { press: Number.NEGATIVE_INFINITY, key: Number.NEGATIVE_INFINITY };
  /** Until the app has started, its former self may still be there. */
  let isOpening = false;
  /** What the app must hear when it starts, also when it loads itself anew. */
  const forApp = new Map<unknown, Message>();

  // An app that talks without a pause must not keep the client busy.
  let messagesLeft = 200;
  setInterval(() => {
    messagesLeft = 200;
  }, 1000);

  const tellClient = (message: Message) => parent.postMessage(message, client);
  const tellApp = (message: Message) => {
    if (!isOpening) frame.contentWindow?.postMessage(message, '*');
  };

  function open(): void {
    isOpening = true;
    const facts = { ...app, secret, opening: makeNonce() };
    frame.srcdoc = appDocument(facts, generation, location.origin);
    document.body.append(frame);
  }

  function hearClient(message: Message): void {
    switch (message.type) {
      case 'tolva-canvas:ping':
        if (frame.isConnected) return;
        tellClient({ type: 'tolva-canvas:ready', caps: capabilities[generation] });
        return;
      case 'tolva-canvas:render':
        if (nonce !== undefined) return;
        nonce = message.nonce;
        showTheme(message.theme);
        frame.title = String(message.title || 'App');
        app = { ...app, ...(message as App) };
        if (generation === 'v2') open();
        // It must lie there when the app runs its first line.
        else tellClient({ ...askForStored, nonce });
        return;
      case 'tolva-canvas:state-res':
        if (message.reqId !== askForStored.reqId) break;
        app.kept = { [LOCAL]: message.value };
        open();
        return;
      case 'tolva-canvas:theme':
        app.theme = message.theme;
        showTheme(message.theme);
    }
    if (message.type !== 'tolva-canvas:state-res') {
      forApp.set(message.reqId ?? message.type, message);
    }
    tellApp(message);
  }

  function hearApp(message: Message): void {
    if (message.type === 'touched' && message.secret === secret) {
      touchedAt[message.touch as keyof typeof touchedAt] = performance.now();
      return;
    }
    if (message.type === 'started') {
      isOpening = false;
      for (const one of forApp.values()) tellApp(one);
    }
    if (isOpening || !appMessages.test(message.type) || messagesLeft === 0) return;
    messagesLeft -= 1;
    forApp.delete(message.reqId);
    const now = performance.now();
    // Only this page knows whether the user touched the app itself and not what stands around it.
    const touch = { sincePress: now - touchedAt.press, sinceKey: now - touchedAt.key };
    tellClient({ ...message, nonce, touch });
  }

  window.addEventListener('message', ({ source, origin, data }) => {
    if (typeof data?.type !== 'string' || !source) return;
    if (source === frame.contentWindow) hearApp(data);
    else if (source === parent && (client === '*' || origin === client)) hearClient(data);
  });
}

/** The app's frame takes over this page's policy. Only here is known under which name its files lie. */
function keepInside(): void {
  const policy = document.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  policy.content = appPolicy(location.origin);
  document.head.append(policy);
}

/** The app's frame takes over whether this page is light or dark. */
function showTheme(theme: unknown): void {
  document.documentElement.style.colorScheme = theme === 'light' ? 'light' : 'dark';
}
