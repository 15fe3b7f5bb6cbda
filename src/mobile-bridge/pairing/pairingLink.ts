import { validateTolvaServerOrigin } from '../server/origin';

export interface PairingTarget {
  /** Null for the server in use. */
  serverOrigin: string | null;
  code: string;
}

/** Reads what a person has pasted, or the link that has opened the app. */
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
  const named = query.get('origin') ?? fragment.get('origin');
  return { serverOrigin: named === null ? null : validateTolvaServerOrigin(named).origin, code };
}

/** Takes the code out of the page's address, so that it stays in no history. */
export function scrubLocationPairingHash(): string | null {
  const { pathname, search, hash } = window.location;
  const [query, fragment] = [new URLSearchParams(search), new URLSearchParams(hash.slice(1))];
  const code = fragment.get('code') ?? query.get('code');
  if (code === null) return null;
  query.delete('code');
  fragment.delete('code');
  const [rest, mark] = [query.toString(), fragment.toString()];
  const address = pathname + (rest && `?${rest}`) + (mark && `#${mark}`);
  try {
    window.history.replaceState(window.history.state, '', address);
  } catch {
    return null;
  }
  return code.trim() || null;
}
