/*
 * Asks the Gemini API through askService and picks models and files out of its answers. Answers
 * stay unknown until listIn and isRecord have looked at them, so a missing or odd field gives an
 * empty list instead of an exception.
 */
import { isRecord } from '../../base/http/input';
import { askService } from './askService';

export const GEMINI = 'https://generativelanguage.googleapis.com/v1beta';

interface Access {
  url: string;
  key: string;
}

export async function askGemini(
  { url, key }: Access,
  path: string,
  body?: object,
  signal?: AbortSignal,
): Promise<unknown> {
  const headers = { 'x-goog-api-key': key };
  const answer = await askService(url + path, { headers, body, signal, within: 120_000 });
  // An answer that is not JSON becomes null, while a refusal thrown by askService still reaches
  // the caller.
  return answer.json().catch(() => null);
}

const listIn = (value: unknown, field: string): unknown[] => {
  const list = isRecord(value) ? value[field] : null;
  return Array.isArray(list) ? list : [];
};

/** The files that stand inside an answer: pictures or sound. */
export function findInlineData(answer: unknown): { mime: string; content: Buffer }[] {
  const parts = listIn(answer, 'candidates').flatMap((one) =>
    listIn(isRecord(one) && one.content, 'parts'),
  );
  return parts.flatMap((part) => {
    const file = isRecord(part) ? part.inlineData : null;
    // Parts without inline data, such as plain text, are passed over.
    if (!isRecord(file) || typeof file.data !== 'string') return [];
    return [{ mime: String(file.mimeType), content: Buffer.from(file.data, 'base64') }];
  });
}

interface GeminiModel {
  id: string;
  name: string;
  methods: unknown[];
}

export async function listGeminiModels(access: Access): Promise<GeminiModel[]> {
  const answer = await askGemini(access, '/models?pageSize=1000');
  // An id loses its prefix, so models/abc becomes abc, because makeFilm puts models/ into its path
  // itself.
  return listIn(answer, 'models')
    .filter(isRecord)
    .map((model) => ({
      id: String(model.name).replace(/^models\//, ''),
      name: String(model.displayName ?? model.name),
      methods: listIn(model, 'supportedGenerationMethods'),
    }));
}
