import { decodeUrlPart } from '../../engine/decodeUrlPart';
import { randomId } from '../../engine/sharingFetch';

/** Longer ones are refused unseen. */
const MOST_BYTES = 256;
const LONGEST_WAIT = 3600;
const USUAL_WAIT = 30;

interface AccessCode {
  /** Empty for what is no code. */
  code: string;
  kind: 'tlv' | 'bot_token' | 'room' | 'unknown';
}

const unknown: AccessCode = { code: '', kind: 'unknown' };

/** The path of a pasted link, also of one without its scheme. */
function pathOf(text: string): string | null {
  if (text.startsWith('/')) return text;
  const isHost = /^[a-z0-9.-]+\.[a-z]{2,}(:\d+)?\//i.test(text);
  const link = isHost ? `https://${text}` : text;
  return /^https?:\/\//i.test(link) && URL.canParse(link) ? new URL(link).pathname : null;
}

/** What a person typed or pasted: a code, a token or a link with one of them. */
export function parseAccessCode(input: string): AccessCode {
  let text = input
    .trim()
    .replace(/^["'«“]+|["'»”]+$/g, '')
    .trim();
  const path = pathOf(text);
  if (path !== null) {
    const [, place, segment = ''] = /^\/(i|invite\/bot|g)\/([^/?#\s]+)/.exec(path) ?? [];
    if (!place) return unknown;
    text = decodeUrlPart(segment).trim();
    if (place === 'g') return text ? { code: `/g/${text}`, kind: 'room' } : unknown;
  }
  if (/^TLV-[A-Z0-9]{4}-[A-Z0-9]{2,8}$/i.test(text))
    return { code: text.toUpperCase(), kind: 'tlv' };
  return /^[\w-]{6,}$/.test(text) ? { code: text, kind: 'bot_token' } : unknown;
}

export const isCodeTooLong = (code: string): boolean =>
  new TextEncoder().encode(code).length > MOST_BYTES;

/** How many seconds a `Retry-After` header asks to wait. */
export function retryAfterSeconds(header: string | null, now = Date.now()): number {
  if (!header) return USUAL_WAIT;
  const seconds = Number(header);
  if (seconds >= 0) return Math.min(Math.ceil(seconds), LONGEST_WAIT);
  const date = Date.parse(header);
  if (Number.isNaN(date)) return USUAL_WAIT;
  return Math.max(1, Math.min(Math.ceil((date - now) / 1000), LONGEST_WAIT));
}

export interface Claim {
  code: string;
  catalogBotId: string;
  claimId: string;
}

/** The same attempt keeps its id, so that the engine does it once. */
export function reuseClaim(last: Claim | null, code: string, catalogBotId = ''): Claim {
  if (last?.code === code && last.catalogBotId === catalogBotId) return last;
  return { code, catalogBotId, claimId: `clm_${randomId()}` };
}

/** Only a page of this very site. */
export const safeRedirectPath = (path: string | null): string | null =>
  path && /^\/(?!\/)[^\\\s]*$/.test(path) ? path : null;
