import { isIP } from 'node:net';

/** Arguments that a tool sends along with an address. */
const sentArguments =
  /^(?:(?:url|query|search)?_?param(?:eter)?s|headers|cookies|body|data|json|form|payload)$/i;

/** Returns all texts in a value, with the names of its fields. */
export function listTexts(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(listTexts);
  if (typeof value !== 'object' || value === null) return [String(value ?? '')];
  return Object.entries(value).flatMap(([name, part]) => [name, ...listTexts(part)]);
}

function listSentTexts(value: unknown): string[] {
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([name, part]) => {
    // As a text, it is usually a question about the page.
    const isQuery = name === 'query' && typeof part === 'object';
    return isQuery || sentArguments.test(name) ? listTexts(part) : listSentTexts(part);
  });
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
function readAddress(text: string): URL | null {
  const typed = URL.canParse(text) ? new URL(text) : null;
  if (typed && /^https?:$/.test(typed.protocol)) return typed;
  const completed = URL.canParse(`https://${text}`) ? new URL(`https://${text}`) : null;
  return completed && beginsWithHost(text, completed) ? completed : null;
}

/** In characters. Checking more would block the engine. */
const MAX_CHECKED_LENGTH = 1_000_000;
const MAX_ADDRESSES = 1000;

/** Returns the addresses in the arguments of a tool. */
export const listAddresses = (input: Record<string, unknown>): URL[] =>
  listTexts(input).flatMap(
    (text) =>
      readAddress(text.trim()) ??
      (text.match(/https?:[^\s"<>]+/gi) ?? []).flatMap((part) => readAddress(part) ?? []),
  );

/**
 * Returns the addresses in the arguments of a tool, with everything that the tool may send to them.
 * Returns null if there are too many to check them.
 */
export function findAddresses(input: Record<string, unknown>): string[] | null {
  const addresses = [...new Set(listAddresses(input).map(({ href }) => href))];
  const query = listSentTexts(input)
    .map((text) => text.replace(/[&#]/g, encodeURIComponent))
    .join('&');
  if (addresses.length > MAX_ADDRESSES || addresses.length * query.length > MAX_CHECKED_LENGTH)
    return null;
  return addresses.map((address) => {
    const url = new URL(address);
    if (query) url.search += `&${query}`;
    return url.href;
  });
}
