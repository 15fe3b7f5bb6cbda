import {
  classifyPairingOrigin,
  isAllowedPairingHost,
  isPrivateLanHost,
  isTailscaleHost,
} from './pairingHosts';

/** Reads what people scan, paste and type to let a device in, and refuses what leads elsewhere. */

const PAIR_CODE = /^[A-Za-z0-9_-]{4,128}$/;
const SHORT_PAIR_CODE = /^[A-Za-z0-9_-]{4,15}$/;
const SIX_DIGITS = /^\d{6}$/;
const QR_TOKEN = /^[A-Za-z0-9_-]{16,256}$/;

type LinkProblem = 'empty' | 'scheme' | 'host' | 'userinfo' | 'port' | 'path' | 'code';
/** A code for a new device, where that of a computer was wanted. */
export type ScanProblem = LinkProblem | 'pair-code';

/** `origin` is where the link leads; null when it names no place. */
interface CodeLink {
  code: string;
  origin: string | null;
}
type PairLink =
  ({ kind: 'code' } & CodeLink) | { kind: 'qr'; token: string; origin: string | null };
type Scanned =
  | { type: 'approve-qr'; token: string }
  /** The computer belongs to another Tolva, which has to approve it itself. */
  | { type: 'go'; url: string; origin: string };

type Outcome<Value> = ({ ok: true } & Value) | { ok: false; reason: ScanProblem };

class Refused extends Error {
  constructor(readonly reason: ScanProblem) {
    super(reason);
  }
}

function refuse(reason: ScanProblem): never {
  throw new Refused(reason);
}

function attempt<Value extends object>(read: () => Value): Outcome<Value> {
  try {
    return { ok: true, ...read() };
  } catch (error) {
    if (error instanceof Refused) return { ok: false, reason: error.reason };
    throw error;
  }
}

const parse = (text: string) => (URL.canParse(text) ? new URL(text) : null);
const isPairPath = ({ pathname }: URL) => /^\/pair\/?$/.test(pathname);
const fromFragment = ({ hash }: URL, name: string) => new URLSearchParams(hash.slice(1)).get(name);

/** The text if it has the form, without the blanks around it. */
const fitting = (form: RegExp, text: string | null) => {
  const value = text?.trim() ?? '';
  return form.test(value) ? value : null;
};
export const qrTokenOrNull = (text: string | null): string | null => fitting(QR_TOKEN, text);

/** Whether the link names the app's page: `tolva://pair`, or `tolva:pair` as some readers write it. */
const isAppLink = ({ protocol, host, pathname }: URL, name: string) =>
  protocol === 'tolva:' &&
  (host ? host.split(':')[0]?.toLowerCase() === name : pathname.toLowerCase() === name);

function needNoUser({ username, password }: URL): void {
  if (username || password) refuse('userinfo');
}

function httpsOrigin(url: URL): string {
  if (url.protocol !== 'https:') refuse('scheme');
  needNoUser(url);
  if (url.port) refuse('port');
  return isAllowedPairingHost(url.hostname) ? url.origin : refuse('host');
}

/** Plain http is good only within one's own four walls. */
function lanOrigin(url: URL): string {
  if (url.protocol !== 'http:') refuse('scheme');
  needNoUser(url);
  if (!isPrivateLanHost(url.hostname)) refuse('scheme');
  return Number(url.port) >= 1024 ? url.origin : refuse('port');
}

const readAppCode = (url: URL) =>
  fitting(PAIR_CODE, fromFragment(url, 'code')) ??
  fitting(PAIR_CODE, url.searchParams.get('code')) ??
  refuse('code');

function readOriginOf(url: URL, originOf: (place: URL) => string): string | null {
  const text = url.searchParams.get('origin');
  if (text === null) return null;
  const place = parse(text) ?? refuse('host');
  const origin = originOf(place);
  return place.pathname === '/' ? origin : refuse('path');
}

function readCodeLink(input: string): CodeLink {
  if (!input) refuse('empty');
  if (SIX_DIGITS.test(input)) return { code: input, origin: null };
  const url = parse(input) ?? refuse('scheme');
  if (url.protocol === 'tolva:') {
    if (url.port) refuse('port');
    if (!isAppLink(url, 'pair') || (url.host && !/^\/?$/.test(url.pathname))) refuse('path');
    needNoUser(url);
    return { origin: readOriginOf(url, httpsOrigin), code: readAppCode(url) };
  }
  const origin = httpsOrigin(url);
  if (!isPairPath(url)) refuse('path');
  return { origin, code: fitting(PAIR_CODE, fromFragment(url, 'code')) ?? refuse('code') };
}

