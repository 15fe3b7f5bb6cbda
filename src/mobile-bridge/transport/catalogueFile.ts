/*
 * Recognises two fixed catalogue paths and fetches them from the cloud origin through the phone.
 * Call `isCatalogueFile` first: it rules out a null origin, which `fetchCatalogueFile` would write
 * into its URL as text.
 */
import type { NativePlatform } from '../nativePlatform';
import { DEFAULT_TOLVA_CLOUD_ORIGIN } from '../server/serverOrigin';

/**
 * Addresses are compared exactly, so a query or a full URL does not match.
 */
const CATALOGUE_FILES = [
  '/connector-hub/aggregator-catalog.json',
  '/connector-hub/aggregator-health.json',
];

/**
 * True for the service catalogue, which always comes from the cloud and not from the paired
 * server.
 */
export const isCatalogueFile = (address: string, method = 'GET'): boolean =>
  DEFAULT_TOLVA_CLOUD_ORIGIN !== null &&
  CATALOGUE_FILES.includes(address) &&
  method.toUpperCase() === 'GET';

export async function fetchCatalogueFile(
  http: NativePlatform['http'],
  path: string,
): Promise<Response> {
  const url = `${DEFAULT_TOLVA_CLOUD_ORIGIN}${path}`;
  const response = await http({
    method: 'GET',
    url,
    headers: { accept: 'application/json' },
    connectTimeout: 1500,
    readTimeout: 1800,
    disableRedirects: true,
  });
  const isJson = /^application\/json(?:;|$)/i.test(response.headers['content-type'] ?? '');
  // An answer from another URL or of another type becomes an empty 502, while a failed request
  // rejects.
  if (response.status !== 200 || response.url !== url || !isJson) {
    return new Response(null, { status: 502 });
  }
  return new Response(response.body, { headers: { 'content-type': 'application/json' } });
}
