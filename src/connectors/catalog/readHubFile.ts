import { asRecord } from '../../engine/records/coerce';

interface HubFile {
  path: string;
  timeoutMs: number;
  maxLength: number;
}

/**
 * Reads a JSON file that the deployment publishes in `connector-hub/`. Rejects if the file is
 * missing, too long or not JSON.
 */
export async function readHubFile(
  { path, timeoutMs, maxLength }: HubFile,
  fetchFile: typeof fetch,
): Promise<unknown> {
  const abortController = new AbortController();
  const timer = setTimeout(() => abortController.abort(), timeoutMs);
  try {
    const response = await fetchFile(path, {
      cache: 'no-store',
      credentials: 'omit',
      headers: { accept: 'application/json' },
      signal: abortController.signal,
    });
    const type = response.headers.get('content-type') ?? '';
    if (!response.ok || !/json/i.test(type)) throw new Error(`${path} is missing`);
    const text = await response.text();
    if (text.length > maxLength) throw new Error(`${path} is too long`);
    return JSON.parse(text);
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The published catalogue and the health reports both store their data in the field
 * `aggregators`.
 */
export const getAggregators = (document: unknown): unknown => asRecord(document).aggregators;
