import { release } from './release';

const second = 1000;
const minute = 60 * second;

function whenInstalled(worker: ServiceWorker): Promise<void> {
  return new Promise((resolve, reject) => {
    worker.addEventListener('statechange', () => {
      if (worker.state === 'redundant') reject(new Error('The worker was not installed.'));
      else resolve();
    });
  });
}

/** A server that restarts or a busy computer can fail the worker; browsers try it only once. */
async function install(workers: ServiceWorkerContainer): Promise<ServiceWorkerRegistration> {
  for (let pause = second; ; pause *= 2) {
    try {
      const registration = await workers.register('/sw.js', { scope: '/', updateViaCache: 'none' });
      if (registration.installing) await whenInstalled(registration.installing);
      return registration;
    } catch {
      // The client works without the offline shell meanwhile.
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}

/** Whether the newest worker keeps another page than this one, which may have come after it. */
async function isOutdated(): Promise<boolean> {
  const entry = document.querySelector('script[type=module][src]')?.getAttribute('src');
  // The files of the worker before it are still there; its own came last.
  const cacheName = (await caches.keys()).at(-1) ?? '';
  const kept = await caches.match('/index.html', { cacheName });
  return !entry || !kept || !(await kept.text()).includes(entry);
}

/** Lets the shell open without a network, and tells an open page when a new release is there. */
async function register(workers: ServiceWorkerContainer): Promise<void> {
  // A first visit gets its worker late and is not older than that.
  let isControlled = workers.controller !== null;
  workers.addEventListener('controllerchange', async () => {
    const isUpdate = isControlled;
    isControlled = true;
    if (isUpdate && (await isOutdated().catch(() => true))) release.set({ isNewReady: true });
  });
  const registration = await install(workers);
  const takeOver = () => registration.waiting?.postMessage({ type: 'SKIP_WAITING' });
  takeOver();
  registration.addEventListener('updatefound', () => {
    // One that fails is tried again with the next update.
    if (registration.installing) whenInstalled(registration.installing).then(takeOver, () => {});
  });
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
}

export function registerServiceWorker(): void {
  const workers = window.navigator.serviceWorker;
  if (!workers) return;
  if (document.readyState === 'complete') register(workers);
  else window.addEventListener('load', () => register(workers), { once: true });
}
