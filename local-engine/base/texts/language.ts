import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { formatCountedNoun } from '../../../src/i18n/pluralForms';
import type { Workspace } from '../../context';
import type { Database } from '../database/database';
import { russian } from './russian/russian';
import { timeZoneOf } from './timeZone';

export type Language = 'en' | 'ru';

/**
 * Returns the language for the reader. The language of the current request comes first, because
 * two devices of one person may use different languages.
 */
export const languageOf = ({ language, languages, person }: Workspace): Language =>
  language ?? languages.get(person) ?? 'en';

const META_PREFIX = 'language.';

export const loadLanguages = (db: Database): Map<string, Language> =>
  new Map(
    db
      .all<{ id: string; value: Language }>(
        'SELECT substr(key, ?) AS id, value FROM meta WHERE substr(key, 1, ?) = ?',
        META_PREFIX.length + 1,
        META_PREFIX.length,
        META_PREFIX,
      )
      .map(({ id, value }) => [id, value]),
  );

export function saveLanguage({ db, languages, person }: Workspace, language: Language): void {
  if (languages.get(person) === language) return;
  languages.set(person, language);
  const sql = 'INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)';
  db.attempt(() => db.run(sql, META_PREFIX + person, language));
}

export const localeOf = (w: Workspace): string => (languageOf(w) === 'ru' ? 'ru-RU' : 'en-US');

/** Formats a time in the person's time zone, with day and month but without the year. */
export function formatTime(w: Workspace, at: number): string {
  if (!isUsableTime(at)) return '?';
  const day = { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' } as const;
  const timeZone = timeZoneOf(w);
  return new Date(at).toLocaleString(localeOf(w), { ...day, timeZone });
}

export type TextValues = Record<string, string | number>;

/** Formats a date such as 2027-01-05 with its month, and with its year if it is not the current one. */
export function formatDay(w: Workspace, day: string): string {
  const at = Date.parse(`${day}T00:00Z`);
  if (!isUsableTime(at)) return day;
  const isThisYear = day.startsWith(String(new Date(w.clock.now()).getFullYear()));
  return new Date(at).toLocaleDateString(localeOf(w), {
    day: 'numeric',
    month: 'long',
    year: isThisYear ? undefined : 'numeric',
    timeZone: 'UTC',
  });
}

/**
 * Inserts the values. A value in quotation marks cannot end them: it gets other ones inside. An
 * English noun after a number gets the singular if the number is 1.
 */
export const fillTemplate = (text: string, values: TextValues): string =>
  text.replace(
    /([“«]?)\{(\w+)\}(?: ([a-z]+))?/g,
    (place, mark: string, name: string, noun?: string) => {
      const value = values[name] ?? null;
      if (value === null) return place;
      const shown = mark ? String(value).replace(/[“”«»]/g, "'") : value;
      return `${mark}${shown}${noun ? ` ${formatCountedNoun(value, noun)}` : ''}`;
    },
  );

/** Translates an English text of the engine for the reader and fills in its values. */
export const translate = (w: Workspace, text: string, values: TextValues = {}): string =>
  fillTemplate((languageOf(w) === 'ru' && russian[text]) || text, values);
