import type { NativePlatform } from '../native';
import { jsonOf } from '../transport/answers';
import { askServer } from './askServer';
import { codeOf, validateTolvaServerOrigin } from './origin';
import type { SecureStorage } from './secureStorage';

export interface EndpointCheck {
  ok: boolean;
  origin: string;
  brandName: string;
  authenticated: boolean;
  status: number;
  errorCode?: string;
}

type Http = NativePlatform['http'];

const readBrand = (http: Http, origin: string): Promise<string> =>
  askServer(http, `${origin}/api/brand`, { seconds: 6 }).then(
    (answer) => {
      const { brand } = jsonOf(answer) as { brand?: { name?: unknown } };
      return answer.status === 200 && brand?.name ? String(brand.name) : 'Tolva';
    },
    () => 'Tolva',
  );

/** Asks a server how it is, and whether it still knows this phone. Never throws. */
export async function verifyServerEndpoint(
  http: Http,
  storage: SecureStorage,
  rawOrigin: string,
): Promise<EndpointCheck> {
  const failed = { ok: false, brandName: 'Tolva', authenticated: false, status: 0 };
  let origin: string;
  try {
    origin = validateTolvaServerOrigin(rawOrigin).origin;
  } catch (error) {
    return { ...failed, origin: rawOrigin, errorCode: codeOf(error) };
  }
  try {
    const credential = await storage.getDeviceCredential(origin);
    const { status } = await askServer(http, `${origin}/api/health`, { seconds: 8 });
    const brandName = await readBrand(http, origin);
    let authenticated = false;
    if (credential) {
      const session = await askServer(http, `${origin}/api/auth/session`, {
        seconds: 8,
        credential,
      });
      authenticated = session.status === 200 && jsonOf(session).kind === 'session';
      if (session.status === 401) await storage.clearDeviceCredential(origin, credential);
    }
    const ok = status === 200;
    const found = { ok, origin, brandName, authenticated, status };
    return ok ? found : { ...found, errorCode: `HTTP_${status || 0}` };
  } catch {
    return { ...failed, origin, errorCode: 'ERR_TLS_OR_NETWORK_UNREACHABLE' };
  }
}
