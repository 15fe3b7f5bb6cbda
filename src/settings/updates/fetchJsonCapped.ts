import { engineFetch } from '../../engine/client/engineFetch';

const MOST_BYTES = 256_000;
const TIMEOUT_MS = 8000;

const tooLarge = () => new Error('Feed response is too large');

async function readCapped(response: Response): Promise<unknown> {
  if (Number(response.headers.get('content-length')) > MOST_BYTES) throw tooLarge();
  const text = await response.text();
  if (new TextEncoder().encode(text).length > MOST_BYTES) throw tooLarge();
  return JSON.parse(text);
}

/** Reads a small file of JSON and follows no redirect. A refused version may come without a body. */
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
