import type { NativePlatform } from '../native';
import { askServer } from '../server/askServer';
import { codeOf, validateTolvaServerOrigin } from '../server/origin';
import type { SecureStorage } from '../server/secureStorage';
import { isForbiddenRedirect, jsonOf } from '../transport/answers';

export const ERR_PAIRING_REDIRECT_FORBIDDEN = 'ERR_PAIRING_REDIRECT_FORBIDDEN';

export type PairOutcome = { ok: true } | { ok: false; error: string };

type Json = Record<string, unknown>;

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** Server texts reach the user only in the form of a code. */
export function sanitizePairingErrorCode(candidate: unknown, fallback: string): string {
  const code = trimmed(candidate);
  return /^[A-Za-z0-9_.-]{2,64}$/.test(code) ? code : fallback;
}

const deviceLabel = { ios: 'Tolva Mobile · iOS', android: 'Tolva Mobile · Android' };

/** The phone has one name, however it pairs. */
export const buildNativePairPayload = (
  { code, attemptId }: Json,
  surface: NativePlatform['platform'],
) => ({
  code: trimmed(code),
  label: deviceLabel[surface],
  cookie: false,
  attemptId: typeof attemptId === 'string' && attemptId ? attemptId : crypto.randomUUID(),
});

/** Keeps the credential of an answer that lets this phone in, and gives what the page may see. */
export async function keepSession(
  storage: SecureStorage,
  origin: string,
  { token, ...answer }: Json,
  label?: string,
): Promise<Json> {
  const [session, environment] = [answer.session, answer.environment] as (Json | undefined)[];
  await storage.setDeviceCredential(origin, token, {
    serverName: environment?.label,
    sessionId: session?.id,
    deviceLabel: session?.label ?? label,
    expiresAt: session?.expiresAt,
  });
  return answer;
}

/** Trades a one-time code for the phone's credential at that server. */
export async function askToPair(
  { http, platform }: NativePlatform,
  storage: SecureStorage,
  origin: string,
  wanted: Json,
): Promise<{ status: number; body: Json }> {
  const payload = buildNativePairPayload(wanted, platform);
  const answer = await askServer(http, `${origin}/api/auth/pair`, { seconds: 15, body: payload });
  const status = answer.status || 401;
  if (isForbiddenRedirect(status, answer.url, origin)) {
    return { status: 403, body: { code: ERR_PAIRING_REDIRECT_FORBIDDEN } };
  }
  const body = jsonOf(answer);
  if (status !== 200 || typeof body.token !== 'string') {
    return { status, body: { code: sanitizePairingErrorCode(body.code, `HTTP_${status}`) } };
  }
  const { session, environment } = await keepSession(storage, origin, body, payload.label);
  return { status, body: { session, environment } };
}

/** Pairs with the server in use, or with the one that the person has named. That one becomes the
 * server in use only when it has let the phone in. Never throws. */
export async function redeemPairingCode(
  native: NativePlatform,
  storage: SecureStorage,
  code: string,
  explicitOrigin?: string | null,
): Promise<PairOutcome> {
  try {
    const chosen = explicitOrigin ?? (await storage.getServerOrigin());
    const { origin } = validateTolvaServerOrigin(chosen);
    const { body } = await askToPair(native, storage, origin, { code });
    if (typeof body.code === 'string') return { ok: false, error: body.code };
    await storage.setServerOrigin(origin);
    return { ok: true };
  } catch (error) {
    const reason = sanitizePairingErrorCode(codeOf(error), 'ERR_PAIRING_FAILED');
    return { ok: false, error: reason };
  }
}
