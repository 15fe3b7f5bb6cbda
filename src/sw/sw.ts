import { chooseStrategy, type WorkerScope } from './routes';
import {
  cacheFirst,
  cacheShellFiles,
  deleteOldCaches,
  networkFirstNavigation,
  precache,
  staleWhileRevalidate,
} from './shellCache';

// TypeScript's DOM library has no types for service workers. These are the parts that this file
// uses.
interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface InstallEvent extends ExtendableEvent {
  /** Only Chromium supports it. */
  addRoutes?(rule: { condition: { requestMode: RequestMode }; source: string }): Promise<void>;
}
interface FetchEvent extends ExtendableEvent {
  request: Request;
  respondWith(answer: Promise<Response>): void;
}
interface NotificationEvent extends ExtendableEvent {
  notification: Notification;
}
interface Page {
  focus(): Promise<unknown>;
  postMessage(message: object): void;
}
interface ShellWorker {
  registration?: { scope: string };
  location: Location;
  clients: {
    claim(): Promise<void>;
    matchAll(wanted: { type: 'window' }): Promise<Page[]>;
    openWindow(url: string): Promise<unknown>;
  };
  skipWaiting(): Promise<void>;
  addEventListener(type: 'install', listener: (event: InstallEvent) => void): void;
  addEventListener(type: 'activate', listener: (event: ExtendableEvent) => void): void;
  addEventListener(type: 'fetch', listener: (event: FetchEvent) => void): void;
  addEventListener(type: 'notificationclick', listener: (event: NotificationEvent) => void): void;
  addEventListener(
    type: 'message',
    listener: (event: MessageEvent & ExtendableEvent) => void,
  ): void;
}

const worker = self as unknown as ShellWorker;
const workerScope: WorkerScope = {
  scope: worker.registration?.scope ?? new URL('./', worker.location.href).href,
};

/**
 * Chromium may send a navigation to a worker that it has just replaced, and then wait forever.
 * This rule also sends navigations to the network, and the first response wins.
 */
async function raceNavigationWithNetwork(event: InstallEvent): Promise<void> {
  const condition = { requestMode: 'navigate' } as const;
  try {
    await event.addRoutes?.({ condition, source: 'race-network-and-fetch-handler' });
  } catch {
    // Older versions of Chromium do not support this source.
  }
}

// There is no `skipWaiting` here. The page sends a message when the new worker may take control.
worker.addEventListener('install', (event) => {
  event.waitUntil(Promise.all([raceNavigationWithNetwork(event), precache(workerScope)]));
});

worker.addEventListener('activate', (event) => {
  event.waitUntil(deleteOldCaches(workerScope).then(() => worker.clients.claim()));
});

worker.addEventListener('fetch', (event) => {
  const { request } = event;
  const keepAlive = (work: Promise<unknown>) => event.waitUntil(work);
  switch (chooseStrategy(request, workerScope)) {
    case 'navigation':
      return event.respondWith(networkFirstNavigation(request, workerScope, keepAlive));
    case 'cache-first':
      return event.respondWith(cacheFirst(request, keepAlive));
    case 'revalidate':
      return event.respondWith(staleWhileRevalidate(request, keepAlive));
  }
});

worker.addEventListener('notificationclick', (event) => {
  event.notification.close();
  const { botId, threadId } = event.notification.data;
  const show = async () => {
    const [page] = await worker.clients.matchAll({ type: 'window' });
    page?.postMessage({ type: 'OPEN_CHAT', botId, threadId });
    const link = `${workerScope.scope}?${new URLSearchParams({ bot: botId, thread: threadId })}`;
    await (page ? page.focus() : worker.clients.openWindow(link));
  };
  event.waitUntil(show());
});

worker.addEventListener('message', (event) => {
  if (event.data?.type === 'SKIP_WAITING') worker.skipWaiting();
  if (event.data?.type === 'KEEP_SHELL') event.waitUntil(cacheShellFiles(workerScope));
});
