import type { StreamAddress } from './streamTicket';

/**
 * Leads the sockets of the engine to the paired server. A socket opens at once and carries no
 * header, so its ticket has to be there before: it is fetched with the answer that offers a socket.
 */
export function leadSocketsToServer(PageWebSocket: typeof WebSocket, addressOf: StreamAddress) {
  let next: string | null = null;

  function lead(address: string | URL): string | URL {
    const { host, pathname } = new URL(address, window.location.href);
    if (next === null || host !== window.location.host || !pathname.startsWith('/api/')) {
      return address;
    }
    const there = new URL(next);
    next = null;
    there.protocol = 'wss:';
    there.pathname = pathname;
    return there.href;
  }

  return {
    // The viewer of screens takes no socket of a class of its own.
    WebSocket: new Proxy(PageWebSocket, {
      construct: (Socket, [address, protocols]) => new Socket(lead(address), protocols),
    }),
    async prepare(): Promise<void> {
      next = await addressOf('/api/').catch(() => null);
    },
  };
}
