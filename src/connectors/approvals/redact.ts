import { decodeUrlPart } from '../../engine/decodeUrlPart';
import { cutText, isRecord } from '../../engine/records/coerce';

export const REDACTED_MARK = '••••';

export const SECRET_KEY_NAME_RE =
  /token|secret|passw|authorization|auth_?header|api[_-]?key|cookie|session|bearer|private[_-]?key|credential|signature|otp|pin$/i;

/** How the keys and tokens of widespread services begin. */
export const SECRET_VALUE_PREFIX_RE =
  /^(?:sk-|[spr]k_live_|xox[a-z]-|xapp-|gh[oprsu]_|github_pat_|A[KS]IA[0-9A-Z]{16}|ya29\.|[Bb]earer |[Bb]asic |eyJ[\w-]{8,}\.)/;

const isRandomLooking = (text: string) =>
  text.length >= 32 &&
  /^[\w+/=.-]+$/.test(text) &&
  /\d/.test(text) &&
  /[a-z]/i.test(text) &&
  !/^[\da-f]{8}-[\da-f]{4}-/i.test(text);

export function looksLikeSecret(value: string): boolean {
  const text = value.trim();
  return (
    SECRET_VALUE_PREFIX_RE.test(text) ||
    /^TOLVA_CM_[A-Z0-9_]+$/.test(text) ||
    /^vault:/i.test(text) ||
    isRandomLooking(text)
  );
}

export const maskEmails = (text: string): string =>
  text.replace(
    /([\w.%+-]{1,64})@([a-z0-9.-]+\.[a-z]{2,})/gi,
    (_, user: string, domain: string) => `${user.slice(0, 2)}•••@${domain}`,
  );

const most = { depth: 6, text: 2000, items: 50, members: 60 };
/** Whoever confirms must see that there is more than is shown. */
const more = '…';

function redactText(text: string): string {
  if (looksLikeSecret(text)) return REDACTED_MARK;
  return maskEmails(cutText(text, most.text)) + (text.length > most.text ? more : '');
}

const redactMember = (key: string, value: unknown, depth: number): unknown =>
  SECRET_KEY_NAME_RE.test(key) ? REDACTED_MARK : redactForDisplay(value, depth);

/** The same value without secrets and whole addresses, short enough for a page. */
export function redactForDisplay(value: unknown, depth = 0): unknown {
  if (depth > most.depth) return more;
  if (typeof value === 'string') return redactText(value);
  if (Array.isArray(value)) {
    const items = value.slice(0, most.items).map((item) => redactForDisplay(item, depth + 1));
    return value.length > most.items ? [...items, more] : items;
  }
  if (!isRecord(value)) return value;
  const members = Object.entries(value);
  const shown = members
    .slice(0, most.members)
    .map(([key, member]) => [key, redactMember(key, member, depth + 1)]);
  if (members.length > most.members) shown.push([more, more]);
  return Object.fromEntries(shown);
}

const inWords = (value: unknown): string =>
  typeof value === 'string' ? value : (JSON.stringify(value) ?? '');

export function redactedParamRows(value: unknown): { key: string; value: string }[] {
  const shown = redactForDisplay(value ?? null);
  if (shown === null) return [];
  if (!isRecord(shown)) return [{ key: '—', value: inWords(shown) }];
  return Object.entries(shown).map(([key, member]) => ({ key, value: inWords(member) }));
}

const redactPair = (key: string, value: string): string =>
  `${maskEmails(key)}=${redactMember(key, value, 0)}`;

/** An address as people read it: decoded, without user, password and secrets. */
export function redactUrlForDisplay(address: string): string {
  if (!URL.canParse(address)) {
    return maskEmails(
      address.replace(/([^\s?&#=]+)=([^\s&#]*)/g, (_, key, value) => redactPair(key, value)),
    );
  }
  const { protocol, host, pathname, searchParams, hash } = new URL(address);
  const path = pathname.split('/').map((segment) => redactText(decodeUrlPart(segment)));
  const query = [...searchParams].map(([key, value]) => redactPair(key, value));
  const fragment = redactText(decodeUrlPart(hash.slice(1)));
  return [
    `${protocol}//${host}${path.join('/')}`,
    query.length > 0 && `?${query.join('&')}`,
    fragment && `#${fragment}`,
  ]
    .filter(Boolean)
    .join('');
}
