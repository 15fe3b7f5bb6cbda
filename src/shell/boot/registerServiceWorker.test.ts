// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { release } from '../../engine/loading/newRelease';
import { registerServiceWorker } from './registerServiceWorker';

// The first test installs fake timers and its own navigator. The second one waits with real
// timers, so both must be undone.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Returns a worker that is installing and then changes to this state. */
function createInstallingWorker(state: ServiceWorkerState): ServiceWorker {
  const worker = Object.assign(new EventTarget(), { state: 'installing' });
  // The change comes from a timer, so that whenInstalled can attach its listener first. An event
  // sent at once would be missed, and its promise would never settle.
  setTimeout(() => {
    worker.state = state;
    worker.dispatchEvent(new Event('statechange'));
  });
  return worker as unknown as ServiceWorker;
}

/**
 * An EventTarget, because the code under test listens for `updatefound`. Without `installing` in
 * `more`, the installation counts as finished at once.
 */
const registrationWith = (more: object) =>
  Object.assign(new EventTarget(), {
    active: null,
    waiting: null,
    update: vi.fn(async () => {}),
    ...more,
  });

it('retries until the service worker is installed, then checks for updates', async () => {
  vi.useFakeTimers();
  const installed = registrationWith({});
  const register = vi
    .fn()
    .mockRejectedValueOnce(new TypeError('A bad HTTP response code (503) was received.'))
    .mockImplementationOnce(async () =>
      registrationWith({ installing: createInstallingWorker('redundant') }),
    )
    .mockImplementation(async () =>
      Object.assign(installed, { installing: createInstallingWorker('installed') }),
    );
  vi.stubGlobal('navigator', {
    serviceWorker: Object.assign(new EventTarget(), { controller: null, register }),
  });

  registerServiceWorker();
  // The first attempt fails at 0 ms and the second follows after 1000 ms. Its worker becomes
  // redundant, so the next delay is 2000 ms and the third attempt comes at about 3000 ms. At 2500
  // ms there are thus two calls.
  await vi.advanceTimersByTimeAsync(2500);
  expect(register).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(60_000);
  // A minute later there are still only three calls, so a successful installation ends the loop.
  expect(register).toHaveBeenCalledTimes(3);
  expect(installed.update).toHaveBeenCalledOnce();
});

it.each([
  ['is older than the new release', '/assets/new.js', true],
  ['already belongs to the new release', '/assets/old.js', false],
])('offers a reload only to a page that %s', async (_, published, isOffered) => {
  document.head.innerHTML = '<script type="module" src="/assets/old.js"></script>';
  const waiting = { postMessage: vi.fn() };
  const registration = registrationWith({ active: {}, waiting });
  // The controller is set from the start, so the later change of controller counts as an update
  // and not as a first visit.
  const workers = Object.assign(new EventTarget(), {
    controller: { postMessage: vi.fn() },
    register: async () => registration,
  });
  vi.stubGlobal('navigator', { serviceWorker: workers });
  const match = vi.fn(async () => ({
    text: async () => `<script type="module" src="${published}">`,
  }));
  vi.stubGlobal('caches', { keys: async () => ['newest'], match });
  // The store is shared by both rows. The first one leaves it true, which would fail the second.
  release.set({ isNewReady: false });

  registerServiceWorker();
  await vi.waitFor(() =>
    expect(waiting.postMessage).toHaveBeenCalledWith({ type: 'SKIP_WAITING' }),
  );
  // The fake worker does not take over by itself. The listener exists by now, because it is added
  // before the installation begins.
  workers.dispatchEvent(new Event('controllerchange'));
  await vi.waitFor(() => expect(match).toHaveBeenCalled());
  expect(workers.controller.postMessage).toHaveBeenCalledWith({ type: 'KEEP_SHELL' });
  // After the cache lookup the page text must still be read and compared. One timer turn lets
  // those promises finish; the row that expects false has no change to wait for.
  await new Promise((resolve) => setTimeout(resolve));
  expect(release.get().isNewReady).toBe(isOffered);
});
