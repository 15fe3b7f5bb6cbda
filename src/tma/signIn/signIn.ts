import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, isNumber, type RawRecord } from '../../engine/records/coerce';
import { setBearer } from './bearer';
import { allowedLinkUrl, isLinkCode, linkUrl } from './linkUrl';

interface LinkRequired {
  kind: 'link_required';
  linkCode?: string | undefined;
  linkUrl?: string | undefined;
  /** The parameter with which the bot in Telegram starts the linking. */
  linkStart?: string | undefined;
  expiresAt?: number | undefined;
}

export type Refused =
  | LinkRequired
  | { kind: 'offline' }
  /** The engine has no sign-in by Telegram, or refuses this one. */
  | { kind: 'unavailable' | 'rejected' };

export type SignInResult = { kind: 'ok' } | Refused;

/** The answer's own word for what has come of the call, in lower case. */
export const readOutcome = ({ status, state, error }: RawRecord): string =>
  String(status ?? state ?? error ?? '').toLowerCase();

/** A time as seconds, milliseconds or a date. */
export function parseExpiry(value: unknown): number | undefined {
  const time = typeof value === 'string' ? Date.parse(value) : value;
  if (!isNumber(time) || time <= 0) return undefined;
  return typeof value === 'number' && time < 1e12 ? time * 1000 : time;
}

function readLink(body: RawRecord): LinkRequired {
  const linkCode = isLinkCode(body.linkCode) ? body.linkCode : undefined;
  return {
    kind: 'link_required',
    linkCode,
    linkUrl: linkCode
      ? linkUrl(linkCode, body.linkUrl)
      : allowedLinkUrl(body.link_url ?? body.linkUrl),
    linkStart: [body.link_start, body.linkStart].find(
      (value): value is string => typeof value === 'string' && /^[\w-]{1,64}$/.test(value),
    ),
    expiresAt: parseExpiry(body.expiresAt),
  };
}

const refusals = ['expired', 'invalid', 'rejected', 'unauthenticated'];

export function classifySignIn(status: number, body: RawRecord): SignInResult {
  const outcome = readOutcome(body);
  if (/^link[_-]required$/.test(outcome) || body.link_required === true) return readLink(body);
  if (status >= 200 && status < 300) {
    if (refusals.includes(outcome) || body.error) return { kind: 'rejected' };
    setBearer(body.sessionToken);
    return { kind: 'ok' };
  }
  return { kind: [404, 405, 501].includes(status) ? 'unavailable' : 'rejected' };
}

const isSilent = ({ status }: { status: number }) => status === 0 || status === 408;

/** Goes on with the sign-in that the page has already, or trades Telegram's launch data for one. */
export async function signIn(initData: string): Promise<SignInResult> {
  const session = await fetchEngineJson('/api/auth/session');
  if (isSilent(session)) return { kind: 'offline' };
  const { authenticated, kind } = asRecord(session.body);
  // "loopback" is the owner at the engine's own computer, who needs no sign-in.
  const isSignedIn = authenticated === true || kind === 'session' || kind === 'loopback';
  if (session.ok && isSignedIn) return { kind: 'ok' };
  const answer = await fetchEngineJson(
    '/api/auth/telegram-miniapp',
    jsonInit('POST', { initData }),
  );
  if (isSilent(answer)) return { kind: 'offline' };
  return classifySignIn(answer.status, asRecord(answer.body));
}
