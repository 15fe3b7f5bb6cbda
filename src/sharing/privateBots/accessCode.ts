import { decodeUrlPart } from '../../engine/decodeUrlPart';
import { newUuid } from '../../engine/newUuid';

/** The client rejects longer codes without a request. */
const MAX_CODE_BYTES = 256;
const MAX_RETRY_SECONDS = 3600;
const DEFAULT_RETRY_SECONDS = 30;

interface AccessCode {
  /** Empty if the text is not a code. */
  code: string;
  kind: 'tlv' | 'bot_token' | 'room' | 'unknown';
}

const unknown: AccessCode = { code: '', kind: 'unknown' };

/**
 * Returns the path of a pasted link, with or without "https://", or null if the text is not a
 * link.
 */
function getPath(text: string): string | null {
  if (text.startsWith('/')) return text;
  const isHost = /^[a-z0-9.-]+\.[a-z]{2,}(:\d+)?\//i.test(text);
  const link = isHost ? `https://${text}` : text;
  return /^https?:\/\//i.test(link) && URL.canParse(link) ? new URL(link).pathname : null;
}

/** Parses a typed or pasted text: a code, a token, or a link that contains one. */
export function parseAccessCode(input: string): AccessCode {
  let text = input
    .trim()
    .replace(/^["'«“]+|["'»”]+$/g, '')
    .trim();
  const path = getPath(text);
  if (path !== null) {
    const [, route, segment = ''] = /^\/(i|invite\/bot|g)\/([^/?#\s]+)/.exec(path) ?? [];
    if (!route) return unknown;
    text = decodeUrlPart(segment).trim();
    if (route === 'g') return text ? { code: `/g/${text}`, kind: 'room' } : unknown;
  }
  if (/^TLV-[A-Z0-9]{4}-[A-Z0-9]{2,8}$/i.test(text))
    return { code: text.toUpperCase(), kind: 'tlv' };
  return /^[\w-]{6,}$/.test(text) ? { code: text, kind: 'bot_token' } : unknown;
}

export const isCodeTooLong = (code: string): boolean =>
  new TextEncoder().encode(code).length > MAX_CODE_BYTES;

/** Parses the value of a `Retry-After` header. */
export function retryAfterSeconds(header: string | null, now = Date.now()): number {
  if (!header) return DEFAULT_RETRY_SECONDS;
  const seconds = Number(header);
  if (seconds >= 0) return Math.min(Math.ceil(seconds), MAX_RETRY_SECONDS);
  const date = Date.parse(header);
  if (Number.isNaN(date)) return DEFAULT_RETRY_SECONDS;
  return Math.max(1, Math.min(Math.ceil((date - now) / 1000), MAX_RETRY_SECONDS));
}

export interface ActivationClaim {
  code: string;
  catalogBotId: string;
  claimId: string;
}

/**
 * Returns the data of an attempt to activate a code. Another attempt with the same code keeps its
 * id, so that the engine activates the code only once.
 */
export function reuseClaim(
  last: ActivationClaim | null,
  code: string,
  catalogBotId = '',
): ActivationClaim {
  if (last?.code === code && last.catalogBotId === catalogBotId) return last;
  return { code, catalogBotId, claimId: `clm_${newUuid()}` };
}

/** Returns the path only if it stays on this site. This prevents redirects to foreign sites. */
export const safeRedirectPath = (path: string | null): string | null =>
  path && /^\/(?!\/)[^\\\s]*$/.test(path) ? path : null;
