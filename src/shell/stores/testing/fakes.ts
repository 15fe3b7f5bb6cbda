import { vi } from 'vitest';
import type { EngineClient } from '../../../engine/client/EngineClient';
import { createStore } from '../../../engine/store';
import type { EngineState, EngineValues } from '../../engineState/types';

/** An engine client whose every method waits for the test to say what it answers. */
export function fakeClient() {
  const methods = new Map<string, ReturnType<typeof vi.fn>>();
  const method = (name: keyof EngineClient) => {
    const known = methods.get(name) ?? vi.fn(async () => ({}));
    methods.set(name, known);
    return known;
  };
  const api = new Proxy({}, { get: (_, name) => method(name as keyof EngineClient) });
  return { api: api as EngineClient, method };
}

export function fakeEngine(values: Partial<EngineValues> = {}) {
  const state = createStore(values as EngineValues);
  const engine = {
    get: state.get,
    subscribe: state.subscribe,
    authLost577: vi.fn(),
    refreshAll: vi.fn(async () => {}),
    setNotice: vi.fn(),
  };
  return { ...engine, set: state.set, state: engine as unknown as EngineState };
}

/** A promise that the test settles. */
export function pending<Value>() {
  let resolve: (value: Value) => void = () => {};
  let reject: (error: unknown) => void = () => {};
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue;
    reject = onError;
  });
  return { promise, resolve, reject };
}
