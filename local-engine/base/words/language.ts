import type { Answer } from '../../bot/turn/turn';
import type { Workspace } from '../../context';
import type { Database } from '../database/database';
import { russian } from './samples/russian';
import { timeZoneOf } from './timeZone';

export type Language = 'en' | 'ru';

/** Two devices of one person may read in two languages: each is answered in its own. */
export const languageOf = ({ language, languages, person }: Workspace): Language =>
  language ?? languages.get(person) ?? 'en';

const META = 'language.';

export const openLanguages = (db: Database): Map<string, Language> =>
  new Map(
    db
      .all<{ id: string; value: Language }>(
        'SELECT substr(key, ?) AS id, value FROM meta WHERE substr(key, 1, ?) = ?',
        META.length + 1,
        META.length,
        META,
      )
      .map(({ id, value }) => [id, value]),
  );

export function keepLanguage({ db, languages, person }: Workspace, language: Language): void {
  if (languages.get(person) === language) return;
  languages.set(person, language);
  const sql = 'INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)';
  db.attempt(() => db.run(sql, META + person, language));
}

export const localeOf = (w: Workspace): string => (languageOf(w) === 'ru' ? 'ru-RU' : 'en-US');

/** A moment as one says it where the user lives: a day without its year, and the time. */
export function sayTime(w: Workspace, at: number): string {
  const day = { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' } as const;
  const timeZone = timeZoneOf(w);
  return new Date(at).toLocaleString(localeOf(w), { ...day, hourCycle: 'h23', timeZone });
}

export type TextValues = Record<string, string | number>;

export const fill = (text: string, values: TextValues): string =>
  text.replace(/\{(\w+)\}/g, (place, name: string) => String(values[name] ?? place));

/** A text of the practice bot in the language in which the page is read. */
export const phrase = (w: Workspace, text: string, values: TextValues = {}): string =>
  fill((languageOf(w) === 'ru' && russian[text]) || text, values);

/** Only these hold words; others are names and kinds that the client knows. */
const worded = /^(text|html|title|subtitle|label|description|placeholder|reason|site|options)$/;

function inWords<Value>(w: Workspace, value: Value, name = ''): Value {
  if (typeof value === 'string') return (worded.test(name) ? phrase(w, value) : value) as Value;
  if (Array.isArray(value)) return value.map((item) => inWords(w, item, name)) as Value;
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value;
  // Each reader gets them in their own language.
  if (name === 'words' || name === 'wording') return value;
  const entries = Object.entries(value).map(([key, part]) => [key, inWords(w, part, key)]);
  return Object.fromEntries(entries) as Value;
}

/** The same answer with every text that stands in the catalogue said in the page's language. */
export function inLanguage(w: Workspace, answer: Answer): Answer {
  const { atEnd, ...parts } = answer;
  if (languageOf(w) === 'en') return answer;
  return { ...inWords(w, parts), ...(atEnd && { atEnd: () => inWords(w, atEnd()) }) };
}
