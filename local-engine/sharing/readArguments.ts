import { unescape as decode } from 'node:querystring';
import { isRecord } from '../base/http/input';
import { parseJson } from '../base/parseJson';
import { valueName } from './findPaths';

// Finds the texts in the arguments of a call that can name files. The argument decides whether a text
// names a file that need not exist yet: `folder: "home/garden"` does, and `tag: "home/garden"` does not.

export interface ArgumentName {
  text: string;
  canBeNew: boolean;
  /** It is looked for in texts, and opens no file of this name. */
  isSearched: boolean;
}

/** What the texts of an argument are: names of files, or of parts of them, or what is written. */
type Meaning = 'file' | 'part' | 'content' | 'search' | 'other';

/** Arguments with what is written, as in `newText`. */
const contentField =
  /^(text|content|message|comment|body|description|observation|str|string|patch|diff)s?$/i;
/** Such as `source`, `filename`, `new_name` and `pathInProject` */
const fileWord =
  /^((file|folder|dir|directory|source|src|destination|dest|target|output)s?|directories|filenames?)$/i;
const fileField = /(?<!x)path|(^|new|old|file)[_-]?names?$/i;

function findMeaning(field: string, isReading: boolean): Meaning {
  const lastWord = field.split(/[_-]|(?=[A-Z])/).at(-1) ?? '';
  const isFile = fileWord.test(lastWord) || fileField.test(field);
  // What a search leaves out is not opened, unless a single file lists it.
  if (/exclude|ignore/i.test(field) && !(isFile && !/s$/i.test(field))) return 'content';
  if (isFile) return 'file';
  // A call that only reads writes no contents.
  if (!isReading && contentField.test(lastWord)) return 'content';
  if (/query|search|pattern|term|keyword|filter/i.test(field)) return 'search';
  return /names?$/i.test(field) ? 'part' : 'other';
}

/** Paths such as `./a.js`, `.env`, `.git` and start files such as `.bashrc` count wherever they stand. */
const clearName = /^(\.{1,2}[\\/]|\.(env|git|\w*rc)\b\S*$)/i;

/** Where a patch names its files, with or without `a/` and `b/` before them. */
const patchedFile =
  /^(?:---|\+\+\+|\*\*\* [\w ]+:|(?:rename|copy) (?:from|to)) "?(?!\/dev\/null)([^"\t\r\n]+)/gm;
const listPatched = (text: string): ArgumentName[] =>
  [...text.matchAll(patchedFile)]
    .flatMap(([, name = '']) => [name, name.replace(/^[ab]\//, '')])
    .map((name) => ({ text: name, canBeNew: true, isSearched: false }));

/** What can stand around a name, as in `@a.txt`, `a.txt:10` and `a.txt#top`. */
const addition = /^@|(?<=\w)(#|:\d).*$/g;

/** The part before the path in an address such as `notes:///May.txt`. Those of the web name no files. */
const scheme = /^(?!https?:)[a-z][\w+.-]+:[\\/]{2,}/i;

/** Returns a text and what else it can mean: some programs take `a.txt,b.txt`, and others `a%20b.txt`. */
function listReadings(text: string, meaning: Meaning): ArgumentName[] {
  const parts = /^[^\s,;|]+([,;|\n]\s*[^\s,;|]+)+$/.test(text) ? text.split(/[,;|\n]\s*/) : [];
  const readings = [text, ...parts].flatMap((name) => {
    const forms = [valueName, scheme, addition].map((part) => name.replace(part, '')).concat(name);
    return [...forms, ...forms.map((form) => decode(form))];
  });
  const canBeNew = (name: string) =>
    clearName.test(name) ||
    (meaning === 'file' && name === text) ||
    // `script_name` names a file by this, and `sheet_name` a part of one.
    (/^(file|part|content)$/.test(meaning) && /\.\w+$/.test(name));
  const isSearched = meaning === 'search';
  return [...new Set(readings)].map((name) => ({
    text: name,
    canBeNew: canBeNew(name),
    isSearched,
  }));
}

/**
 * Returns the texts in the arguments of a call that can name files. Python servers also take a list that
 * is written as a text.
 */
export function listNames(
  value: unknown,
  isReading: boolean,
  meaning: Meaning = 'other',
): ArgumentName[] {
  if (Array.isArray(value)) return value.flatMap((part) => listNames(part, isReading, meaning));
  if (isRecord(value))
    return Object.entries(value).flatMap(([field, part]) => {
      const own = findMeaning(field, isReading);
      // As in `files: { "a.js": "…" }`
      const isName = own !== 'content' || /[\\/.]/.test(field);
      const names = isName ? listReadings(field, 'part') : [];
      return [...names, ...listNames(part, isReading, own)];
    });
  if (meaning === 'content') return listPatched(String(value));
  // Some programs remove blanks and quotation marks around a path, and others don't.
  const sent = String(value ?? '');
  const text = sent.trim().replace(/^["']|["']$/g, '');
  const asSent =
    sent === text ? [] : [{ text: sent, canBeNew: meaning === 'file', isSearched: false }];
  const list = /^[[{]/.test(text) ? parseJson(text) : null;
  if (list) return [...asSent, ...listNames(list, isReading, meaning)];
  return [...asSent, ...listReadings(text, meaning), ...listPatched(text)];
}
