import type { Workspace } from '../context';
import { russian } from './samples/russian';
import type { Answer } from './turn';

export type Language = 'en' | 'ru';

export const languageOf = ({ languages, accountId }: Workspace): Language =>
  languages.get(accountId) ?? 'en';

export type TextValues = Record<string, string | number>;

export const fill = (text: string, values: TextValues): string =>
  text.replace(/\{(\w+)\}/g, (place, name: string) => String(values[name] ?? place));

/** A text of the practice bot in the language in which the page is read. */
export const phrase = (w: Workspace, text: string, values: TextValues = {}): string =>
  fill((languageOf(w) === 'ru' && russian[text]) || text, values);

/** Only these hold words; others are names and kinds that the client knows. */
const worded = /^(text|title|subtitle|label|description|placeholder|reason|site|options)$/;

function inWords<Value>(w: Workspace, value: Value, name = ''): Value {
  if (typeof value === 'string') return (worded.test(name) ? phrase(w, value) : value) as Value;
  if (Array.isArray(value)) return value.map((item) => inWords(w, item, name)) as Value;
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value;
  const entries = Object.entries(value).map(([key, part]) => [key, inWords(w, part, key)]);
  return Object.fromEntries(entries) as Value;
}

/** The same answer with every text that stands in the catalogue said in the page's language. */
export function inLanguage(w: Workspace, answer: Answer): Answer {
  const { atEnd, ...parts } = answer;
  if (languageOf(w) === 'en') return answer;
  return { ...inWords(w, parts), ...(atEnd && { atEnd: () => inWords(w, atEnd()) }) };
}
