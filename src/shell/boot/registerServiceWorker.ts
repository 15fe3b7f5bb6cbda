/** Lets the shell open without a network, and moves an open page onto a new release once. */
async function register(workers: ServiceWorkerContainer): Promise<void> {
  // A first visit gets its worker late and has nothing to reload for.
  const wasControlled = workers.controller !== null;
  let hasReloaded = false;
  workers.addEventListener('controllerchange', () => {
    if (!wasControlled || hasReloaded) return;
    hasReloaded = true;
    window.location.reload();
  });
  try {
    const registration = await workers.register('/sw.js', { scope: '/', updateViaCache: 'none' });
    registration.waiting?.postMessage({ type: 'SKIP_WAITING' });
    await registration.update();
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
