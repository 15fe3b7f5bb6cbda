import type { Message, Send } from '../message';
import type { Memory } from './memory';

interface AppState {
  get(key: string): Promise<unknown>;
  set(key: string, value?: unknown): Promise<unknown>;
  keys(): Promise<unknown>;
  clear(): Promise<unknown>;
}

interface State {
  forApp: AppState;
  settle(answer: Message): void;
}

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** State that the client keeps on the user's device. */
export function createState(send: Send): State {
  const waiting = new Map<unknown, Waiting>();
  // An app that loads itself anew must not take the answers to its former questions for its own.
  const run = Math.random().toString(36).slice(2);
  let count = 0;
  const ask = (op: string, key?: string, value?: unknown) =>
    new Promise((resolve, reject) => {
      count += 1;
      const reqId = `${run}-${count}`;
      if (send({ type: 'tolva-canvas:state-req', reqId, op, key, value })) {
        waiting.set(reqId, { resolve, reject });
      } else {
        reject(new Error('not-json'));
      }
    });
  return {
    forApp: {
      get: (key) => ask('get', key),
      set: (key, value) => ask('set', key, value),
      keys: () => ask('keys'),
      clear: () => ask('clear'),
    },
    settle({ reqId, ok, value, error }) {
      const question = waiting.get(reqId);
      waiting.delete(reqId);
      if (ok) question?.resolve(value);
      else question?.reject(new Error(String(error)));
    },
  };
}

/** State that lives as long as the app's frame. */
export function createOwnState({ state: values, hold }: Memory): State {
  return {
    forApp: {
      get: async (key) => values.get(key) ?? null,
      async set(key, value) {
        if (value === undefined) values.delete(key);
        else values.set(key, value);
        hold();
        return null;
      },
      keys: async () => [...values.keys()],
      async clear() {
        values.clear();
        hold();
        return null;
      },
    },
    settle() {},
  };
}
