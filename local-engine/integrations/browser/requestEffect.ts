import { isRecord } from '../../base/http/input';
import { readJson } from './requestBody';

export interface SentRequest {
  method: string;
  url: string;
  body: string;
  /** Whether the page does not wait for a response, as with `navigator.sendBeacon()`. */
  isPing: boolean;
  from: string;
}

const toAlternation = (words: string): string => words.trim().split(/\s+/).join('|');
/** Matches one of these words between the separators of an address. */
const matchPathWord = (words: string): RegExp =>
  new RegExp(`(?:^|[/._-])(?:${toAlternation(words)})(?=$|[/._-])`, 'i');

const trackerHosts = new RegExp(
  `(?:^|\\.)(?:${toAlternation(`
    google-analytics googletagmanager analytics\\.google doubleclick segment mixpanel amplitude
    hotjar sentry clarity plausible matomo piwik posthog heap fullstory nr-data newrelic datadoghq
    browser-intake-datadoghq cloudflareinsights snowplow scorecardresearch mc\\.yandex`)})\\.[a-z.]+$`,
  'i',
);
const trackingPaths = matchPathWord(`
  analytics beacon collect collector consents? cookies? count counter csp gdpr clicks? heartbeat
  hits? impressions? logs? metrics? page-?views? pixel ping presence rum stats? telemetry track
  tracker tracking vitals visits? visitors?`);
/**
 * Matches addresses that only look something up, by the last word of their path. `readPaths`
 * matches those whose last part contains a verb such as "get".
 */
const lookupPaths = new RegExp(
  `[/._-](?:${toAlternation(`autocomplete count filter list lookup preview queries query search
    suggest suggestions? typeahead validate`)})/?$`,
  'i',
);
const readPaths =
  /[/._-](?:[Ff]etch|[Ff]ind|[Gg]et|[Ll]ist|[Ll]oad|[Rr]ead|[Ss]how)(?![a-z])[^/]*\/?$/;

const orderWords = /order|check-?out|purchase|buy|pay(?!load)|click-(?:and-)?collect/i;
/**
 * Words that mean a change, in an address or in the name of a call. They count more than words
 * that mean reading.
 */
const changeWords = new RegExp(
  `${orderWords.source}|${toAlternation(`
    add basket book(?!mark) cancel cart confirm creat delete donat log-?in mutation place remove
    reserv send sign-?in submit subscri transfer updat`)}`,
  'i',
);

/**
 * Words that show by the address alone that a link places an order. Other links lead to pages to
 * read.
 */
const orderPaths = new RegExp(
  `[/._-](?:${toAlternation(`
    (?:place|submit|confirm|complete|finish|finali[sz]e)[/._-]?(?:order|purchase|payment|booking)
    (?:orders?|purchases?|payments?|bookings?|checkout)[/._-](?:place|submit|confirm|complete|finish|finali[sz]e)
    one-?click-?(?:buy|order|pay)`)})(?:\\.(?:php|aspx?|jsp|do|cgi))?/?$`,
  'i',
);

/** Returns whether opening this address places an order, as in some old shops. */
export const isOrderLink = (url: string): boolean => orderPaths.test(new URL(url).pathname);

/**
 * Returns whether the address of a request contains a word for ordering or paying. Pages never
 * send such requests on their own.
 */
export const hasOrderAddress = ({ url }: Pick<SentRequest, 'url'>): boolean =>
  orderWords.test(new URL(url).pathname);

/** Fields that say what a call does, at services that use one address for everything. */
const callFields =
  /^(?:wc-?)?(?:action|ajax|cmd|command|do|func|function|method|op|operation|operationName|route|task)$/i;
/** Statistics name their events in these fields, so only a word that means a change counts. */
const eventFields = /^(?:button|commit|event|kind|name|submit|type)$/i;
/** Fields whose name is itself the call, such as `deleteAll`. */
const changeFields = /^(?:buy|cancel|confirm|delete|pay|remove|transfer)(?![a-z])/;
const readingCalls = /^(?:count|fetch|filter|find|get|list|load|query|read|search|show)/i;

/** Returns the texts in the fields of JSON, a form or a query, also of several calls in a list. */
function readTextFields(text: string): [name: string, value: string][] {
  const json = readJson(text);
  const parts = text.matchAll(/ name="([^"]*)"(?:\r\n[^\r\n]+){0,3}\r\n\r\n([^\r\n]*)/g);
  const fields: [name: string, value: unknown][] =
    json !== undefined
      ? [json].flat().flatMap((call) => (isRecord(call) ? Object.entries(call) : []))
      : /^[^=\s]+=/.test(text)
        ? [...new URLSearchParams(text)]
        : [...parts].map(([, name = '', value]) => [name, value]);
  return fields
    .filter(([name, value]) => typeof value === 'string' || changeFields.test(name))
    .map(([name, value]) => [name, String(value)]);
}

/**
 * Returns what the calls in a body or a query do, as far as it says so: GraphQL operations,
 * JSON-RPC methods, or fields such as `action`.
 */
export const readCallNames = (text: string): string[] =>
  readTextFields(text).flatMap(([field, value]) => {
    // GraphQL calls with files are one part of a form.
    if (field === 'operations') return readCallNames(value);
    const isName =
      callFields.test(field) ||
      (field === 'query' && value.includes('{')) ||
      (eventFields.test(field) && changeWords.test(value));
    if (changeFields.test(field)) return [field];
    return isName ? [value] : [];
  });

const namesChange = (body: string): boolean =>
  readTextFields(body).some(
    ([field, value]) =>
      callFields.test(field) && changeWords.test(value) && !readingCalls.test(value),
  );

/**
 * Returns whether a GraphQL or JSON-RPC call only reads, or null for other requests. Such
 * services use one address for reading and changing, so only the body shows the difference.
 */
function isReadOnlyCall(body: string): boolean | null {
  const calls = [readJson(body)].flat().filter(isRecord);
  const names = calls.map(({ query, operationName, jsonrpc, method }) => {
    if (typeof query === 'string' && query.includes('{')) {
      const mutation = query.search(/(?<![^\s}])mutation\b/);
      return mutation >= 0 && mutation < query.lastIndexOf('{') ? 'mutation' : '';
    }
    if (typeof operationName === 'string') return operationName;
    return jsonrpc && typeof method === 'string' ? method : null;
  });
  if (names.length === 0 || names.includes(null)) return null;
  return names.every((name) => !changeWords.test(name ?? ''));
}

export const getSite = (url: string): string =>
  URL.canParse(url) ? new URL(url).hostname.split('.').slice(-2).join('.') : '';

/**
 * Guesses whether a request changes something on the server. Reading and statistics count as no
 * effect.
 */
export function getRequestEffect(sent: SentRequest): 'none' | 'unclear' | 'change' {
  const { method, url, body, isPing, from } = sent;
  const { hostname, pathname } = new URL(url);
  if (method === 'GET') return isOrderLink(url) ? 'change' : 'none';
  if (/^(HEAD|OPTIONS)$/.test(method)) return 'none';
  if (method !== 'POST') return 'change';
  if (trackerHosts.test(hostname)) return 'none';
  const reads = isReadOnlyCall(body);
  if (reads !== null) return reads ? 'none' : 'change';
  if (!trackingPaths.test(pathname) && namesChange(body)) return 'change';
  if (lookupPaths.test(pathname) || readPaths.test(pathname)) return 'none';
  if (changeWords.test(pathname)) return 'change';
  const isCounter = isPing && (!body || body === 'PING' || getSite(url) !== getSite(from));
  return isCounter || trackingPaths.test(pathname) ? 'none' : 'unclear';
}
