import { cleanup, configure } from '@testing-library/react';
import { afterEach, vi } from 'vitest';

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
