import { afterAll, vi } from 'vitest';

/**
 * The default timeout of `vi.waitFor` is one second, which is too short on a busy machine. Vitest
 * has no setting for it.
 */
const WAIT_TIMEOUT_MS = 20_000;

const { waitFor, waitUntil } = vi;
if (waitFor.name !== 'waitForLonger') {
  vi.waitFor = function waitForLonger(check, options = WAIT_TIMEOUT_MS) {
    return waitFor(check, options);
  };
  vi.waitUntil = (check, options = WAIT_TIMEOUT_MS) => waitUntil(check, options);
}

// Test files share a worker. Fake timers that one file leaves behind would block the next one, and it
// would already load its modules with stubbed globals.
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
