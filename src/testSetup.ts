import { cleanup, configure } from '@testing-library/react';
import { afterAll, afterEach, vi } from 'vitest';

// Parts that load on demand take their time on a busy machine.
configure({ asyncUtilTimeout: 20_000 });

// Many files run in one page, one after the other: each finds it empty, and leaves it so.
localStorage.clear();
sessionStorage.clear();
history.replaceState(null, '', '/');
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  document.body.replaceChildren();
});

// What breaks off half loaded would be broken for the next file too.
afterAll(() => vi.dynamicImportSettled());
