import { deviceStorage } from './deviceStorage';
import { onPageEvent, type PageEventName } from './pageEvents';

interface Options<T> {
  key: string;
  /** Used if nothing is stored, or nothing readable. */
  initial: T;
  /** Returns undefined or throws if the text is damaged. */
  read: (text: string) => T | undefined;
  /** Return null to remove the stored value. */
  write?: (value: T) => string | null;
  /** The event that other code in this page sends after it has stored the value. */
  event?: PageEventName;
  /** Reads the new value from the event. Without this function, the stored text is read again. */
  readDetail?: (detail: unknown) => T | undefined;
}

export interface StoredValue<T> {
  get(): T;
  /** Always reads the storage. For changes that build on what other windows have stored. */
  read(): T;
  /**
   * Returns whether the value was stored. A value that could not be stored is kept until the page
   * closes.
   */
  set(value: T): boolean;
  /** Like `set`, but nothing changes if the value cannot be stored. */
  save(value: T): boolean;
  subscribe(listener: () => void): () => void;
}

/** A value in localStorage that is the same in all windows. */
export function storedValue<T>(options: Options<T>): StoredValue<T> {
  const { key, initial, read, write = String, event, readDetail } = options;
  const listeners = new Set<() => void>();
  let value = initial;
  /** The text that the value was parsed from; undefined if the value came from an event. */
  let text: string | null | undefined = null;
  // A stored text may be long, so it is read again only if it can have changed without an event.
  let isCurrent = false;
  let isRefused = false;
  let stopListening = () => {};

  function parseStored(next: string | null): void {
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

  function startListening(): () => void {
    const end = new AbortController();
    const handleStorage = ({ key: changed }: StorageEvent) => {
      if (changed !== key && changed !== null) return;
      isCurrent = false;
      isRefused = false;
      notify();
    };
    window.addEventListener('storage', handleStorage, { signal: end.signal });
    const handlePageEvent = (detail: unknown) => {
      const eventValue = readDetail?.(detail);
      isCurrent = eventValue !== undefined;
      if (eventValue !== undefined) [value, text] = [eventValue, undefined];
      notify();
    };
    const removeListener = event && onPageEvent(event, handlePageEvent);
    return () => {
      end.abort();
      removeListener?.();
      isCurrent = false;
    };
  }

  function store(next: T, keepsUnstored: boolean): boolean {
    const nextText = write(next);
    let isStored = true;
    if (nextText === null) deviceStorage.remove(key);
    else isStored = deviceStorage.write(key, nextText);
    if (!isStored && !keepsUnstored) return false;
    isRefused = !isStored;
    parseStored(nextText);
    notify();
    return isStored;
  }

  function get(): T {
    if (!isCurrent && !isRefused) {
      parseStored(deviceStorage.read(key));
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
      if (listeners.size === 0) stopListening = startListening();
      listeners.add(listener);
      return () => {
        if (listeners.delete(listener) && listeners.size === 0) stopListening();
      };
    },
  };
}
