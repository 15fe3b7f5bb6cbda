import { afterEach } from 'vitest';

// Many files run in one page, one after the other: each finds it empty, and leaves it so.
if ('document' in globalThis) {
  localStorage.clear();
  sessionStorage.clear();
  history.replaceState(null, '', '/');
  afterEach(() => document.body.replaceChildren());
}
