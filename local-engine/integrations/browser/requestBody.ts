import { isRecord } from '../../base/http/input';
import { isTooDeep } from '../../base/nesting';

type Fields = Record<string, unknown>;

export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

type Entry<Value = string> = [name: string, value: Value];

const LINE_BREAK = '\r\n';
/** Control characters, and the one that replaces bytes that are no text. */
const binaryCharacters = /[^\P{Cc}\s]|\uFFFD/u;

function parsePart(part: string): Entry | null {
  const end = part.indexOf(LINE_BREAK + LINE_BREAK);
  const header = part.slice(0, Math.max(end, 0));
  const name = /^\r\ncontent-disposition:.*? name="([^"]*)"/i.exec(header)?.[1];
  if (name === undefined) return null;
  const content = part.slice(end + 2 * LINE_BREAK.length);
  const fileName = / filename="([^"]*)"/i.exec(header)?.[1];
  if (fileName === undefined) return [name, content];
  return [name, binaryCharacters.test(content) ? fileName : `${fileName}\n${content}`.trim()];
}

/** Returns null unless the whole body consists of fields, so that no part of it is left out. */
function parseMultipart(body: string): Entry[] | null {
  const boundary = /^--[^\r\n]+/.exec(body)?.[0];
  if (!boundary) return null;
  const [, ...parts] = (LINE_BREAK + body).split(LINE_BREAK + boundary);
  if (parts.pop()?.trim() !== '--') return null;
  const entries = parts.map(parsePart);
  return entries.every((entry) => entry !== null) ? entries : null;
}

/** Fields with the same name become a list. */
function groupByName<Value>(entries: Iterable<Entry<Value>>): Fields {
  const groups = new Map<string, Value[]>();
  for (const [name, value] of entries) {
    const group = groups.get(name);
    if (group) group.push(value);
    else groups.set(name, [value]);
  }
  return Object.fromEntries(
    [...groups].map(([name, values]) => [name, values.length > 1 ? values : values[0]]),
  );
}

/**
 * Parses valid JSON without leaving out a field whose name stands twice in an object: nobody knows
 * which of the two the site reads.
 */
function parseWholeJson(body: string): unknown {
  let count = 0;
  const numbered = body.replace(/"((?:[^"\\]|\\.)*)"(\s*:)?/g, (text, name, colon) => {
    count += 1;
    return colon ? `"${count} ${name}":` : text;
  });
  const withoutNumber = ([name, value]: Entry<unknown>): Entry<unknown> => [
    name.slice(name.indexOf(' ') + 1),
    value,
  ];
  return JSON.parse(numbered, (_, value) =>
    isRecord(value) ? groupByName(Object.entries(value).map(withoutNumber)) : value,
  );
}

function parseFields(body: string): Fields {
  const parsed = readJson(body);
  const json = parsed === undefined || isTooDeep(parsed) ? undefined : parseWholeJson(body);
  if (isRecord(json)) return json;
  const parts = parseMultipart(body);
  if (parts) return groupByName(parts);
  if (/^[^=\s]+=/.test(body)) return groupByName(new URLSearchParams(body));
  return { content: json ?? body };
}

const isSecret = (name: string) =>
  /pass(?!enger|port|age)|pwd|secret|token|csrf|credential|authorization|cvc|cvv|otp|card.?num|(?:api|access|private).?key/i.test(
    name,
  );

/**
 * Returns the fields of a request body. Passwords and other secrets are recognised by the names of
 * their fields and hidden, but not what the bot itself has typed: the page chooses these names.
 */
export function parseRequestBody(body: string, isTyped: (value: string) => boolean): Fields {
  const hideSecrets = (value: unknown, isHidden: boolean): unknown => {
    if (Array.isArray(value)) return value.map((part) => hideSecrets(part, isHidden));
    if (isRecord(value)) return hideFields(value, isHidden);
    return isHidden && !isTyped(String(value)) ? '••••' : value;
  };
  const hideFields = (fields: Fields, isHidden: boolean): Fields =>
    Object.fromEntries(
      Object.entries(fields).map(([name, value]) => [
        name,
        hideSecrets(value, isHidden || isSecret(name)),
      ]),
    );
  return body ? hideFields(parseFields(body), false) : {};
}

const listTexts = (value: unknown): string[] => {
  if (Array.isArray(value)) return value.flatMap(listTexts);
  return isRecord(value) ? listTexts(Object.values(value)) : [String(value ?? '')];
};

/** Returns all values of a body or a query. */
export const listBodyValues = (body: string): string[] =>
  body ? listTexts(parseFields(body)) : [];
