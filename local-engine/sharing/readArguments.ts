import { unescape as decode } from 'node:querystring';
import { isRecord } from '../base/http/input';
import { parseJson } from '../base/parseJson';
import { valueName } from './findPaths';

// Finds the texts in the arguments of a call that can name files. The argument decides whether a text
// names a file that need not exist yet: `folder: "home/garden"` does, and `tag: "home/garden"` does not.

export interface ArgumentName {
  text: string;
  /** What stands in the argument. A program understands it in one of several ways. */
  argument: string;
  canBeNew: boolean;
  /** It is looked for in texts, and opens no file of this name. */
  isSearched: boolean;
}

/** What the texts of an argument are: names of files, or of parts of them, or what is written. */
type Meaning = 'file' | 'part' | 'content' | 'search' | 'other';

/** Arguments with what is written, as in `newText`, also into the cells of a table. */
const contentField =
  /^(text|content|message|comment|body|description|observation|str|string|patch|diff|data|row|cell|record)s?$|^values$/i;
/** Such as `source`, `filename`, `new_name` and `pathInProject` */
const fileWord =
  /^((file|folder|dir|directory|source|src|destination|dest|target|output)s?|directories|filenames?)$/i;
/** Where a call puts something. In a search, these words also stand for times and towns. */
const goalField = /^(to|into|dst|location)$/i;
const fileField = /(?<!x)path|(^|new|old|file)[_-]?names?$/i;

function findMeaning(field: string, isReading: boolean): Meaning {
  const lastWord = field.split(/[_-]|(?=[A-Z])/).at(-1) ?? '';
  const isFile =
    fileWord.test(lastWord) || fileField.test(field) || (!isReading && goalField.test(lastWord));
  // What a search leaves out is not opened, unless a file lists it.
  if (/exclude|ignore/i.test(field)) return /(from|file|path)$/i.test(field) ? 'file' : 'content';
  if (isFile) return 'file';
  // A call that only reads writes no contents.
  if (!isReading && contentField.test(lastWord)) return 'content';
  if (/query|search|pattern|term|keyword|filter/i.test(field)) return 'search';
  if (isReading && /question|topic/i.test(field)) return 'search';
  return /names?$/i.test(field) ? 'part' : 'other';
}

/** Returns arguments without some of their fields, wherever these stand. */
function leaveOut(value: unknown, isLeftOut: (field: string, part: unknown) => boolean): unknown {
  if (Array.isArray(value)) return value.map((part) => leaveOut(part, isLeftOut));
  if (!isRecord(value)) return value;
  const others = Object.entries(value).filter(([field, part]) => !isLeftOut(field, part));
  return Object.fromEntries(others.map(([field, part]) => [field, leaveOut(part, isLeftOut)]));
}

/**
 * Returns the arguments that can name an address to open. What a tool writes into a file or looks for in one
 * opens nothing. Only its schema tells that it takes a file, because a guest can add any argument.
 */
export function leaveOutTexts(
  input: unknown,
  { properties }: Record<string, unknown>,
  isReading: boolean,
): unknown {
  const fields = isRecord(properties) ? Object.keys(properties) : [];
  const isOfFile = fields.some((field) => findMeaning(field, isReading) === 'file');
  const isText = (field: string) => /content|search/.test(findMeaning(field, isReading));
  return isOfFile ? leaveOut(input, isText) : input;
}

/** Returns arguments without paths. As an address, `notes.md` would be a site in Moldova. */
export const leaveOutPaths = (input: unknown): unknown =>
  leaveOut(
    input,
    (field, part) => /(?<!x)path/i.test(field) && !JSON.stringify(part).includes('://'),
  );

/** Paths such as `./a.js`, `.env`, `.git` and start files such as `.bashrc` count wherever they stand. */
const clearName = /^(\.{1,2}[\\/]|\.(env|git|\w*rc)\b\S*$)/i;

/** Where a patch names its files, with or without `a/` and `b/` before them */
const patchedFile =
  /^(?:---|\+\+\+|\*\*\* [\w ]+:|(?:rename|copy) (?:from|to)|diff --git .*) ("?)(?!\/dev\/null)((?:\\.|[^"\\\t\r\n])+)/gm;

/** Reads a name as Git does if it stands in quotation marks, with `\056` for a byte. */
function readQuoted(name: string): string {
  const bytes = Buffer.from(name).toString('latin1');
  const read = bytes.replace(/\\([0-7]{3}|.)/g, (_, code: string) =>
    code.length === 3 ? String.fromCharCode(Number.parseInt(code, 8)) : code,
  );
  return Buffer.from(read, 'latin1').toString();
}

