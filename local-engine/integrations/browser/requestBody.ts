import { isRecord } from '../../base/http/input';

type Fields = Record<string, unknown>;

export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

type Entry = [name: string, value: string];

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
function groupByName(entries: Iterable<Entry>): Fields {
  const groups = new Map<string, string[]>();
  for (const [name, value] of entries) {
    const group = groups.get(name);
    if (group) group.push(value);
    else groups.set(name, [value]);
  }
  return Object.fromEntries(
    [...groups].map(([name, values]) => [name, values.length > 1 ? values : values[0]]),
  );
}

function parseFields(body: string): Fields {
  const json = readJson(body);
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

function hideNestedSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(hideNestedSecrets);
  return isRecord(value) ? hideSecrets(value) : value;
}

const hideSecrets = (fields: Fields): Fields =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      name,
      isSecret(name) ? '••••' : hideNestedSecrets(value),
    ]),
  );

/** Returns the fields of a request body. Passwords and other secrets are hidden. */
export const parseRequestBody = (body: string): Fields =>
  body ? hideSecrets(parseFields(body)) : {};
