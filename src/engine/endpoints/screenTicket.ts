/** Opens one socket to a screen. It travels as a subprotocol, never in an address or a log. */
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

/** Asks for something about a screen in a way that no form of another page can. */
export const screenRequestHeaders = {
  'content-type': 'application/json',
  'x-tolva-live-screen': '1',
} as const;
