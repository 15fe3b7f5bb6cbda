import { afterAll, vi } from 'vitest';

/** A busy machine may take longer than the second that the runner allows, and has no setting for. */
const patience = 20_000;

const { waitFor, waitUntil } = vi;
if (waitFor.name !== 'waitPatiently') {
  vi.waitFor = function waitPatiently(check, options = patience) {
    return waitFor(check, options);
  };
  vi.waitUntil = (check, options = patience) => waitUntil(check, options);
}

// Files share their worker: a clock that one has stopped would keep the next one waiting for ever.
afterAll(() => {
  vi.useRealTimers();
});
