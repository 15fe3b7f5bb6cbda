import { chooseStrategy, type Place } from './routes';
import {
  cacheFirst,
  deleteOldCaches,
  keepShell,
  networkFirstNavigation,
  precache,
  staleWhileRevalidate,
} from './shellCache';

// The DOM's types know no worker; these are the parts of it that are used here.
interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface InstallEvent extends ExtendableEvent {
  /** Only Chromium has it. */
  addRoutes?(rule: { condition: { requestMode: RequestMode }; source: string }): Promise<void>;
}
interface FetchEvent extends ExtendableEvent {
  request: Request;
  respondWith(answer: Promise<Response>): void;
}
interface NotificationEvent extends ExtendableEvent {
  notification: Notification;
}
interface ShellWorker {
  registration?: { scope: string };
  location: Location;
  clients: {
    claim(): Promise<void>;
    matchAll(wanted: { type: 'window' }): Promise<{ focus(): Promise<unknown> }[]>;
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
const place: Place = {
  scope: worker.registration?.scope ?? new URL('./', worker.location.href).href,
};

/**
 * Chromium may ask for a page at a worker that it has just ended for a newer one, and waits for its
 * answer for ever. So it asks the network as well, and takes what comes first.
 */
async function openPagesInAnyCase(event: InstallEvent): Promise<void> {
  const condition = { requestMode: 'navigate' } as const;
  try {
    await event.addRoutes?.({ condition, source: 'race-network-and-fetch-handler' });
  } catch {
    // Earlier versions know only some of the sources.
  }
}

// The page that has asked for the new worker lets it take over, as soon as it stands itself.
worker.addEventListener('install', (event) => {
  event.waitUntil(Promise.all([openPagesInAnyCase(event), precache(place)]));
});

worker.addEventListener('activate', (event) => {
  event.waitUntil(deleteOldCaches().then(() => worker.clients.claim()));
});

worker.addEventListener('fetch', (event) => {
  const { request } = event;
  const keepAlive = (work: Promise<unknown>) => event.waitUntil(work);
  switch (chooseStrategy(request, place)) {
    case 'navigation':
      return event.respondWith(networkFirstNavigation(request, place, keepAlive));
    case 'cache-first':
      return event.respondWith(cacheFirst(request, keepAlive));
    case 'revalidate':
      return event.respondWith(staleWhileRevalidate(request, keepAlive));
  }
});

worker.addEventListener('notificationclick', (event) => {
  event.notification.close();
  const show = async () => {
    const [page] = await worker.clients.matchAll({ type: 'window' });
    await (page ? page.focus() : worker.clients.openWindow(place.scope));
  };
  event.waitUntil(show());
});

worker.addEventListener('message', (event) => {
  if (event.data?.type === 'SKIP_WAITING') worker.skipWaiting();
  if (event.data?.type === 'KEEP_SHELL') event.waitUntil(keepShell(place));
});
