import { unescape as decode } from 'node:querystring';
import { isRecord } from '../base/http/input';
import { parseJson } from '../base/parseJson';
import { valueName } from './findPaths';

// Finds the texts in the arguments of a call that can name files.

/** Arguments with what is written, as in `newText`. */
const contentField =
  /^(text|content|message|comment|body|description|observation|str|string|patch|diff)s?$/i;
/** Arguments with what a program looks for, as in `extension: ".ts"` and `search: ".card"`. */
const soughtField =
  /^(search|find|replace(ment)?|query|pattern|selector|filter|type|extension|ext|suffix)(e?s)?$/i;
const getLastWord = (field: string): string => field.split(/[_-]|(?=[A-Z])/).at(-1) ?? '';

/** `.env`, `.git` and start files such as `.bashrc` count as names wherever they stand. */
const isEnding = (value: unknown): boolean =>
  typeof value === 'string' && value.startsWith('.') && !/[\\/]|\.(env|git|\w*rc\b)/i.test(value);

/** Returns the arguments without what looks like a new file there, but is only looked for. */
export const leaveOutSought = (input: Record<string, unknown>): Record<string, unknown> =>
  JSON.parse(
    JSON.stringify(input, (field, value) =>
      soughtField.test(getLastWord(field)) ? [value].flat().filter((one) => !isEnding(one)) : value,
    ),
  );

/** Arguments such as `source_file`, where a plain word such as `Makefile` names a file too. */
const pathField = /(path|file|file_?name|source|destination|target)s?$/i;
const listPlainFiles = (field: string, value: unknown): string[] =>
  [value]
    .flat()
    .filter((one) => pathField.test(field) && typeof one === 'string' && /^[^\\/.\s]+$/.test(one))
    .map((one) => `./${one}`);

/** Where a patch names its files, with or without `a/` and `b/` before them. */
const patchedFile =
  /^(?:---|\+\+\+|\*\*\* [\w ]+:|(?:rename|copy) (?:from|to)) "?(?!\/dev\/null)([^"\t\r\n]+)/gm;
const listPatched = (text: string): string[] =>
  [...text.matchAll(patchedFile)].flatMap(([, name = '']) => [name, name.replace(/^[ab]\//, '')]);

/** What can stand around a name, as in `@a.txt`, `a.txt:10` and `a.txt#top`. */
const addition = /^@|(?<=\w)(#|:\d).*$/g;

/** The part before the path in an address such as `notes:///May.txt`. Those of the web name no files. */
const scheme = /^(?!https?:)[a-z][\w+.-]+:[\\/]{2,}/i;

/**
 * Returns the texts in the arguments of a call that can name files. Python servers also take a list that
 * is written as a text, and others `a.txt,b.txt`.
 */
export function listNames(value: unknown, isReading: boolean, isContent = false): string[] {
  if (Array.isArray(value)) return value.flatMap((part) => listNames(part, isReading, isContent));
  if (isRecord(value))
    return Object.entries(value).flatMap(([field, part]) => {
      // What a search leaves out is not opened, and a call that only reads writes no contents.
      const hasNoNames =
        /exclude|ignore/i.test(field) || (!isReading && contentField.test(getLastWord(field)));
      const names = hasNoNames ? [] : [field, ...listPlainFiles(field, part)];
      return [...names, ...listNames(part, isReading, hasNoNames)];
    });
  if (isContent) return listPatched(String(value));
  // Programs themselves remove blanks and quotation marks around a path.
  const text = String(value ?? '')
    .trim()
    .replace(/^["']|["']$/g, '');
  const list = /^[[{]/.test(text) ? parseJson(text) : null;
  if (list) return listNames(list, isReading);
  const parts = /^[^\s,;|]+([,;|\n]\s*[^\s,;|]+)+$/.test(text) ? text.split(/[,;|\n]\s*/) : [];
  return [text, ...parts, ...listPatched(text)].flatMap((name) => {
    const forms = [valueName, scheme, addition].map((part) => name.replace(part, '')).concat(name);
    return [...forms, ...forms.map((form) => decode(form))];
  });
}
