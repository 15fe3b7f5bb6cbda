import { baseStyle, cardStyle } from '../../../src/engine/sandbox/baseStyle';
import type { Message, Send } from '../message';
import type { Generation } from '../page';
import { reportErrors } from './errors';
import { playForms } from './forms';
import { reportHeight } from './height';
import { keepLinksInside } from './links';
import { openMemory } from './memory';
import { createPicker } from './picker';
import { takePicture } from './picture';
import { takeSnapshot } from './snapshot';
import { createOwnState, createState } from './state';
import { LOCAL, provideStorage } from './storage';

/** A `shared` app is a published page: nobody around it listens. */
export type AppGeneration = Generation | 'shared';

type Listener = (value: unknown) => void;

/** Prepares the app's document before its own first line runs, and gives it `tolvaCanvas`. An app with
 * both themes is shown in that of the client. */
export function startApp(generation: AppGeneration, firstTheme: string, facts: DOMStringMap): void {
  const send: Send = (message) => {
    if (generation === 'shared') return false;
    try {
      parent.postMessage(message, '*');
      return true;
    } catch {
      return false;
    }
  };
  const memory = openMemory(window, facts);
  const state = generation === 'v3' ? createState(send) : createOwnState(memory);
  provideStorage(window, memory, (stored) => {
    state.forApp.set(LOCAL, stored).catch(() => {});
  });
  const picker = createPicker(send);
  const dataListeners: Listener[] = [];
  const themeListeners: Listener[] = [];
  let data: { value: unknown } | null = null;

  const base = document.createElement('style');
  base.textContent = generation === 'v2' ? cardStyle : baseStyle;
  document.head.prepend(base);
  // It comes after the styles of the app.
  const colours = new CSSStyleSheet();
  if ('bothThemes' in facts) document.adoptedStyleSheets = [colours];
  const showTheme = (theme: unknown) => {
    document.documentElement.dataset.theme = String(theme);
    colours.replaceSync(`:root { color-scheme: ${theme === 'light' ? 'light' : 'dark'} }`);
  };

  async function answer(reqId: unknown, make: () => Promise<Message>): Promise<void> {
    try {
      send({ ...(await make()), reqId });
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      send({ type: 'tolva-canvas:export-error', reqId, error: reason });
    }
  }

  const hear: Record<string, (message: Message) => void> = {
    theme({ theme }) {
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
      answer(reqId, async () => ({ type: 'tolva-canvas:png', dataUrl: await takePicture() })),
    'export-snapshot': ({ reqId }) =>
      answer(reqId, async () => ({ type: 'tolva-canvas:snapshot-html', html: takeSnapshot() })),
  };
  window.addEventListener('message', ({ source, data: message }) => {
    if (source !== parent || typeof message?.type !== 'string') return;
    hear[message.type.replace('tolva-canvas:', '')]?.(message);
  });

  const tolvaCanvas = {
    state: state.forApp,
    /** Sends a choice to the chat; true when the user has just touched the app and it went out. */
    sendAction(action: unknown): boolean {
      const { label, value } = Object(action);
      const choice = typeof label === 'string' ? { label, value } : { payload: action };
      const isTouched = navigator.userActivation?.isActive ?? true;
      return send({ type: 'tolva-canvas:action', ...choice }) && isTouched;
    },
    /** Offers text or data that goes with the user's next message; null takes it back. */
    sendContext: (context: unknown): boolean => send({ type: 'tolva-canvas:context', context }),
    onData(listener: Listener) {
      dataListeners.push(listener);
      const known = data;
      if (known) queueMicrotask(() => listener(known.value));
    },
    onTheme(listener: Listener) {
      themeListeners.push(listener);
    },
  };
  Object.assign(window, { tolvaCanvas: Object.freeze(tolvaCanvas) });

  // No content policy covers calls between browsers, and some browsers end the page that tries one.
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) {
    Reflect.deleteProperty(window, name);
  }
  showTheme(firstTheme);
  reportErrors(send);
  reportHeight(send);
  playForms();
  keepLinksInside();
  send({ type: 'started' });
}
