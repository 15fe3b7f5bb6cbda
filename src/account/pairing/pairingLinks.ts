import {
  classifyPairingOrigin,
  isAllowedPairingHost,
  isPrivateLanHost,
  isTailscaleHost,
} from './pairingHosts';

/** Parses scanned, pasted and typed pairing links, and rejects links to foreign hosts. */

const PAIR_CODE = /^[A-Za-z0-9_-]{4,128}$/;
const SHORT_PAIR_CODE = /^[A-Za-z0-9_-]{4,15}$/;
const SIX_DIGITS = /^\d{6}$/;
const QR_TOKEN = /^[A-Za-z0-9_-]{16,256}$/;

type LinkProblem = 'empty' | 'scheme' | 'host' | 'userinfo' | 'port' | 'path' | 'code';
/** "pair-code": the code connects a new device, but a computer's sign-in code is needed. */
export type ScanProblem = LinkProblem | 'pair-code';

/** `origin` is the address that the link leads to, or null if it names none. */
interface CodeLink {
  code: string;
  origin: string | null;
}
type PairLink =
  ({ kind: 'code' } & CodeLink) | { kind: 'qr'; token: string; origin: string | null };
type ScanAction =
  | { type: 'approve-qr'; token: string }
  /** The computer belongs to another Tolva, which has to approve it. */
  | { type: 'go'; url: string; origin: string };

type ParseResult<Value> = ({ ok: true } & Value) | { ok: false; reason: ScanProblem };

class LinkError extends Error {
  constructor(readonly reason: ScanProblem) {
    super(reason);
  }
}

function reject(reason: ScanProblem): never {
  throw new LinkError(reason);
}

function toResult<Value extends object>(read: () => Value): ParseResult<Value> {
  try {
    return { ok: true, ...read() };
  } catch (error) {
    if (error instanceof LinkError) return { ok: false, reason: error.reason };
    throw error;
  }
}

const parseUrl = (text: string) => (URL.canParse(text) ? new URL(text) : null);
const isPairPath = ({ pathname }: URL) => /^\/pair\/?$/.test(pathname);
const getHashParameter = ({ hash }: URL, name: string) =>
  new URLSearchParams(hash.slice(1)).get(name);

/** Returns the trimmed text if it matches the pattern, else null. */
const matchPattern = (pattern: RegExp, text: string | null) => {
  const value = text?.trim() ?? '';
  return pattern.test(value) ? value : null;
};
export const qrTokenOrNull = (text: string | null): string | null => matchPattern(QR_TOKEN, text);

/**
 * Whether the link opens the page `name` of the phone app. Some QR readers shorten `tolva://pair`
 * to `tolva:pair`.
 */
const isAppLink = ({ protocol, host, pathname }: URL, name: string) =>
  protocol === 'tolva:' &&
  (host ? host.split(':')[0]?.toLowerCase() === name : pathname.toLowerCase() === name);

function requireNoCredentials({ username, password }: URL): void {
  if (username || password) reject('userinfo');
}

function httpsOrigin(url: URL): string {
  if (url.protocol !== 'https:') reject('scheme');
  requireNoCredentials(url);
  if (url.port) reject('port');
  return isAllowedPairingHost(url.hostname) ? url.origin : reject('host');
}

/**
 * Returns the origin of an address in the local network, the only place where plain HTTP is
 * allowed.
 */
function lanOrigin(url: URL): string {
  if (url.protocol !== 'http:') reject('scheme');
  requireNoCredentials(url);
  if (!isPrivateLanHost(url.hostname)) reject('scheme');
  return Number(url.port) >= 1024 ? url.origin : reject('port');
}

const readAppCode = (url: URL) =>
  matchPattern(PAIR_CODE, getHashParameter(url, 'code')) ??
  matchPattern(PAIR_CODE, url.searchParams.get('code')) ??
  reject('code');

function readOriginParameter(url: URL, validate: (place: URL) => string): string | null {
  const text = url.searchParams.get('origin');
  if (text === null) return null;
  const place = parseUrl(text) ?? reject('host');
  const origin = validate(place);
  return place.pathname === '/' ? origin : reject('path');
}

function parseCodeLink(input: string): CodeLink {
  if (!input) reject('empty');
  if (SIX_DIGITS.test(input)) return { code: input, origin: null };
  const url = parseUrl(input) ?? reject('scheme');
  if (url.protocol === 'tolva:') {
    if (url.port) reject('port');
    if (!isAppLink(url, 'pair') || (url.host && !/^\/?$/.test(url.pathname))) reject('path');
    requireNoCredentials(url);
    return { origin: readOriginParameter(url, httpsOrigin), code: readAppCode(url) };
  }
  const origin = httpsOrigin(url);
  if (!isPairPath(url)) reject('path');
  return { origin, code: matchPattern(PAIR_CODE, getHashParameter(url, 'code')) ?? reject('code') };
}

