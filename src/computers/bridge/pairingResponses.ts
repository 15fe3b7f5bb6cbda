/*
 * Checks and normalizes what the engine or the desktop app returns during pairing. Alternative
 * spellings of a field are tried in a fixed order, then limits and defaults are applied, so later
 * code works with milliseconds and one set of names. A start without usable codes becomes an
 * `error` object, and a missing credential becomes null. The expiry is an absolute time, counted
 * from the moment of parsing.
 */
import { asNumber, asRecord, isNumber } from '../../engine/records/coerce';
import { shortText } from '../../engine/session';
import { USER_CODE } from '../../engine/userCode';
import { cleanShortText } from './bridgeStatus';
import { bridgeOrigins, pairMacPageUrl } from './bridgeUrls';
import type { BridgeHostCredential } from './macBridge';

/**
 * The defaults and maximum values for the polling interval and for the time in which a pairing
 * code is valid.
 */
const DEFAULT_INTERVAL_MS = 2000;
const MAX_INTERVAL_MS = 10_000;
const DEFAULT_LIFETIME_SEC = 600;
const MAX_LIFETIME_SEC = 900;

/** The prefix of every valid host token. */
const HOST_TOKEN_PREFIX = 'tvh_';

export interface BridgeDeviceStart {
  deviceCode: string;
  /** The user compares this code with the one on the confirmation page. */
  userCode: string;
  verificationUrl: string;
  intervalMs: number;
  /**
   * In milliseconds since the epoch, so it can be compared with Date.now() directly.
   */
  expiresAt: number;
}

export interface PairingError {
  error: string;
}

/**
 * Skips null and undefined only: `firstDefined(null, 0, 5)` gives 0.
 */
const firstDefined = (...values: unknown[]): unknown => values.find((value) => value != null);

/**
 * Only pages of known origins are opened. Any other page could trick the user into confirming
 * something else.
 */
function getVerificationUrl(url: unknown, userCode: string): string {
  // Text that is too long gives null here and so leads to the default page.
  const address = typeof url === 'string' && url.length <= 2048 ? shortText(url, 2048) : null;
  // The origin is compared together with its closing slash, so a longer host that merely begins
  // with a known one does not match.
  const isTrusted = bridgeOrigins().some((origin) => address?.startsWith(`${origin}/`));
  return address && isTrusted ? address : pairMacPageUrl(userCode);
}

export function parseDeviceStart(value: unknown): BridgeDeviceStart | PairingError {
  const response = asRecord(value);
  const invalidResponse = 'bad_device_start';
  if (response.ok === false) {
    return {
      error: cleanShortText(firstDefined(response.error, response.code)) ?? invalidResponse,
    };
  }
  const deviceCode = cleanShortText(firstDefined(response.deviceCode, response.device_code));
  const userCode = cleanShortText(firstDefined(response.userCode, response.user_code));
  // Without both codes the pairing cannot go on, so the whole response is refused. "abcde12345"
  // fails the pattern, for example.
  if (!deviceCode || !userCode || !USER_CODE.test(userCode)) return { error: invalidResponse };

  const interval = firstDefined(response.pollIntervalSec, response.interval, response.intervalSec);
  const lifetime = asNumber(
    firstDefined(response.expiresInSec, response.expiresIn, response.expires_in),
  );
  const url = firstDefined(
    response.verificationUrl,
    response.verificationUriComplete,
    response.verification_uri_complete,
    response.verificationUri,
    response.verification_uri,
  );
  // The interval arrives in seconds. A missing one gives 2000 ms and 30 gives the maximum of
  // 10,000 ms. A lifetime of 120 is kept, 3600 is cut to 900, and zero falls back to 600 seconds.
  return {
    deviceCode,
    userCode,
    verificationUrl: getVerificationUrl(url, userCode),
    intervalMs:
      isNumber(interval) && interval > 0
        ? Math.min(interval * 1000, MAX_INTERVAL_MS)
        : DEFAULT_INTERVAL_MS,
    expiresAt:
      Date.now() +
      (lifetime > 0 ? Math.min(lifetime, MAX_LIFETIME_SEC) : DEFAULT_LIFETIME_SEC) * 1000,
  };
}

export function parseCredential(value: unknown): BridgeHostCredential | null {
  const response = asRecord(value);
  const hostToken = firstDefined(response.hostToken, response.host_token);
  // A token with another prefix is treated like no token at all, so it is never passed on to be
  // stored.
  if (typeof hostToken !== 'string' || !hostToken.startsWith(HOST_TOKEN_PREFIX)) return null;
  return {
    hostToken,
    deviceId: cleanShortText(firstDefined(response.deviceId, response.device_id)),
    label: cleanShortText(response.label),
    wsUrl: cleanShortText(firstDefined(response.wsUrl, response.ws_url)),
  };
}

/**
 * `slow_down` only means to keep waiting; the interval is not changed by it.
 */
export const isStillPending = (code: string | null): boolean =>
  code === null || ['pending', 'authorization_pending', 'slow_down'].includes(code);

/** The default name of a computer. It is not translated. */
export function deviceKindName(userAgent = navigator.userAgent): string {
  if (/Mac OS X|Macintosh/.test(userAgent)) return 'Mac';
  return userAgent.includes('Windows') ? 'Windows PC' : 'Computer';
}
