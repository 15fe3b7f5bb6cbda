import type { NativePlatform } from '../native';
import { DEFAULT_TOLVA_CLOUD_ORIGIN } from '../server/origin';

const FILES = ['/connector-hub/aggregator-catalog.json', '/connector-hub/aggregator-health.json'];

/** What the cloud publishes about services; the paired server has no say in it. */
export const isCatalogueFile = (address: string, method = 'GET'): boolean =>
  DEFAULT_TOLVA_CLOUD_ORIGIN !== null && FILES.includes(address) && method.toUpperCase() === 'GET';

export async function readCatalogueFile(
  http: NativePlatform['http'],
  path: string,
): Promise<Response> {
  const url = `${DEFAULT_TOLVA_CLOUD_ORIGIN}${path}`;
  const answer = await http({
    method: 'GET',
    url,
    headers: { accept: 'application/json' },
    connectTimeout: 1500,
    readTimeout: 1800,
    disableRedirects: true,
  });
  const isJson = /^application\/json(?:;|$)/i.test(answer.headers['content-type'] ?? '');
  if (answer.status !== 200 || answer.url !== url || !isJson) {
    return new Response(null, { status: 502 });
  }
  return new Response(answer.body, { headers: { 'content-type': 'application/json' } });
}
