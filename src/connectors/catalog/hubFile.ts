import { asRecord } from '../../engine/records/coerce';

interface HubFile {
  path: string;
  timeoutMs: number;
  maxLength: number;
}

/** Reads one of the files that a deployment publishes beside the client. Fails for anything that is
 * not a short JSON document. */
export async function readHubFile(
  { path, timeoutMs, maxLength }: HubFile,
  send: typeof fetch,
): Promise<unknown> {
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(), timeoutMs);
  try {
    const response = await send(path, {
      cache: 'no-store',
      credentials: 'omit',
      headers: { accept: 'application/json' },
      signal: stop.signal,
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

/** The list or record under `aggregators`, which both files have. */
export const aggregatorsOf = (document: unknown): unknown => asRecord(document).aggregators;
