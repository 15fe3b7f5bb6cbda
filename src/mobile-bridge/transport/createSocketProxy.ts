import type { GetStreamUrl } from './createStreamUrl';

/**
 * Connects the engine's WebSockets to the paired server. A WebSocket opens immediately and cannot
 * send headers, so `prepare` fetches a ticket before the client opens the socket.
 */
export function createSocketProxy(PageWebSocket: typeof WebSocket, getStreamUrl: GetStreamUrl) {
  let nextUrl: string | null = null;

  function redirectToServer(address: string | URL): string | URL {
    const { host, pathname } = new URL(address, window.location.href);
    if (nextUrl === null || host !== window.location.host || !pathname.startsWith('/api/')) {
      return address;
    }
    const serverUrl = new URL(nextUrl);
    nextUrl = null;
    serverUrl.protocol = 'wss:';
    serverUrl.pathname = pathname;
    return serverUrl.href;
  }

  return {
    // A proxy, because the screen viewer does not accept a subclass of `WebSocket`.
    WebSocket: new Proxy(PageWebSocket, {
      construct: (Socket, [address, protocols]) => new Socket(redirectToServer(address), protocols),
    }),
    async prepare(): Promise<void> {
      nextUrl = await getStreamUrl('/api/').catch(() => null);
    },
  };
}
