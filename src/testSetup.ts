import { cleanup, configure } from '@testing-library/react';
import { afterAll, afterEach, vi } from 'vitest';

// Parts that load on demand take their time on a busy machine.
configure({ asyncUtilTimeout: 20_000 });

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

// What breaks off half loaded would be broken for the next file too.
afterAll(() => vi.dynamicImportSettled());
