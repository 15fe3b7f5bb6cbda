import { isRecord } from '../../base/http/input';

type Fields = Record<string, unknown>;

export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const multipartField =
  /^content-disposition:[^\n]*? name="([^"\n]*)"[^\n]*\n(?:[^\r\n]+\r?\n){0,9}\r?\n([^\r]*)/gim;

function parseFields(body: string): Fields {
  const json = readJson(body);
  if (isRecord(json)) return json;
  const parts = [...body.matchAll(multipartField)].map(([, name, value]) => [name, value]);
  if (parts.length > 0) return Object.fromEntries(parts);
  if (/^[^=&\s]+=/.test(body)) return Object.fromEntries(new URLSearchParams(body));
  return { content: json ?? body.slice(0, 300) };
}

const isSecret = (name: string) => /pass|pwd|secret|token|csrf|cvc|cvv|otp|card.?num/i.test(name);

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
