import { cleanup, configure } from '@testing-library/react';
import { afterEach, vi } from 'vitest';

// Code that loads on demand takes longer on a busy machine.
configure({ asyncUtilTimeout: 20_000 });

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});