function readQrLink(url: URL): PairLink | null {
  if (isAppLink(url, 'qr')) {
    needNoUser(url);
    if (url.port) refuse('port');
    const token =
      qrTokenOrNull(url.searchParams.get('token')) ?? qrTokenOrNull(fromFragment(url, 'token'));
    return { kind: 'qr', token: token ?? refuse('code'), origin: null };
  }
  if (url.protocol !== 'https:' || !/[#&]qr=/.test(url.hash)) return null;
  const origin = httpsOrigin(url);
  // A sign-in to the account is never handed to a computer on a tailnet.
  if (isTailscaleHost(url.hostname)) refuse('host');
  if (!isPairPath(url)) refuse('path');
  return { kind: 'qr', token: qrTokenOrNull(fromFragment(url, 'qr')) ?? refuse('code'), origin };
}

function readPairLink(input: string): PairLink {
  const url = parse(input);
  const qr = url && readQrLink(url);
  if (qr) return qr;
  if (url?.protocol === 'http:') {
    const origin = lanOrigin(url);
    if (!isPairPath(url)) refuse('path');
    // A computer at home and a phone on the tailnet know the same engine under two addresses.
    const token = qrTokenOrNull(fromFragment(url, 'qr'));
    if (token) return { kind: 'qr', token, origin: null };
    const code = fitting(PAIR_CODE, fromFragment(url, 'code')) ?? refuse('code');
    return { kind: 'code', code, origin };
  }
  if (url && isAppLink(url, 'pair') && /^http:/i.test(url.searchParams.get('origin') ?? '')) {
    needNoUser(url);
    return { kind: 'code', origin: readOriginOf(url, lanOrigin), code: readAppCode(url) };
  }
  return { kind: 'code', ...readCodeLink(input) };
}

/** A typed or pasted one-time code, alone or in its link. */
export const parsePairingInput = (text: string): Outcome<CodeLink> =>
  attempt(() => readCodeLink(text.trim()));

/** Any text that lets a device in. */
export const parseQrPairLink = (text: string): Outcome<PairLink> =>
  attempt(() => readPairLink(text.trim()));

function readOwnPage(url: URL): Scanned {
  needNoUser(url);
  if (!isPairPath(url)) refuse('path');
  if (fromFragment(url, 'code')) refuse('pair-code');
  const token = qrTokenOrNull(fromFragment(url, 'qr')) ?? refuse('code');
  return { type: 'approve-qr', token };
}

function readScanned(input: string, pageOrigin: string): Scanned {
  if (!input) refuse('empty');
  if (/^\/(?!\/)/.test(input)) {
    // Browsers read such a beginning as that of another host.
    if (/^\/[\\\s\p{Cc}]/u.test(input)) refuse('host');
    if (!URL.canParse(pageOrigin)) refuse('host');
    const url = URL.canParse(input, pageOrigin) ? new URL(input, pageOrigin) : refuse('path');
    return url.origin === pageOrigin ? readOwnPage(url) : refuse('host');
  }
  if (!/^[a-z][a-z\d+.-]*:/i.test(input)) {
    const token = input.replace(/\s/g, '');
    if (QR_TOKEN.test(token)) return { type: 'approve-qr', token };
    refuse(SHORT_PAIR_CODE.test(token) ? 'pair-code' : 'code');
  }
  // This very page may stand on any host: at home it has neither https nor a name.
  const url = parse(input);
  if (url?.origin === pageOrigin && pageOrigin !== 'null') return readOwnPage(url);
  const link = readPairLink(input);
  if (link.kind === 'code') refuse('pair-code');
  const { token, origin } = link;
  if (origin === null) return { type: 'approve-qr', token };
  return { type: 'go', url: `${origin}/pair#qr=${encodeURIComponent(token)}`, origin };
}

/** What a signed-in phone shall do about the code that a computer shows. */
export const classifyScannedQr = (text: string, pageOrigin: string): Outcome<Scanned> =>
  attempt(() => readScanned(text.trim(), pageOrigin));

/** Leaves for the pairing page of another Tolva; false for any other address. */
export function openPairPageFromQr(
  address: string,
  open: (address: string) => void = (url) => window.location.assign(url),
): boolean {
  const url = parse(address);
  if (url?.pathname !== '/pair' || !parseQrPairLink(address).ok) return false;
  open(address);
  return true;
}

/** Opens the code in the phone's app; null when the app would refuse this place or code. */
export function buildPairDeepLink(origin: string, code: string): string | null {
  const place = classifyPairingOrigin(origin);
  const sent = fitting(PAIR_CODE, code);
  if (!place || !sent) return null;
  return `tolva://pair?origin=${encodeURIComponent(place.origin)}#code=${encodeURIComponent(sent)}`;
}
