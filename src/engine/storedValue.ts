import { deviceStorage } from './deviceStorage';
import { hear, type PageEventName } from './pageEvents';

interface Options<T> {
  key: string;
  /** Holds while nothing is stored, or nothing that can be read. */
  initial: T;
  /** Gives undefined, or throws, for a damaged text. */
  read: (text: string) => T | undefined;
  /** Null leaves nothing stored. */
  write?: (value: T) => string | null;
  /** Others in this page may store the value too. They tell of it by this event. */
  event?: PageEventName;
  /** The value that the event brings along; without one, the stored text is read again. */
  readDetail?: (detail: unknown) => T | undefined;
}

export interface StoredValue<T> {
  get(): T;
  /** Looks at the storage in any case, for a change that builds on what other windows have stored. */
  read(): T;
  /** Answers whether the device has stored the value. What it refuses lasts as long as the page. */
  set(value: T): boolean;
  /** Like `set`, but what the device refuses changes nothing. */
  save(value: T): boolean;
  subscribe(listener: () => void): () => void;
}

/** A value that is kept on this device and is the same in all windows. */
export function storedValue<T>(options: Options<T>): StoredValue<T> {
  const { key, initial, read, write = String, event, readDetail } = options;
  const listeners = new Set<() => void>();
  let value = initial;
  /** What the value was read from; undefined when it came without a text. */
  let text: string | null | undefined = null;
  // A stored text may be long. It is looked at again only when it can have changed unheard.
  let isCurrent = false;
  let isRefused = false;
  let stopFollowing = () => {};

  function take(next: string | null): void {
    if (next === text) return;
    text = next;
    try {
      value = (next === null ? undefined : read(next)) ?? initial;
    } catch {
      value = initial;
    }
  }

  function notify(): void {
    for (const listener of [...listeners]) listener();
  }

  function follow(): () => void {
    const end = new AbortController();
    const followWindows = ({ key: changed }: StorageEvent) => {
      if (changed !== key && changed !== null) return;
      isCurrent = false;
      isRefused = false;
      notify();
    };
    window.addEventListener('storage', followWindows, { signal: end.signal });
    const followPage = (detail: unknown) => {
      const told = readDetail?.(detail);
      isCurrent = told !== undefined;
      if (told !== undefined) [value, text] = [told, undefined];
      notify();
    };
    const stopHearing = event && hear(event, followPage);
    return () => {
      end.abort();
      stopHearing?.();
      isCurrent = false;
    };
  }

  function store(next: T, isKeptAnyway: boolean): boolean {
    const nextText = write(next);
    let isStored = true;
    if (nextText === null) deviceStorage.remove(key);
    else isStored = deviceStorage.write(key, nextText);
    if (!isStored && !isKeptAnyway) return false;
    isRefused = !isStored;
    take(nextText);
    notify();
    return isStored;
  }

  function get(): T {
    if (!isCurrent && !isRefused) {
      take(deviceStorage.read(key));
      isCurrent = listeners.size > 0;
    }
    return value;
  }

  return {
    get,
    read() {
      isCurrent = false;
      return get();
    },
    set: (next) => store(next, true),
    save: (next) => store(next, false),
    subscribe(listener) {
      if (listeners.size === 0) stopFollowing = follow();
      listeners.add(listener);
      return () => {
        if (listeners.delete(listener) && listeners.size === 0) stopFollowing();
      };
    },
  };
}
