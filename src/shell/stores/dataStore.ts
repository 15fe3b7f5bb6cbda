import { describeError } from '../../engine/describeError';
import { createStore, type Store } from '../../engine/store';

type Write<Values> = (change: Partial<Values>) => void;

type ErrorField<Values> = {
  [Field in keyof Values]: string | null extends Values[Field] ? Field : never;
}[keyof Values] &
  string;

interface LoadOptions<Values> {
  /** Values to set when the request starts. */
  before?: Partial<Values>;
  /** Values to set when the request has succeeded or failed. */
  after?: Partial<Values>;
  /** Values to set only when the request has failed. */
  onFailure?: Partial<Values>;
  errorText?: (error: unknown) => string | Promise<string>;
}

/** A store for data of the signed-in person, which loads from the engine when a screen needs it. */
export interface DataStore<Values extends object> extends Store<Values> {
  /**
   * Returns a `set` function for the response of a request that starts now. The function does
   * nothing after the store was reset, so that a late response cannot bring back the data of the
   * last person. With a topic, it also does nothing once a later request on the same topic has
   * started.
   */
  beginWrite(topic?: string): Write<Values>;
  /** Never rejects. A failure sets the error field and keeps the last data. */
  load<Loaded extends Partial<Values>>(
    errorField: ErrorField<Values>,
    read: () => Promise<Loaded>,
    options?: LoadOptions<Values>,
  ): Promise<Loaded | null>;
  reset(): void;
}

export function createDataStore<Values extends object>(initial: Values): DataStore<Values> {
  const store = createStore(initial);
  const calls = new Map<string, number>();
  let resetCount = 0;

  function beginWrite(topic?: string): Write<Values> {
    const startResetCount = resetCount;
    const call = topic === undefined ? undefined : (calls.get(topic) ?? 0) + 1;
    if (topic !== undefined && call !== undefined) calls.set(topic, call);
    return (change) => {
      const isLatest = topic === undefined || calls.get(topic) === call;
      if (startResetCount !== resetCount || !isLatest) return;
      // Requests that are still running may return data from before this change, so their
      // responses are ignored.
      if (topic === undefined) for (const field in change) beginWrite(field);
      store.set(change);
    };
  }

  return {
    ...store,
    beginWrite,
    async load(errorField, read, options = {}) {
      const { before, after, onFailure, errorText = describeError } = options;
      const write = beginWrite(errorField);
      if (before) write(before);
      try {
        const loaded = await read();
        write({ ...loaded, ...after, [errorField]: null });
        return loaded;
      } catch (error) {
        const text = await errorText(error);
        write({ ...onFailure, ...after, [errorField]: text } as Partial<Values>);
        return null;
      }
    },
    reset() {
      resetCount += 1;
      store.set(initial);
    },
  };
}
