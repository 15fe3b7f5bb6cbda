import type { LanguageModelMiddleware } from 'ai';
import { isRecord } from '../../base/http/input';

function repair<Value>(value: Value): Value {
  if (typeof value === 'string') return value.replace(/\p{Surrogate}/gu, '\ufffd') as Value;
  if (Array.isArray(value)) return value.map(repair) as Value;
  // Pictures and addresses stay as they are.
  const isPlain = isRecord(value) && Object.getPrototypeOf(value) === Object.prototype;
  if (!isPlain) return value;
  const fields = Object.entries(value).map(([name, part]) => [name, repair(part)]);
  return Object.fromEntries(fields) as Value;
}

/** A long text may be cut through the middle of a character. Makers refuse the half that is left, and
 * with it every later request of the conversation. */
export const wholeCharacters: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  transformParams: async ({ params }) => ({
    ...params,
    prompt: repair(params.prompt),
    tools: repair(params.tools),
  }),
};
