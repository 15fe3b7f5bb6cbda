import { describeError } from '../../engine/describeError';
import { createStore, type Store } from '../../engine/store';

type Write<Values> = (change: Partial<Values>) => void;

type ErrorField<Values> = {
  [Field in keyof Values]: string | null extends Values[Field] ? Field : never;
}[keyof Values] &
  string;

interface LoadOptions<Values> {
  /** Written when the call begins, … */
  before?: Partial<Values>;
  /** … with its answer or failure, … */
  after?: Partial<Values>;
  /** … and with its failure only. */
  onFailure?: Partial<Values>;
  errorText?: (error: unknown) => string | Promise<string>;
}

/** Data of the person who is signed in, read from the engine when a screen asks. */
export interface DataStore<Values extends object> extends Store<Values> {
  /**
   * A `set` for the answer of a call that begins now. It does nothing once the store was emptied,
   * so that a late answer cannot bring back what the last person saw; with a topic it does nothing
   * either once a later call on the same topic has begun.
   */
  begin(topic?: string): Write<Values>;
  /** Never rejects: a failure fills the error field, and the last data stay. */
  load<Loaded extends Partial<Values>>(
    errorField: ErrorField<Values>,
    read: () => Promise<Loaded>,
    options?: LoadOptions<Values>,
  ): Promise<Loaded | null>;
  empty(): void;
}

export function createDataStore<Values extends object>(initial: Values): DataStore<Values> {
  const store = createStore(initial);
  const calls = new Map<string, number>();
  let emptied = 0;

  function begin(topic?: string): Write<Values> {
    const begunAt = emptied;
    const call = topic === undefined ? undefined : (calls.get(topic) ?? 0) + 1;
    if (topic !== undefined && call !== undefined) calls.set(topic, call);
    return (change) => {
      const isLatest = topic === undefined || calls.get(topic) === call;
      if (begunAt !== emptied || !isLatest) return;
      // What is still being loaded may be from before this change.
      if (topic === undefined) for (const field in change) begin(field);
      store.set(change);
    };
  }

  return {
    ...store,
    begin,
    async load(errorField, read, options = {}) {
      const { before, after, onFailure, errorText = describeError } = options;
      const write = begin(errorField);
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
    empty() {
      emptied += 1;
      store.set(initial);
    },
  };
}
