import {
  findNewRelease,
  isOtherRelease,
  watchMissingFiles,
} from '../../engine/loading/findNewRelease';
import { release } from '../../engine/loading/newRelease';

const second = 1000;
const minute = 60 * second;

function whenInstalled(worker: ServiceWorker): Promise<void> {
  return new Promise((resolve, reject) => {
    worker.addEventListener('statechange', () => {
      if (worker.state === 'redundant')
        reject(new Error('The service worker could not be installed.'));
      else resolve();
    });
  });
}

/**
 * Registers the service worker, and retries with growing delays. A restarting server or a busy
 * computer can make the registration fail, and browsers try it only once.
 */
async function install(workers: ServiceWorkerContainer): Promise<ServiceWorkerRegistration> {
  for (let delay = second; ; delay *= 2) {
    try {
      const registration = await workers.register('/sw.js', { scope: '/', updateViaCache: 'none' });
      if (registration.installing) await whenInstalled(registration.installing);
      return registration;
    } catch {
      // The client works without the service worker meanwhile.
      await new Promise((resolve) => setTimeout(resolve, delay));
    }
  }
}

/**
 * Returns true if the newest worker caches another release than the one this page runs. The page
 * may have loaded the new release before the worker took control.
 */
async function isOutdated(): Promise<boolean> {
  // The caches of older workers may still exist. The newest worker's cache is the last one.
  const cacheName = (await caches.keys()).at(-1) ?? '';
  const cachedPage = await caches.match('/index.html', { cacheName });
  // While there was no space for the new release, its cache contains no page.
  return cachedPage ? isOtherRelease(await cachedPage.text()) : findNewRelease();
}

/** Caches the rest of the client for offline use. */
const cacheAllFiles = (worker: ServiceWorker | null) => worker?.postMessage({ type: 'KEEP_SHELL' });

/** Enables offline use, and reports a new release that was installed while the page is open. */
async function register(workers: ServiceWorkerContainer): Promise<void> {
  // On a first visit the worker takes control after the page has loaded. That is not an update.
  let isControlled = workers.controller !== null;
  workers.addEventListener('controllerchange', async () => {
    const isUpdate = isControlled;
    isControlled = true;
    cacheAllFiles(workers.controller);
    if (isUpdate && (await isOutdated().catch(() => true))) release.set({ isNewReady: true });
  });
  const registration = await install(workers);
  const takeOver = () => registration.waiting?.postMessage({ type: 'SKIP_WAITING' });
  takeOver();
  registration.addEventListener('updatefound', () => {
    // A failed installation is retried with the next update.
    if (registration.installing) whenInstalled(registration.installing).then(takeOver, () => {});
  });
  const update = () => registration.update().catch(() => {});
  await update();
  // By now the page itself has loaded. A new worker caches the files when it takes control.
  if (!registration.installing && !registration.waiting) cacheAllFiles(registration.active);
  // A page may stay open for days, so it checks for updates when it becomes visible.
  let lastAt = Date.now();
  document.addEventListener('visibilitychange', () => {
    if (document.hidden || Date.now() - lastAt < minute) return;
    lastAt = Date.now();
    void update();
  });
}

export function registerServiceWorker(): void {
  watchMissingFiles();
  const workers = window.navigator.serviceWorker;
  if (!workers) return;
  if (document.readyState === 'complete') register(workers);
  else window.addEventListener('load', () => register(workers), { once: true });
}
