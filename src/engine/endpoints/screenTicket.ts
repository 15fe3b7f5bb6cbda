/**
 * Prefix of a ticket, which opens one WebSocket to a screen. The ticket is sent as a subprotocol,
 * because URLs appear in logs.
 */
export const SCREEN_TICKET_PREFIX = 'tolva.ticket.';

const prefixes = ['tolva-c2-ticket.', SCREEN_TICKET_PREFIX];

export function normalizeScreenTicket(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const text = value.trim();
  const prefix = prefixes.find((one) => text.startsWith(one)) ?? '';
  const ticket = text.slice(prefix.length);
  return /^[\w.-]{8,512}$/.test(ticket) ? ticket : null;
}

export function screenSubprotocols(ticket: unknown): string[] {
  const known = normalizeScreenTicket(ticket);
  return known ? ['binary', SCREEN_TICKET_PREFIX + known] : ['binary'];
}

/** Forms on other sites cannot send these headers. This prevents CSRF. */
export const screenRequestHeaders = {
  'content-type': 'application/json',
  'x-tolva-live-screen': '1',
} as const;