function parseQrLink(url: URL): PairLink | null {
  if (isAppLink(url, 'qr')) {
    requireNoCredentials(url);
    if (url.port) reject('port');
    const token =
      qrTokenOrNull(url.searchParams.get('token')) ?? qrTokenOrNull(getHashParameter(url, 'token'));
    return { kind: 'qr', token: token ?? reject('code'), origin: null };
  }
  if (url.protocol !== 'https:' || !/[#&]qr=/.test(url.hash)) return null;
  const origin = httpsOrigin(url);
  // A computer in a Tailscale network must not receive a sign-in to the cloud account.
  if (isTailscaleHost(url.hostname)) reject('host');
  if (!isPairPath(url)) reject('path');
  return {
    kind: 'qr',
    token: qrTokenOrNull(getHashParameter(url, 'qr')) ?? reject('code'),
    origin,
  };
}

function parsePairLink(input: string): PairLink {
  const url = parseUrl(input);
  const qr = url && parseQrLink(url);
  if (qr) return qr;
  if (url?.protocol === 'http:') {
    const origin = lanOrigin(url);
    if (!isPairPath(url)) reject('path');
    // The origin is ignored: a home computer and a phone in the Tailscale network know the same
    // engine by different addresses.
    const token = qrTokenOrNull(getHashParameter(url, 'qr'));
    if (token) return { kind: 'qr', token, origin: null };
    const code = matchPattern(PAIR_CODE, getHashParameter(url, 'code')) ?? reject('code');
    return { kind: 'code', code, origin };
  }
  if (url && isAppLink(url, 'pair') && /^http:/i.test(url.searchParams.get('origin') ?? '')) {
    requireNoCredentials(url);
    return { kind: 'code', origin: readOriginParameter(url, lanOrigin), code: readAppCode(url) };
  }
  return { kind: 'code', ...parseCodeLink(input) };
}

/** Parses a one-time code that was typed or pasted, alone or in its link. */
export const parsePairingInput = (text: string): ParseResult<CodeLink> =>
  toResult(() => parseCodeLink(text.trim()));

/** Parses the text of any QR code or link that connects a device. */
export const parseQrPairLink = (text: string): ParseResult<PairLink> =>
  toResult(() => parsePairLink(text.trim()));

function parseOwnPage(url: URL): ScanAction {
  requireNoCredentials(url);
  if (!isPairPath(url)) reject('path');
  if (getHashParameter(url, 'code')) reject('pair-code');
  const token = qrTokenOrNull(getHashParameter(url, 'qr')) ?? reject('code');
  return { type: 'approve-qr', token };
}

function parseScannedText(input: string, pageOrigin: string): ScanAction {
  if (!input) reject('empty');
  if (/^\/(?!\/)/.test(input)) {
    // Browsers treat such a path as the address of another host.
    if (/^\/[\\\s\p{Cc}]/u.test(input)) reject('host');
    if (!URL.canParse(pageOrigin)) reject('host');
    const url = URL.canParse(input, pageOrigin) ? new URL(input, pageOrigin) : reject('path');
    return url.origin === pageOrigin ? parseOwnPage(url) : reject('host');
  }
  if (!/^[a-z][a-z\d+.-]*:/i.test(input)) {
    const token = input.replace(/\s/g, '');
    if (QR_TOKEN.test(token)) return { type: 'approve-qr', token };
    reject(SHORT_PAIR_CODE.test(token) ? 'pair-code' : 'code');
  }
  // The page's own origin is always allowed. At home it has neither HTTPS nor a domain name.
  const url = parseUrl(input);
  if (url?.origin === pageOrigin && pageOrigin !== 'null') return parseOwnPage(url);
  const link = parsePairLink(input);
  if (link.kind === 'code') reject('pair-code');
  const { token, origin } = link;
  if (origin === null) return { type: 'approve-qr', token };
  return { type: 'go', url: `${origin}/pair#qr=${encodeURIComponent(token)}`, origin };
}

/** Decides what a signed-in phone does with the QR code of a computer. */
export const classifyScannedQr = (text: string, pageOrigin: string): ParseResult<ScanAction> =>
  toResult(() => parseScannedText(text.trim(), pageOrigin));

/** Opens the pairing page of another Tolva. Returns false for any other address. */
export function openPairPageFromQr(
  address: string,
  open: (address: string) => void = (url) => window.location.assign(url),
): boolean {
  const url = parseUrl(address);
  if (url?.pathname !== '/pair' || !parseQrPairLink(address).ok) return false;
  open(address);
  return true;
}

/** Returns the link that opens the code in the phone app, or null if the app would reject it. */
export function buildPairDeepLink(origin: string, code: string): string | null {
  const place = classifyPairingOrigin(origin);
  const validCode = matchPattern(PAIR_CODE, code);
  if (!place || !validCode) return null;
  return `tolva://pair?origin=${encodeURIComponent(place.origin)}#code=${encodeURIComponent(validCode)}`;
}
