import { afterAll, afterEach, vi } from 'vitest';
import { TestChannel } from './testChannel';

Object.assign(globalThis, { BroadcastChannel: TestChannel });

// Many files run in one page, one after the other: each finds it empty, and leaves it so.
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

// What a module remembers is not for the next file, which may be another one each time. What breaks
// off half loaded would be broken there too.
afterAll(async () => {
  await vi.dynamicImportSettled();
  vi.resetModules();
});
