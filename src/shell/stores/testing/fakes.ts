import { vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { createStore } from '../../../engine/store';
import type { EngineState, EngineValues } from '../../engineState/types';

/** An engine client whose responses the test sets for each call. */
export function fakeClient() {
  const calls = new Map<string, ReturnType<typeof vi.fn>>();
  // Requests that a test has not set up resolve to an empty object instead of reaching a network.
  const api = Object.assign(new EngineClient(), { request: async () => ({}) });
  const method = (name: string) => {
    // The same name gives the same mock, so a test can set an answer first and check the calls
    // later.
    const known = calls.get(name) ?? vi.fn(async () => ({}));
    calls.set(name, known);
    mockEngineCalls(api, { [name]: known });
    return known;
  };
  return { api, method };
}

export function fakeEngine(values: Partial<EngineValues> = {}) {
  const state = createStore(values as EngineValues);
  const engine = {
    get: state.get,
    subscribe: state.subscribe,
    authLost577: vi.fn(),
    refreshAll: vi.fn(async () => {}),
    refreshBots: vi.fn(async () => []),
    refreshSurfaceStatus: vi.fn(async () => true),
    setNotice: vi.fn(),
  };
  // `state` goes to the code under test, while the spread exposes the same mocks to the test for
  // its checks.
  return { ...engine, set: state.set, state: engine as unknown as EngineState };
}

/** A promise that the test settles. */
export function pending<Value>() {
  // The placeholders satisfy the compiler. The promise runs its callback immediately, so both are
  // replaced before the return.
  let resolve: (value: Value) => void = () => {};
  let reject: (error: unknown) => void = () => {};
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue;
    reject = onError;
  });
  return { promise, resolve, reject };
}
