/*
 * Turns the untyped answers of the pairing endpoints into checked values. Both readers accept
 * field names in camelCase and in snake_case, and clean most texts with cleanShortText before they
 * hand them on. A start is either a complete record or an object with `error`, so a caller tells
 * them apart by that key. Nothing is kept between calls; only the clock and the configured origins
 * flow in from outside.
 */
import { asNumber, asRecord, isNumber } from '../../engine/records/coerce';
import { shortText } from '../../engine/session';
import { USER_CODE } from '../../engine/userCode';
import { cleanShortText } from './bridgeStatus';
import { bridgeOrigins, pairMacPageUrl } from './cloudAddress';
import type { BridgeHostCredential } from './macBridge';

/** How often the engine is asked whether the user has confirmed, and for how long. */
const USUAL_INTERVAL_MS = 2000;
const LONGEST_INTERVAL_MS = 10_000;
const USUAL_LIFE_S = 600;
const LONGEST_LIFE_S = 900;

/** Each engine and app marks the credential of a computer by this. */
const HOST_TOKEN_PREFIX = 'tvh_';

export interface BridgeDeviceStart {
  deviceCode: string;
  /** The user compares it with the page that asks for confirmation. */
  userCode: string;
  verificationUrl: string;
  intervalMs: number;
  expiresAt: number;
}

export interface PairingProblem {
  error: string;
}

/**
 * Zero, false and an empty text count as found, so they hide the names that follow.
 */
const firstOf = (...values: unknown[]): unknown => values.find((value) => value != null);

/** A foreign page could ask the user to confirm anything. */
function chooseVerificationUrl(url: unknown, userCode: string): string {
  // An address above 2048 characters is dropped, not cut, because a cut address would lead
  // elsewhere.
  const address = typeof url === 'string' && url.length <= 2048 ? shortText(url, 2048) : null;
  const isOurs = bridgeOrigins().some((origin) => address?.startsWith(`${origin}/`));
  return address && isOurs ? address : pairMacPageUrl(userCode);
}

export function parseDeviceStart(value: unknown): BridgeDeviceStart | PairingProblem {
  const answer = asRecord(value);
  const bad = 'bad_device_start';
  if (answer.ok === false) {
    return { error: cleanShortText(firstOf(answer.error, answer.code)) ?? bad };
  }
  const deviceCode = cleanShortText(firstOf(answer.deviceCode, answer.device_code));
  const userCode = cleanShortText(firstOf(answer.userCode, answer.user_code));
  if (!deviceCode || !userCode || !USER_CODE.test(userCode)) return { error: bad };

  const interval = firstOf(answer.pollIntervalSec, answer.interval, answer.intervalSec);
  const life = asNumber(firstOf(answer.expiresInSec, answer.expiresIn, answer.expires_in));
  const url = firstOf(
    answer.verificationUrl,
    answer.verificationUriComplete,
    answer.verification_uri_complete,
    answer.verificationUri,
    answer.verification_uri,
  );
  // An interval of 30 becomes 10,000 ms and one of 0.2 becomes 200 ms; a life of 3600 seconds is
  // held to 900. Zero or negative values give the usual ones.
  return {
    deviceCode,
    userCode,
    verificationUrl: chooseVerificationUrl(url, userCode),
    intervalMs:
      isNumber(interval) && interval > 0
        ? Math.min(interval * 1000, LONGEST_INTERVAL_MS)
        : USUAL_INTERVAL_MS,
    expiresAt: Date.now() + (life > 0 ? Math.min(life, LONGEST_LIFE_S) : USUAL_LIFE_S) * 1000,
  };
}

export function readCredential(value: unknown): BridgeHostCredential | null {
  const answer = asRecord(value);
  const hostToken = firstOf(answer.hostToken, answer.host_token);
  // Null means that the answer holds no credential, so the poll goes on to read its status word.
  if (typeof hostToken !== 'string' || !hostToken.startsWith(HOST_TOKEN_PREFIX)) return null;
  return {
    hostToken,
    deviceId: cleanShortText(firstOf(answer.deviceId, answer.device_id)),
    label: cleanShortText(answer.label),
    wsUrl: cleanShortText(firstOf(answer.wsUrl, answer.ws_url)),
  };
}

/**
 * An answer without any word also counts as pending, so polling goes on.
 */
export const isStillPending = (word: string | null): boolean =>
  word === null || ['pending', 'authorization_pending', 'slow_down'].includes(word);

/** What a computer is called before its user names it; the same in every language. */
export function deviceKindName(userAgent = navigator.userAgent): string {
  if (/Mac OS X|Macintosh/.test(userAgent)) return 'Mac';
  return userAgent.includes('Windows') ? 'Windows PC' : 'Computer';
}
