import type { LanguageModelMiddleware } from 'ai';
import { isRecord } from '../../base/http/input';

function replaceSurrogates<Value>(value: Value): Value {
  if (typeof value === 'string') return value.replace(/\p{Surrogate}/gu, '\ufffd') as Value;
  if (Array.isArray(value)) return value.map(replaceSurrogates) as Value;
  // Objects such as binary data and URLs stay as they are.
  const isPlain = isRecord(value) && Object.getPrototypeOf(value) === Object.prototype;
  if (!isPlain) return value;
  const fields = Object.entries(value).map(([name, part]) => [name, replaceSurrogates(part)]);
  return Object.fromEntries(fields) as Value;
}

/**
 * A long text may be cut in the middle of a character. Providers reject the half that is left,
 * and with it every later request of the conversation.
 */
export const replaceBrokenCharacters: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  transformParams: async ({ params }) => ({
    ...params,
    prompt: replaceSurrogates(params.prompt),
    tools: replaceSurrogates(params.tools),
  }),
};
