import { screenSubprotocols } from '../../engine/endpoints/screenTicket';
import { isLoopbackHost } from '../../engine/hosts';

type PageLocation = Pick<Location, 'href' | 'origin' | 'protocol' | 'hostname'>;

/**
 * Returns the WebSocket URL of a screen. Allows only the page's own origin, and unencrypted
 * connections only on this computer.
 */
export function screenSocketUrl(path: string, page: PageLocation = window.location): string {
  const url = new URL(path, page.href);
  const { origin, username, password, search, hash } = url;
  if (origin !== page.origin || username || password || search || hash) {
    throw new Error('invalid_response');
  }
  const isSecure = page.protocol === 'https:';
  if (!isSecure && !isLoopbackHost(page.hostname)) throw new Error('tls_required');
  url.protocol = isSecure ? 'wss:' : 'ws:';
  return url.href;
}

export function openScreenSocket(path: string, ticket: string | null): WebSocket {
  const socket = new WebSocket(screenSocketUrl(path), screenSubprotocols(ticket));
  socket.binaryType = 'arraybuffer';
  return socket;
}
