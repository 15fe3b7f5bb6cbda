import { afterAll, afterEach, vi } from 'vitest';
import { TestChannel } from './testChannel';

Object.assign(globalThis, { BroadcastChannel: TestChannel });

// Many test files run in the same page, one after the other. Each file finds the page empty and
// leaves it empty.
if ('document' in globalThis) {
  localStorage.clear();
  sessionStorage.clear();
  history.replaceState(null, '', '/');
  const root = document.documentElement;
  for (const name of root.getAttributeNames()) root.removeAttribute(name);
  Reflect.deleteProperty(root, 'clientWidth');
  for (const [side, value] of Object.entries({ innerWidth: 1024, innerHeight: 768 })) {
    Object.defineProperty(window, side, { value, configurable: true, writable: true });
  }
  afterEach(() => document.body.replaceChildren());

  const { addEventListener } = window;
  const listening: Parameters<typeof addEventListener>[] = [];
  window.addEventListener = (...listener: Parameters<typeof addEventListener>) => {
    listening.push(listener);
    addEventListener(...listener);
  };
  afterAll(() => {
    for (const listener of listening) window.removeEventListener(...listener);
    window.addEventListener = addEventListener;
  });
}

// Resets all modules, because the next file must not depend on what this one has loaded. Waits
// for running imports first, because an interrupted import would stay broken in the next file.
afterAll(async () => {
  await vi.dynamicImportSettled();
  vi.resetModules();
});
