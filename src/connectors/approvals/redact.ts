/*
 * Turns arbitrary values and URLs into copies or text for display, with secrets replaced by a
 * fixed mark and the local part of emails shortened. A value is walked recursively: a member's key
 * is tested first, then the content of each string, and a set of limits decides how much is kept.
 * Rows are built from the redacted copy, so formatting works on what redaction left. URLs are
 * split into parts that go through the same key and text checks.
 */
import { decodeUrlPart } from '../../engine/decodeUrlPart';
import { isRecord } from '../../engine/records/coerce';
import { cutText } from '../../engine/shortenText';
import { showHiddenCharacters } from '../../engine/showHiddenCharacters';

export const REDACTED_MARK = '••••';

/**
 * The `$` belongs to `pin` alone: `cardPin` matches and `pinned` does not, while the other words
 * match anywhere in a key.
 */
export const SECRET_KEY_NAME_RE =
  /token|secret|passw|authorization|auth_?header|api[_-]?key|cookie|session|bearer|private[_-]?key|credential|signature|otp|pin$/i;

/** Typical prefixes of API keys and tokens. */
export const SECRET_VALUE_PREFIX_RE =
  /^(?:sk-|[spr]k_live_|xox[a-z]-|xapp-|gh[oprsu]_|github_pat_|A[KS]IA[0-9A-Z]{16}|ya29\.|[Bb]earer |[Bb]asic |eyJ[\w-]{8,}\.)/;

/**
 * A UUID has 36 characters from this set and can pass the other tests, so values that start like
 * one are excluded.
 */
const isRandomLooking = (text: string) =>
  text.length >= 32 &&
  /^[\w+/=.-]+$/.test(text) &&
  /\d/.test(text) &&
  /[a-z]/i.test(text) &&
  !/^[\da-f]{8}-[\da-f]{4}-/i.test(text);

/**
 * Judges the trimmed value as a whole: the patterns are anchored at its start, and a space inside
 * rules out the random-looking test.
 */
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

const shortLimits = { depth: 6, text: 2000, items: 50, members: 60 };
type Limits = typeof shortLimits;
/** Shows everything except secrets. The depth only protects the call stack. */
const wideLimits: Limits = { depth: 1000, text: Infinity, items: Infinity, members: Infinity };
/** Marks the places where a value was truncated for display. */
const truncationMark = '…';

/**
 * Tests the full text before cutting it. With a limit of 2000, a text of 2500 characters is cut
 * and gets the mark; with `Infinity` the comparison is false and no mark is added.
 */
function redactText(text: string, limits: Limits): string {
  if (looksLikeSecret(text)) return REDACTED_MARK;
  return maskEmails(cutText(text, limits.text)) + (text.length > limits.text ? truncationMark : '');
}

/**
 * A matching key hides the whole member, nested objects included, without descending into it.
 */
const redactMember = (key: string, value: unknown, depth: number, limits: Limits): unknown =>
  SECRET_KEY_NAME_RE.test(key) ? REDACTED_MARK : redactForDisplay(value, depth, limits);

/** Copies a value without its secrets and full email addresses, and truncates it for display. */
export function redactForDisplay(value: unknown, depth = 0, limits = shortLimits): unknown {
  if (depth > limits.depth) return truncationMark;
  if (typeof value === 'string') return redactText(value, limits);
  if (Array.isArray(value)) {
    const items = value
      .slice(0, limits.items)
      .map((item) => redactForDisplay(item, depth + 1, limits));
    // An array of 51 items gives the first 50 and one mark.
    return value.length > limits.items ? [...items, truncationMark] : items;
  }
  if (!isRecord(value)) return value;
  const members = Object.entries(value);
  const redacted = members
    .slice(0, limits.members)
    .map(([key, member]) => [key, redactMember(key, member, depth + 1, limits)]);
  if (members.length > limits.members) redacted.push([truncationMark, truncationMark]);
  return Object.fromEntries(redacted);
}

const formatValue = (value: unknown): string =>
  showHiddenCharacters(typeof value === 'string' ? value : (JSON.stringify(value) ?? ''));

interface ParamRow {
  key: string;
  value: string;
}

function formatParamRows(value: unknown, limits: Limits): ParamRow[] {
  // Undefined becomes null and so yields no rows, while a bare string or number yields one row.
  const redacted = redactForDisplay(value ?? null, 0, limits);
  if (redacted === null) return [];
  if (!isRecord(redacted)) return [{ key: '—', value: formatValue(redacted) }];
  return Object.entries(redacted).map(([key, member]) => ({
    key: showHiddenCharacters(key),
    value: formatValue(member),
  }));
}

export const redactedParamRows = (value: unknown): ParamRow[] =>
  formatParamRows(value, shortLimits);

/** Like `redactedParamRows`, but nothing is left out because of its length. */
export const allParamRows = (value: unknown): ParamRow[] => formatParamRows(value, wideLimits);

const redactPair = (key: string, value: string): string =>
  `${maskEmails(key)}=${redactMember(key, value, 0, wideLimits)}`;

/** Formats a URL for display: decoded, without credentials and secrets. */
export function redactUrlForDisplay(address: string): string {
  if (!URL.canParse(address)) {
    return maskEmails(
      address.replace(/([^\s?&#=]+)=([^\s&#]*)/g, (_, key, value) => redactPair(key, value)),
    );
  }
  // The user name and password are not picked out of the URL, so they drop out of the result. The
  // path is split before decoding, so an encoded slash stays within its segment for the secret
  // test.
  const { protocol, host, pathname, searchParams, hash } = new URL(address);
  const path = pathname.split('/').map((segment) => redactText(decodeUrlPart(segment), wideLimits));
  const query = [...searchParams].map(([key, value]) => redactPair(key, value));
  const fragment = redactText(decodeUrlPart(hash.slice(1)), wideLimits);
  return [
    `${protocol}//${host}${path.join('/')}`,
    query.length > 0 && `?${query.join('&')}`,
    fragment && `#${fragment}`,
  ]
    .filter(Boolean)
    .join('');
}