const listPatched = (text: string): ArgumentName[] =>
  [...text.matchAll(patchedFile)]
    .map(([, mark, name = '']) => (mark ? readQuoted(name) : name))
    .flatMap((name) => [name, name.replace(/^[ab]\//, '')])
    .map((name) => ({ text: name, argument: name, canBeNew: true, isSearched: false }));

/** What programs leave out of a name, or read in another way, and what they take instead. */
const otherForms: [RegExp, string][] = [
  [valueName, ''],
  // What stands before the path in `notes:///May.txt` and `notes://home/May.txt`. Addresses of the web name
  // no files.
  [/^(?!https?:)[a-z][\w+.-]+:[\\/]{2}[^\\/]+[\\/]/i, ''],
  [/^(?!https?:)[a-z][\w+.-]+:[\\/]*/i, ''],
  // As in `@a.txt`, `a.txt:10`, `a.txt#top` and `a.txt?raw`
  [/^@|(?<=\w)([#?]|:\d).*$/g, ''],
  // As in `[[May]]`, `[.]env` and `**\/.env`
  [/[[\]{}]|\*\*[\\/]/g, ''],
  [/\\/g, '/'],
];

const MAX_CHOICES = 100;

/** Returns the names for which a pattern such as `{a,b}.txt` stands. */
function listChoices(pattern: string): string[] {
  const choices = [pattern];
  for (const choice of choices) {
    const [group, list = ''] = /\{([^{},]*,[^{}]*)\}/.exec(choice) ?? [];
    if (group) choices.push(...list.split(',').map((part) => choice.replace(group, () => part)));
    if (choices.length > MAX_CHOICES) throw new Error('This call names too many files.');
  }
  return choices;
}

/** What stands between names, as in `a.txt b.txt`, `[a](b.txt)` and `notes://open?file=b.txt` */
const betweenNames = /[^\p{L}\p{N}._~*/-]+/u;
/** As in "What does .env do?" */
const isSentence = (text: string): boolean =>
  (text.match(/(?<!\S)\p{L}+(?!\S)/gu)?.length ?? 0) > 1;

/** In longer texts, words without a dot or a folder are no names. */
const MAX_LIST_LENGTH = 1000;

/** Returns every name in a text, however a program takes it apart. A sentence only mentions names. */
function listMentioned(text: string): string[] {
  const plainText = decode(decode(text))
    .normalize('NFKC')
    .replace(/https?:\S+/gi, ' ')
    .replaceAll('\\', '/');
  return plainText
    .split(/[,;|\n]/)
    .flatMap((part) => (isSentence(part) ? [] : [part.trim(), ...part.split(betweenNames)]))
    .filter((name) => /[./]/.test(name) || (name && text.length < MAX_LIST_LENGTH));
}

/** Returns a text and what else it can mean: some programs take `a.txt,b.txt`, and others `a%20b.txt`. */
function listReadings(text: string, meaning: Meaning, isReading: boolean): ArgumentName[] {
  const parts = /^[^\s,;|]+([,;|\n]\s*[^\s,;|]+)+$/.test(text) ? text.split(/[,;|\n]\s*/) : [];
  // Scripts have many brackets too.
  const choices = meaning === 'file' ? listChoices(text) : [text];
  const readings = new Set([...choices, ...parts]);
  for (const [part, other] of otherForms)
    for (const name of [...readings]) readings.add(name.replace(part, other));
  for (const name of [...readings]) readings.add(decode(name));
  const mentioned = isReading && /^(file|part)$/.test(meaning) ? listMentioned(text) : [];
  return [...new Set([...readings, ...mentioned])].map((name) => ({
    text: name,
    argument: text,
    // `script_name` names a file by its ending, and `sheet_name` a part of one.
    canBeNew:
      (meaning === 'file' && readings.has(name)) ||
      clearName.test(name) ||
      (meaning === 'part' && /\.\w+$/.test(name)),
    isSearched: meaning === 'search',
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
  if (Array.isArray(value)) {
    const isTable = !isReading && meaning !== 'file' && value.some(Array.isArray);
    return value.flatMap((part) => listNames(part, isReading, isTable ? 'content' : meaning));
  }
  if (isRecord(value))
    return Object.entries(value).flatMap(([field, part]) => {
      const found = findMeaning(field, isReading);
      // A row of a table can have any names for its cells.
      const isCell = meaning === 'content' && (found !== 'file' || /^names?$/i.test(field));
      const own = isCell ? 'content' : found;
      // As in `files: { "a.js": "…" }`
      const isName = own !== 'content' || /[\\/.]/.test(field);
      const names = isName ? listReadings(field, 'part', isReading) : [];
      return [...names, ...listNames(part, isReading, own)];
    });
  if (meaning === 'content') return listPatched(String(value));
  // Some programs remove blanks and quotation marks around a path, and others don't.
  const sent = String(value ?? '');
  const text = sent.trim().replace(/^["']|["']$/g, '');
  const own = { text: sent, argument: text, canBeNew: meaning === 'file', isSearched: false };
  const asSent = sent === text ? [] : [own];
  const list = /^[[{]/.test(text) ? parseJson(text) : null;
  if (list) return [...asSent, ...listNames(list, isReading, meaning)];
  return [...asSent, ...listReadings(text, meaning, isReading), ...listPatched(text)];
}
