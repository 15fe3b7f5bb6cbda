import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, isNumber, type RawRecord } from '../../engine/records/coerce';
import { setBearerToken } from './bearerToken';
import { createLinkUrl, isLinkCode, parseLinkUrl } from './linkUrl';

interface LinkRequired {
  kind: 'link_required';
  linkCode?: string | undefined;
  linkUrl?: string | undefined;
  /** The start parameter with which the Telegram bot begins the linking. */
  linkStart?: string | undefined;
  expiresAt?: number | undefined;
}

export type SignInFailure =
  | LinkRequired
  | { kind: 'offline' }
  /**
   * `unavailable`: the engine does not support this sign-in. `rejected`: it has refused the
   * launch data.
   */
  | { kind: 'unavailable' | 'rejected' };

export type SignInResult = { kind: 'ok' } | SignInFailure;

/** Reads the outcome of a request from its response body, in lower case. */
export const readOutcome = ({ status, state, error }: RawRecord): string =>
  String(status ?? state ?? error ?? '').toLowerCase();

/** Parses a time in seconds, in milliseconds or as a date string. */
export function parseExpiry(value: unknown): number | undefined {
  const time = typeof value === 'string' ? Date.parse(value) : value;
  if (!isNumber(time) || time <= 0) return undefined;
  return typeof value === 'number' && time < 1e12 ? time * 1000 : time;
}

function parseLinkRequired(body: RawRecord): LinkRequired {
  const linkCode = isLinkCode(body.linkCode) ? body.linkCode : undefined;
  return {
    kind: 'link_required',
    linkCode,
    linkUrl: linkCode
      ? createLinkUrl(linkCode, body.linkUrl)
      : parseLinkUrl(body.link_url ?? body.linkUrl),
    linkStart: [body.link_start, body.linkStart].find(
      (value): value is string => typeof value === 'string' && /^[\w-]{1,64}$/.test(value),
    ),
    expiresAt: parseExpiry(body.expiresAt),
  };
}

const rejectedOutcomes = ['expired', 'invalid', 'rejected', 'unauthenticated'];

export function classifySignIn(status: number, body: RawRecord): SignInResult {
  const outcome = readOutcome(body);
  if (/^link[_-]required$/.test(outcome) || body.link_required === true)
    return parseLinkRequired(body);
  if (status >= 200 && status < 300) {
    if (rejectedOutcomes.includes(outcome) || body.error) return { kind: 'rejected' };
    setBearerToken(body.sessionToken);
    return { kind: 'ok' };
  }
  return { kind: [404, 405, 501].includes(status) ? 'unavailable' : 'rejected' };
}

const hasNoResponse = ({ status }: { status: number }) => status === 0 || status === 408;

/** Uses the existing session of the page, or exchanges Telegram's launch data for a new one. */
export async function signIn(initData: string): Promise<SignInResult> {
  const session = await fetchEngineJson('/api/auth/session');
  if (hasNoResponse(session)) return { kind: 'offline' };
  const { authenticated, kind } = asRecord(session.body);
  // "loopback" is the owner at the engine's own computer, who needs no sign-in.
  const isSignedIn = authenticated === true || kind === 'session' || kind === 'loopback';
  if (session.ok && isSignedIn) return { kind: 'ok' };
  const response = await fetchEngineJson(
    '/api/auth/telegram-miniapp',
    jsonInit('POST', { initData }),
  );
  if (hasNoResponse(response)) return { kind: 'offline' };
  return classifySignIn(response.status, asRecord(response.body));
}
