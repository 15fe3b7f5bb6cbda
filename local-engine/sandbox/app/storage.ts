import { MAX_APP_STATE_BYTES } from '../../../src/engine/sandbox/maxAppState';
import type { AppMemory } from './appMemory';

/**
 * Whether the values exceed the client's limit for the stored state of an app. 100 bytes are
 * reserved for the JSON around them.
 */
const isTooLarge = (values: Map<string, string>): boolean => {
  const text = JSON.stringify(JSON.stringify(Object.fromEntries(values)));
  return new Blob([text]).size > MAX_APP_STATE_BYTES - 100;
};

/**
 * Replaces `localStorage` or `sessionStorage`. Browsers throw an error when a page without an
 * origin accesses them.
 */
export function createStorage(values: Map<string, string>, onChange: () => void): Storage {
  const methods = {
    get length() {
      return values.size;
    },
    key: (index: number) => [...values.keys()][index] ?? null,
    getItem: (key: string) => values.get(String(key)) ?? null,
    setItem(key: string, value: string) {
      const changed = new Map(values).set(String(key), String(value));
      if (isTooLarge(changed)) {
        throw new DOMException('The page keeps too much.', 'QuotaExceededError');
      }
      values.set(String(key), String(value));
      onChange();
    },
    removeItem(key: string) {
      if (values.delete(String(key))) onChange();
    },
    clear() {
      values.clear();
      onChange();
    },
  };
  return new Proxy<Storage>(Object.create(methods), {
    get: (_, name) => (name in methods ? Reflect.get(methods, name) : values.get(String(name))),
    set(_, name, value) {
      methods.setItem(String(name), value);
      return true;
    },
    deleteProperty(_, name) {
      methods.removeItem(String(name));
      return true;
    },
    has: (_, name) => name in methods || values.has(String(name)),
    ownKeys: () => [...values.keys()],
    getOwnPropertyDescriptor(_, name) {
      const value = values.get(String(name));
      return value === undefined
        ? undefined
        : { value, writable: true, enumerable: true, configurable: true };
    },
  });
}

/** The name of the property of `window`, and the key of its content in the app's stored state. */
export const LOCAL_STORAGE = 'localStorage';

/**
 * Replaces `localStorage` and `sessionStorage` of the app. The content of `localStorage` is saved
 * with the app's state.
 */
export function installStorage(
  page: Window,
  { state, session, isReload, persist }: AppMemory,
  save: (stored: unknown) => void,
): void {
  const local = new Map<string, string>(Object.entries(Object(state.get(LOCAL_STORAGE))));
  let isSavePending = false;
  const saveLocalStorage = () => {
    isSavePending = false;
    save(state.get(LOCAL_STORAGE));
  };
  // Saves the content again after a reload, because the last change may not have reached the
  // client.
  if (isReload && state.has(LOCAL_STORAGE)) saveLocalStorage();
  const areas = {
    [LOCAL_STORAGE]: createStorage(local, () => {
      state.set(LOCAL_STORAGE, Object.fromEntries(local));
      // Keeps the change for the case that the app reloads itself right after it.
      persist();
      // All changes of one script run are saved with one message.
      if (!isSavePending) queueMicrotask(saveLocalStorage);
      isSavePending = true;
    }),
    sessionStorage: createStorage(session, persist),
  };
  for (const [name, value] of Object.entries(areas)) {
    Object.defineProperty(page, name, { value, configurable: true });
  }
}
