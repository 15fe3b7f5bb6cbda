/*
 * Sets up the page of an app around one `send`, which posts to the parent window, and one
 * `message` listener, which passes the parent's messages to handlers by name. Themes and data come
 * in through the handlers and reach the listeners that the app has registered on `tolvaCanvas`;
 * its actions, context and state requests go out through `send`. The setup ends with `started`,
 * when the listener and the app's interface are already in place.
 */
import { baseStyle, cardStyle } from '../../../src/engine/sandbox/baseStyle';
import type { Message, Send } from '../message';
import type { Generation } from '../startPage';
import { openAppMemory } from './appMemory';
import { blockNavigation } from './blockNavigation';
import { emulateForms } from './emulateForms';
import { createPicker } from './picker';
import { removePeerConnections } from './removePeerConnections';
import { reportErrors } from './reportErrors';
import { reportHeight } from './reportHeight';
import { takeScreenshot } from './screenshot';
import { takeSnapshot } from './snapshot';
import { createClientState, createLocalState } from './state';
import { installStorage, LOCAL_STORAGE } from './storage';

/** A `shared` app is a published page without a client around it. */
export type AppGeneration = Generation | 'shared';

type Listener = (value: unknown) => void;

/**
 * Prepares the document before the app's first script runs, and provides `tolvaCanvas`. An app
 * with styles for both themes gets the theme of the client.
 */
export function startApp(generation: AppGeneration, firstTheme: string, facts: DOMStringMap): void {
  const send: Send = (message) => {
    if (generation === 'shared') return false;
    // `postMessage` throws on values that cannot be cloned, such as functions. Callers get false
    // instead of an exception.
    try {
      parent.postMessage(message, '*');
      return true;
    } catch {
      return false;
    }
  };
  const memory = openAppMemory(window, facts);
  // With `v3`, each request waits until a `state-res` message settles it. Otherwise the values
  // live in `memory`, and such a message has no effect.
  const state = generation === 'v3' ? createClientState(send) : createLocalState(memory);
  // After a reload this callback can run before `installStorage` returns, so `state` has to exist
  // already. The `catch` keeps a failed save from being reported as an unhandled rejection of the
  // app.
  installStorage(window, memory, (stored) => {
    state.forApp.set(LOCAL_STORAGE, stored).catch(() => {});
  });
  const picker = createPicker(send);
  const dataListeners: Listener[] = [];
  const themeListeners: Listener[] = [];
  // The wrapper tells "no data yet" from data that is itself null.
  let data: { value: unknown } | null = null;

  const base = document.createElement('style');
  base.textContent = generation === 'v2' ? cardStyle : baseStyle;
  // Standing first in the head, it loses to the app's own rules of equal specificity.
  document.head.prepend(base);
  // Adopted style sheets override the styles of the app.
  const colours = new CSSStyleSheet();
  if ('bothThemes' in facts) document.adoptedStyleSheets = [colours];
  const showTheme = (theme: unknown) => {
    document.documentElement.dataset.theme = String(theme);
    colours.replaceSync(`:root { color-scheme: ${theme === 'light' ? 'light' : 'dark'} }`);
  };

  async function answer(reqId: unknown, make: () => Promise<Message>): Promise<void> {
    try {
      // `reqId` comes back with the result or the error, so the client can match either to its
      // request.
      send({ ...(await make()), reqId });
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      send({ type: 'tolva-canvas:export-error', reqId, error: reason });
    }
  }

  const handlers: Record<string, (message: Message) => void> = {
    theme({ theme }) {
      // A repeated theme does not call the listeners again.
      if (document.documentElement.dataset.theme === theme) return;
      showTheme(theme);
      for (const listener of themeListeners) listener(theme);
    },
    hydrate({ data: value }) {
      data = { value };
      for (const listener of dataListeners) listener(value);
    },
    'pick-mode': ({ active }) => picker.setActive(active === true),
    'state-res': (message) => state.settle(message),
    'export-png': ({ reqId }) =>
      answer(reqId, async () => ({ type: 'tolva-canvas:png', dataUrl: await takeScreenshot() })),
    'export-snapshot': ({ reqId }) =>
      answer(reqId, async () => ({ type: 'tolva-canvas:snapshot-html', html: takeSnapshot() })),
  };
  window.addEventListener('message', ({ source, data: message }) => {
    // Drops messages from other windows, such as frames inside the app.
    if (source !== parent || typeof message?.type !== 'string') return;
    // `tolva-canvas:theme` runs the handler `theme`.
    handlers[message.type.replace('tolva-canvas:', '')]?.(message);
  });

  const tolvaCanvas = {
    state: state.forApp,
    /**
     * Sends a choice to the chat. Returns true if it was sent and the user has just interacted
     * with the app.
     */
    sendAction(action: unknown): boolean {
      // `Object` makes null and plain text safe to destructure. `'Buy'` has no label and is sent
      // as `{ payload: 'Buy' }`.
      const { label, value } = Object(action);
      const choice = typeof label === 'string' ? { label, value } : { payload: action };
      const isTouched = navigator.userActivation?.isActive ?? true;
      // The action is sent even without a recent touch; only the result is then false.
      return send({ type: 'tolva-canvas:action', ...choice }) && isTouched;
    },
    /** Offers text or data to send with the user's next message. Null withdraws it. */
    sendContext: (context: unknown): boolean => send({ type: 'tolva-canvas:context', context }),
    onData(listener: Listener) {
      dataListeners.push(listener);
      const known = data;
      // A listener added after the data arrived still gets it, but not before `onData` has
      // returned.
      if (known) queueMicrotask(() => listener(known.value));
    },
    onTheme(listener: Listener) {
      themeListeners.push(listener);
    },
  };
  Object.assign(window, { tolvaCanvas: Object.freeze(tolvaCanvas) });

  removePeerConnections();
  showTheme(firstTheme);
  reportErrors(send);
  reportHeight(send);
  emulateForms();
  blockNavigation();
  send({ type: 'started' });
}
