import type { Message, Send } from '../message';
import type { AppMemory } from './appMemory';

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

interface PendingRequest {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** State that the client stores on the user's device. */
export function createClientState(send: Send): State {
  const pending = new Map<unknown, PendingRequest>();
  // After a reload the app may still receive responses to its earlier requests. The id of the run
  // keeps them apart.
  const runId = Math.random().toString(36).slice(2);
  let count = 0;
  const ask = (op: string, key?: string, value?: unknown) =>
    new Promise((resolve, reject) => {
      count += 1;
      const reqId = `${runId}-${count}`;
      if (send({ type: 'tolva-canvas:state-req', reqId, op, key, value })) {
        pending.set(reqId, { resolve, reject });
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
      const question = pending.get(reqId);
      pending.delete(reqId);
      if (ok) question?.resolve(value);
      else question?.reject(new Error(String(error)));
    },
  };
}

/** State that lives as long as the app's frame. */
export function createLocalState({ state: values, persist }: AppMemory): State {
  return {
    forApp: {
      get: async (key) => values.get(key) ?? null,
      async set(key, value) {
        if (value === undefined) values.delete(key);
        else values.set(key, value);
        persist();
        return null;
      },
      keys: async () => [...values.keys()],
      async clear() {
        values.clear();
        persist();
        return null;
      },
    },
    settle() {},
  };
}
