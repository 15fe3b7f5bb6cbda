import { isIP } from 'node:net';

/** Arguments that a tool sends along with an address, however short they are. */
const sentArguments =
  /^(?:(?:url|query|search)?_?param(?:eter)?s|headers|cookies|body|data|json|form|payload)$/i;
/** These are for whoever reads the page, and not for its site. */
const questions = /^(?:query|question|prompt|schema)$/i;
/** Arguments in which a name such as "socket.io" is a site, and no project. */
const siteArguments = /(?:ur[il]|host|domain|site|server)$/i;
/** In characters. Other arguments of this length only choose something, such as "markdown". */
const MAX_OPTION_LENGTH = 20;

/** Returns all texts in a value, with the names of its fields. */
export function listTexts(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(listTexts);
  if (typeof value !== 'object' || value === null) return [String(value ?? '')];
  return Object.entries(value).flatMap(([name, part]) => [name, ...listTexts(part)]);
}

/** No domain ends like these files. */
const fileName = /\.(?:css|csv|docx?|html?|jpe?g|js|json|pdf|png|pptx?|txt|xlsx?|xml|ya?ml)$/;

/** Without a scheme, only what begins with a domain name or an IP address is an address. */
function beginsWithHost(text: string, { hostname, username, password }: URL): boolean {
  if (username || password || /^[/\\](?![/\\])/.test(text)) return false;
  const isDomain =
    /^(?:[a-z\d_-]+\.)+[a-z][a-z\d-]+\.?$/.test(hostname) && !fileName.test(hostname);
  // Browsers also read a number such as 52.5 as an IP address.
  return isDomain || (isIP(hostname) !== 0 && text.includes(hostname));
}

/** Reads a text as browsers do: with blanks, backslashes, and no scheme. */
export function readAddress(text: string): URL | null {
  const typed = URL.canParse(text) ? new URL(text) : null;
  if (typed && /^https?:$/.test(typed.protocol)) return typed;
  const completed = URL.canParse(`https://${text}`) ? new URL(`https://${text}`) : null;
  return completed && beginsWithHost(text, completed) ? completed : null;
}

/** Returns the addresses in the arguments of a tool. */
export const listAddresses = (input: unknown): URL[] =>
  listTexts(input).flatMap(
    (text) =>
      readAddress(text.trim()) ??
      (text.match(/https?:[^\s"<>]+/gi) ?? []).flatMap((part) => readAddress(part) ?? []),
  );

/** Checking more would block the engine. */
const MAX_ADDRESSES = 1000;

/** Like `listAddresses()`, each one once. Returns null if there are too many to check them. */
export function findAddresses(input: Record<string, unknown>): string[] | null {
  const addresses = [...new Set(listAddresses(input).map(({ href }) => href))];
  return addresses.length > MAX_ADDRESSES ? null : addresses;
}

type Argument = [name: string, text: string];

/** Returns the texts in the arguments of a tool, each with the name that tells what it is for. */
function listArguments(value: unknown, name = ''): Argument[] {
  if (typeof value === 'string') return [[name, value]];
  if (typeof value !== 'object' || value === null) return [];
  if (Array.isArray(value)) return value.flatMap((part) => listArguments(part, name));
  return Object.entries(value).flatMap(([field, part]) => {
    if (sentArguments.test(field)) return listTexts(part).map((text): Argument => [field, text]);
    if (!questions.test(field)) return listArguments(part, field);
    // As an object, the query is a part of the address.
    return field === 'query' && typeof part === 'object' ? listArguments({ params: part }) : [];
  });
}

const isSite = ([name, text]: Argument): boolean =>
  (/^\s*https?:/i.test(text) || siteArguments.test(name)) && readAddress(text.trim()) !== null;

/** Returns what a tool may send to a site besides its address. Without a site, this is nothing. */
export function findSentText(input: Record<string, unknown>): string {
  const all = listArguments(input);
  const others = all.filter((one) => !isSite(one));
  if (others.length === all.length) return '';
  return others
    .filter(([name, text]) => sentArguments.test(name) || text.length > MAX_OPTION_LENGTH)
    .map(([, text]) => text)
    .join(' ');
}
