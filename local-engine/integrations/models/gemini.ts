/*
 * Sends requests to the Gemini API and picks images and models out of the answers. callGemini
 * returns the parsed JSON as unknown, and both findInlineData and listGeminiModels read it through
 * readListField, so a missing or oddly shaped part gives an empty list instead of an exception.
 */
import { isRecord } from '../../base/http/input';
import { callService } from './callService';

export const GEMINI_URL = 'https://generativelanguage.googleapis.com/v1beta';

interface GeminiAccess {
  url: string;
  key: string;
}

export async function callGemini(
  { url, key }: GeminiAccess,
  path: string,
  body?: object,
  signal?: AbortSignal,
): Promise<unknown> {
  const headers = { 'x-goog-api-key': key };
  const response = await callService(url + path, { headers, body, signal, timeoutMs: 120_000 });
  // A body that is not JSON becomes null, which the readers below treat like an answer without
  // entries.
  return response.json().catch(() => null);
}

const readListField = (value: unknown, field: string): unknown[] => {
  const list = isRecord(value) ? value[field] : null;
  return Array.isArray(list) ? list : [];
};

/** Returns the images or sounds that a response contains. */
export function findInlineData(response: unknown): { mime: string; content: Buffer }[] {
  const parts = readListField(response, 'candidates').flatMap((one) =>
    readListField(isRecord(one) && one.content, 'parts'),
  );
  return parts.flatMap((part) => {
    const file = isRecord(part) ? part.inlineData : null;
    // Text parts have no inlineData and are dropped here, so the result can be empty.
    if (!isRecord(file) || typeof file.data !== 'string') return [];
    return [{ mime: String(file.mimeType), content: Buffer.from(file.data, 'base64') }];
  });
}

interface GeminiModel {
  id: string;
  name: string;
  methods: unknown[];
}

export async function listGeminiModels(access: GeminiAccess): Promise<GeminiModel[]> {
  const response = await callGemini(access, '/models?pageSize=1000');
  // The id loses its prefix, `models/abc` becoming `abc`, because callers build paths such as
  // `/models/abc:generateContent` from it.
  return readListField(response, 'models')
    .filter(isRecord)
    .map((model) => ({
      id: String(model.name).replace(/^models\//, ''),
      name: String(model.displayName ?? model.name),
      methods: readListField(model, 'supportedGenerationMethods'),
    }));
}
