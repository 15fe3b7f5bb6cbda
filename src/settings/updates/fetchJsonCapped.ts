import { engineFetch } from '../../engine/client/engineFetch';

const MAX_BYTES = 256_000;
const TIMEOUT_MS = 8000;

const tooLarge = () => new Error('Feed response is too large');

async function readCapped(response: Response): Promise<unknown> {
  if (Number(response.headers.get('content-length')) > MAX_BYTES) throw tooLarge();
  const text = await response.text();
  if (new TextEncoder().encode(text).length > MAX_BYTES) throw tooLarge();
  return JSON.parse(text);
}

/**
 * Loads a small JSON file and rejects redirects. An error response, such as that for an
 * unsupported version, may have no body.
 */
export async function fetchJsonCapped(
  path: string,
): Promise<{ ok: boolean; status: number; value: unknown }> {
  const response = await engineFetch(path, {
    redirect: 'error',
    credentials: 'same-origin',
    cache: 'no-store',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  const { ok, status } = response;
  const value = await readCapped(response).catch((error) => {
    if (ok) throw error;
    return null;
  });
  return { ok, status, value };
}
