import { validateTolvaServerOrigin } from '../server/serverOrigin';

export interface PairingTarget {
  /** The server in the link. Null for a code without a link, which is for the current server. */
  serverOrigin: string | null;
  code: string;
}

/** Parses a pasted code or link, or the link that opened the app. */
export function parsePairingLinkInput(input: unknown): PairingTarget | null {
  const text = String(input ?? '').trim();
  if (/^[A-Za-z0-9_-]{6,128}$/.test(text)) return { serverOrigin: null, code: text };
  if (!URL.canParse(text)) return null;
  const { protocol, origin, hash, searchParams: query } = new URL(text);
  const fragment = new URLSearchParams(hash.slice(1));
  const code = (fragment.get('code') ?? query.get('code'))?.trim();
  if (!code) return null;
  if (protocol === 'https:') {
    return { serverOrigin: validateTolvaServerOrigin(origin).origin, code };
  }
  if (protocol !== 'tolva:') {
    throw new Error('ERR_CLEARTEXT_FORBIDDEN: Pairing links must use https:// or tolva://.');
  }
  const serverOrigin = query.get('origin') ?? fragment.get('origin');
  return {
    serverOrigin: serverOrigin === null ? null : validateTolvaServerOrigin(serverOrigin).origin,
    code,
  };
}

/**
 * Removes the pairing code from the page's address, so that it is not saved in the browser
 * history. Returns the code.
 */
export function scrubLocationPairingHash(): string | null {
  const { pathname, search, hash } = window.location;
  const [query, fragment] = [new URLSearchParams(search), new URLSearchParams(hash.slice(1))];
  const code = fragment.get('code') ?? query.get('code');
  if (code === null) return null;
  query.delete('code');
  fragment.delete('code');
  const [newQuery, newFragment] = [query.toString(), fragment.toString()];
  const address = pathname + (newQuery && `?${newQuery}`) + (newFragment && `#${newFragment}`);
  try {
    window.history.replaceState(window.history.state, '', address);
  } catch {
    return null;
  }
  return code.trim() || null;
}
