import { newUuid } from '../../engine/newUuid';
import type { NativePlatform } from '../nativePlatform';
import type { SecureStorage } from '../server/secureStorage';
import { sendServerRequest } from '../server/sendServerRequest';
import { getErrorCode, validateTolvaServerOrigin } from '../server/serverOrigin';
import { isForbiddenRedirect, parseJsonBody } from '../transport/nativeResponse';

export const ERR_PAIRING_REDIRECT_FORBIDDEN = 'ERR_PAIRING_REDIRECT_FORBIDDEN';

export type PairOutcome = { ok: true } | { ok: false; error: string };

type JsonObject = Record<string, unknown>;

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/**
 * Returns the server's error code if it looks like one, else the fallback. Other texts from the
 * server are never shown to the user.
 */
export function sanitizePairingErrorCode(candidate: unknown, fallback: string): string {
  const code = trimmed(candidate);
  return /^[A-Za-z0-9_.-]{2,64}$/.test(code) ? code : fallback;
}

const defaultLabels = { ios: 'Tolva Mobile · iOS', android: 'Tolva Mobile · Android' };

/**
 * Builds the request that exchanges a pairing code. The label is the phone's name in the list of
 * devices.
 */
export const buildNativePairPayload = (
  { code, label, attemptId }: JsonObject,
  surface: NativePlatform['platform'],
) => ({
  code: trimmed(code),
  label: trimmed(label) || defaultLabels[surface],
  cookie: false,
  attemptId: typeof attemptId === 'string' && attemptId ? attemptId : newUuid(),
});

/**
 * Saves the credential of a successful response. Returns the rest of the response, which the page
 * may read.
 */
export async function saveSession(
  storage: SecureStorage,
  origin: string,
  { token, ...publicData }: JsonObject,
  label?: string,
): Promise<JsonObject> {
  const [session, environment] = [publicData.session, publicData.environment] as (
    | JsonObject
    | undefined
  )[];
  await storage.setDeviceCredential(origin, token, {
    serverName: environment?.label,
    sessionId: session?.id,
    deviceLabel: session?.label ?? label,
    expiresAt: session?.expiresAt,
  });
  return publicData;
}

/** Exchanges a one-time code for the phone's credential. */
export async function requestPairing(
  { http, platform }: NativePlatform,
  storage: SecureStorage,
  origin: string,
  pairRequest: JsonObject,
): Promise<{ status: number; body: JsonObject }> {
  const payload = buildNativePairPayload(pairRequest, platform);
  const response = await sendServerRequest(http, `${origin}/api/auth/pair`, {
    seconds: 15,
    body: payload,
  });
  const status = response.status || 401;
  if (isForbiddenRedirect(status, response.url, origin)) {
    return { status: 403, body: { code: ERR_PAIRING_REDIRECT_FORBIDDEN } };
  }
  const body = parseJsonBody(response);
  if (status !== 200 || typeof body.token !== 'string') {
    return { status, body: { code: sanitizePairingErrorCode(body.code, `HTTP_${status}`) } };
  }
  const { session, environment } = await saveSession(storage, origin, body, payload.label);
  return { status, body: { session, environment } };
}

/**
 * Pairs with `explicitOrigin`, or with the current server. The server becomes the current one
 * only after the pairing has succeeded. Never throws.
 */
export async function redeemPairingCode(
  native: NativePlatform,
  storage: SecureStorage,
  code: string,
  explicitOrigin?: string | null,
): Promise<PairOutcome> {
  try {
    const requestedOrigin = explicitOrigin ?? (await storage.getServerOrigin());
    const { origin } = validateTolvaServerOrigin(requestedOrigin);
    const { body } = await requestPairing(native, storage, origin, { code });
    if (typeof body.code === 'string') return { ok: false, error: body.code };
    await storage.setServerOrigin(origin);
    return { ok: true };
  } catch (error) {
    const errorCode = sanitizePairingErrorCode(getErrorCode(error), 'ERR_PAIRING_FAILED');
    return { ok: false, error: errorCode };
  }
}
