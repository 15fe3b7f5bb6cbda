import { LARGEST_STATE } from '../../../src/engine/sandbox/largestState';
import type { Memory } from './memory';

/** As large as the text in which the client keeps them, with a little room for its frame. */
const isTooLarge = (values: Map<string, string>): boolean => {
  const text = JSON.stringify(JSON.stringify(Object.fromEntries(values)));
  return new Blob([text]).size > LARGEST_STATE - 100;
};

/**
 * Stands in for `localStorage` or `sessionStorage`: browsers give neither to a page without an
 * origin, and end its script at the first word of them.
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

/** Also the key under which it lies in the state of the app. */
export const LOCAL = 'localStorage';

/** Gives the app both storages. What it stores for long goes with its state. */
export function provideStorage(
  page: Window,
  { state, session, isReload, hold }: Memory,
  keep: (stored: unknown) => void,
): void {
  const local = new Map<string, string>(Object.entries(Object(state.get(LOCAL))));
  let isDue = false;
  const keepLocal = () => {
    isDue = false;
    keep(state.get(LOCAL));
  };
  // What the app said right before it left has been lost if it had gone by the time it was heard.
  if (isReload && state.has(LOCAL)) keepLocal();
  const areas = {
    [LOCAL]: createStorage(local, () => {
      state.set(LOCAL, Object.fromEntries(local));
      // Now, as the app may load itself anew in the same line.
      hold();
      // One message for all that a script changes at one go.
      if (!isDue) queueMicrotask(keepLocal);
      isDue = true;
    }),
    sessionStorage: createStorage(session, hold),
  };
  for (const [name, value] of Object.entries(areas)) {
    Object.defineProperty(page, name, { value, configurable: true });
  }
}
