import { release } from './release';

const minute = 60_000;

/** Lets the shell open without a network, and tells an open page when a new release is there. */
async function register(workers: ServiceWorkerContainer): Promise<void> {
  // A first visit gets its worker late and is not older than that.
  let isControlled = workers.controller !== null;
  workers.addEventListener('controllerchange', () => {
    if (isControlled) release.set({ isNewReady: true });
    isControlled = true;
  });
  try {
    const registration = await workers.register('/sw.js', { scope: '/', updateViaCache: 'none' });
    registration.waiting?.postMessage({ type: 'SKIP_WAITING' });
    const update = () => registration.update().catch(() => {});
    await update();
    // A page may stay open for days.
    let lastAt = Date.now();
    document.addEventListener('visibilitychange', () => {
      if (document.hidden || Date.now() - lastAt < minute) return;
      lastAt = Date.now();
      void update();
    });
    // What was not opened yet opens without a network, too. It waits until all else is loaded.
    setTimeout(() => registration.active?.postMessage({ type: 'KEEP_SHELL' }), minute);
  } catch {
    // The client works without the offline shell.
  }
}

export function registerServiceWorker(): void {
  const workers = window.navigator.serviceWorker;
  if (!workers) return;
  if (document.readyState === 'complete') register(workers);
  else window.addEventListener('load', () => register(workers), { once: true });
}
