/*
 * Judges a server by up to three requests, made one after another. The health status alone decides
 * `ok`, the brand request only supplies a name, and the session request is made only if a
 * credential is stored for the origin. Storage is more than read here: a session answer of 401
 * also clears the credential.
 */
import type { NativePlatform, NativeResponse } from '../nativePlatform';
import { parseJsonBody } from '../transport/nativeResponse';
import type { SecureStorage } from './secureStorage';
import { sendServerRequest } from './sendServerRequest';
import { getErrorCode, validateTolvaServerOrigin } from './serverOrigin';

export interface EndpointCheck {
  ok: boolean;
  origin: string;
  brandName: string;
  authenticated: boolean;
  status: number;
  errorCode?: string;
}

type Http = NativePlatform['http'];

/**
 * The body is parsed before the status is looked at, so an HTML error page ends in the `catch` and
 * gives the default name too.
 */
const fetchBrandName = (http: Http, origin: string): Promise<string> =>
  sendServerRequest(http, `${origin}/api/brand`, { seconds: 6 })
    .then((response) => {
      const { brand } = parseJsonBody(response) as { brand?: { name?: unknown } };
      return response.status === 200 && brand?.name ? String(brand.name) : 'Tolva';
    })
    .catch(() => 'Tolva');

/** A response that is not JSON, for example the page of a proxy, only means "not signed in". */
function isSession(response: NativeResponse): boolean {
  try {
    return response.status === 200 && parseJsonBody(response).kind === 'session';
  } catch {
    return false;
  }
}

/**
 * Checks whether a server responds and whether it still accepts this phone's credential. Never
 * throws.
 */
export async function verifyServerEndpoint(
  http: Http,
  storage: SecureStorage,
  rawOrigin: string,
): Promise<EndpointCheck> {
  const failure = { ok: false, brandName: 'Tolva', authenticated: false, status: 0 };
  let origin: string;
  try {
    origin = validateTolvaServerOrigin(rawOrigin).origin;
  } catch (error) {
    // No normalised origin exists at this point, so the caller gets its own input back.
    return { ...failure, origin: rawOrigin, errorCode: getErrorCode(error) };
  }
  try {
    const credential = await storage.getDeviceCredential(origin);
    const { status } = await sendServerRequest(http, `${origin}/api/health`, { seconds: 8 });
    const brandName = await fetchBrandName(http, origin);
    let authenticated = false;
    if (credential) {
      const session = await sendServerRequest(http, `${origin}/api/auth/session`, {
        seconds: 8,
        credential,
      });
      authenticated = isSession(session);
      // Passing the credential that was read above keeps a newer one, stored during the request,
      // from being deleted.
      if (session.status === 401) await storage.clearDeviceCredential(origin, credential);
    }
    const ok = status === 200;
    const check = { ok, origin, brandName, authenticated, status };
    // A health status of 503 gives `HTTP_503`, even if brand and session were answered well.
    return ok ? check : { ...check, errorCode: `HTTP_${status || 0}` };
  } catch {
    // An exception in the session request also ends here, and discards a good health status and
    // brand name.
    return { ...failure, origin, errorCode: 'ERR_TLS_OR_NETWORK_UNREACHABLE' };
  }
}
