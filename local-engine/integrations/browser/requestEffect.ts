import { isRecord } from '../../base/http/input';
import { readJson } from './requestBody';
import { isTooLong, type SentRequest } from './sentRequest';

const toAlternation = (words: string): string => words.trim().split(/\s+/).join('|');

const trackerHosts = new RegExp(
  `(?:^|\\.)(?:${toAlternation(`
    google-analytics googletagmanager analytics\\.google doubleclick segment mixpanel amplitude
    hotjar sentry clarity plausible matomo piwik posthog heap fullstory nr-data newrelic datadoghq
    browser-intake-datadoghq cloudflareinsights snowplow scorecardresearch mc\\.yandex`)})\\.[a-z.]+$`,
  'i',
);
/** Words that name nothing which people keep: a "visit" or a "log" may be an entry of theirs. */
const trackingPaths = new RegExp(
  `(?:^|[/._-])(?:${toAlternation(`
    analytics beacon clicks? collect collector csp gen_204 heartbeat hits? impressions? metrics?
    page-?views? pixel ping presence rum stats? telemetry track tracker tracking
    web-?vitals`)})(?=$|[/._-])`,
  'i',
);
/** Addresses that only look something up, by the last word of their path. */
const lookupPaths = new RegExp(
  `[/._-](?:${toAlternation(`
    autocomplete availability lookup prices? queries query search stock suggest suggestions?
    typeahead`)})(?:\\.(?:json|php|aspx?))?/?$`,
  'i',
);
/** Names of calls that only read, such as "getOrders" or "load-more". */
const readingCalls =
  /^(?:(?:count|fetch|find|get|load|query|search)(?![a-z])|(?:filter|list|read|show|sort)(?=[A-Z_-])|(?:next|previous|goto|set)Page$|\$refresh$)/;

const orderWords = /order|check-?out|purchase|buy|pay(?!load)|click-(?:and-)?collect/i;
/** The first letters of words that mean a change. */
const changeStems = new RegExp(
  `^(?:${toAlternation(`
    accept approv archiv assign basket(?!ball) book(?!mark|s$) cancel cart charg clear clos confirm
    creat(?!or) delet disabl discard donat edit(?!ion|or) enabl follow(?!ing) invit join log-?in
    log-?out mov(?!ie) mutation publish(?!er) purg reject remov renam renew replac reserv reset
    restor revok rotat sav(?!ings) send sign-?in sign-?up submit subscri top-?up transfer trash
    unfollow unsubscri updat upload vot withdraw
    writ(?!er)`)}|(?:add|share)(?:d|s|ing)?$|(?:place|set)(?:d|ing)?$)`,
  'i',
);
/** Where sites store the answer to their banner about cookies. */
const consentPaths = /(?:cookies?|consent|gdpr|cmp)[/._-]save\/?$/i;
/** Separates "placeOrder" and "place-order" into their words. */
const listWords = (name: string): string[] => [
  ...name.split(/[^\p{L}-]+/u),
  ...name.split(/[^\p{L}]+|(?<=\p{Ll})(?=\p{Lu})/u),
];
const hasChangeWord = (name: string): boolean =>
  orderWords.test(name) || listWords(name).some((word) => changeStems.test(word));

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
/** Chrome's patterns for all addresses that `orderPaths` can match. */
export const orderAddresses = ['rder', 'urchase', 'ayment', 'ooking', 'heck', 'lick'].map(
  (word) => `*?${word}*`,
);

/** Returns whether opening this address places an order, as in some old shops. */
export const isOrderLink = (url: string): boolean => orderPaths.test(new URL(url).pathname);

/** Returns whether the address of a request contains a word for ordering or paying. */
export const hasOrderAddress = ({ url }: Pick<SentRequest, 'url'>): boolean =>
  orderWords.test(new URL(url).pathname);

export const getSite = (url: string): string =>
  URL.canParse(url) ? new URL(url).hostname.split('.').slice(-2).join('.') : '';

/** Fields that say what a call does, at services that use one address for everything. */
const callFields =
  /^(?:wc-?)?(?:action|ajax|cmd|command|do|func|function|method|op|operation|operationName|route|task)$/i;
/** In these fields statistics name their events too, so only a word that means a change counts. */
const eventFields = /^(?:button|commit|event|kind|name|state|status|submit|type)$/i;
/** Fields whose name is itself the call, such as `deleteAll`. */
const changeFields = /^(?:buy|cancel|confirm|delete|pay|remove|transfer)(?![a-z])/;

/** Returns the texts in the fields of JSON, a form or a query, also of several calls in a list. */
export function readTextFields(text: string): [name: string, value: string][] {
  const json = readJson(text);
  const parts = text.matchAll(/ name="([^"]*)"(?:\r\n[^\r\n]+){0,3}\r\n\r\n([^\r\n]*)/g);
  const fields: [name: string, value: unknown][] =
    json !== undefined
      ? [json].flat().flatMap((call) => (isRecord(call) ? Object.entries(call) : []))
      : /^[^=\s]+=/.test(text)
        ? [...new URLSearchParams(text)]
        : [...parts].map(([, name = '', value]) => [name, value]);
  return fields.map(([name, value]) => [name, isRecord(value) ? '' : String(value)]);
}

/**
 * Returns the texts in the fields that say what a call does. An "event" is only one if it means a
 * change: statistics have another one for each press.
 */
export const readCallNames = (text: string): string[] =>
  readTextFields(text).flatMap(([name, value]) =>
    callFields.test(name) || (eventFields.test(name) && (name !== 'event' || hasChangeWord(value)))
      ? [value]
      : [],
  );

/** Livewire sends the names of its calls inside the parts of a page. */
function readLivewireCalls(call: Record<string, unknown>): string[] | null {
  const { components, serverMemo, updates } = call;
  const parts = Array.isArray(components) ? components : serverMemo ? [{ calls: updates }] : null;
  if (!parts) return null;
  return parts.filter(isRecord).flatMap((part) => {
    const calls = Array.isArray(part.calls) ? part.calls.filter(isRecord) : [];
    return calls.flatMap(({ method, payload }) => {
      const name = method ?? (isRecord(payload) ? payload.method : undefined);
      return typeof name === 'string' ? [name] : [];
    });
  });
}

const isMutation = (query: string): boolean => {
  const start = query.search(/(?<![^\s}])mutation\b/);
  return start >= 0 && start < query.lastIndexOf('{');
};

/**
 * Returns what the calls in a body do if they are GraphQL, JSON-RPC or Livewire, which use one
 * address for reading and changing. Returns null for other bodies.
 */
function readCalls(body: string): string[] | null {
  // GraphQL sends files together with its calls in a form.
  const [, operations = ''] = readTextFields(body).find(([name]) => name === 'operations') ?? [];
  const calls = [readJson(body) ?? readJson(operations)].flat().filter(isRecord);
  const names = calls.map((call): string[] | null => {
    const { query, operationName, jsonrpc, method } = call;
    if (typeof query === 'string' && query.includes('{'))
      return [isMutation(query) ? 'mutation' : 'query'];
    if (typeof operationName === 'string') return [operationName];
    return jsonrpc && typeof method === 'string' ? [method] : readLivewireCalls(call);
  });
  return names.length === 0 || names.includes(null) ? null : names.flatMap((one) => one ?? []);
}

/** In "teas.list" the last word is the call, so it is a verb. */
const isReadingCall = (name: string): boolean =>
  readingCalls.test(name) || /Query$|[./](?:filter|list|read|show|sort)$/.test(name);

/** Forms can only send POST, so some frameworks name the real method in a field or the address. */
function readMethod({ method, url, body }: SentRequest): string {
  const text = `${new URL(url).search} ${body}`;
  const field = method === 'POST' && /\b_method"?\s*(?:[=:]\s*)?"?([a-z]+)/i.exec(text);
  return field ? (field[1] ?? '').toUpperCase() : method;
}

/**
 * Returns whether a request changes something by its kind, whatever its address says: it replaces
 * or deletes something, or is a link that places an order.
 */
export const isWriting = (sent: SentRequest): boolean =>
  /^(?:PUT|PATCH|DELETE)$/.test(readMethod(sent)) ||
  (sent.method === 'GET' && isOrderLink(sent.url));

/** Returns whether a request only reads something, or counts visitors. */
export function isReading(sent: SentRequest): boolean {
  const { url, body, isPing, from } = sent;
  const { hostname, pathname } = new URL(url);
  const method = readMethod(sent);
  if (method === 'GET') return !isOrderLink(url);
  if (/^(?:HEAD|OPTIONS)$/.test(method)) return true;
  if (method === 'DELETE') return false;
  const isTracker = trackingPaths.test(pathname) && !hasOrderAddress(sent);
  // Who uses the site of such a service changes things there.
  const isAtTracker = URL.canParse(from) && trackerHosts.test(new URL(from).hostname);
  if (isTracker || (trackerHosts.test(hostname) && !isAtTracker)) return true;
  if (method !== 'POST' || isTooLong(sent)) return false;
  const calls = readCalls(body);
  if (calls) return calls.every(isReadingCall);
  if (namesChange(sent)) return false;
  const isCounter = isPing && (!body || body === 'PING' || getSite(url) !== getSite(from));
  // The name of a call has no blanks, unlike the task "get milk".
  const isReadingField = ([name, value]: [string, string]) =>
    callFields.test(name) && readingCalls.test(value) && !/\s/.test(value);
  // WooCommerce names its calls in the address.
  const call = new URL(url).searchParams.get('wc-ajax') ?? '';
  return (
    isCounter ||
    isLookup(pathname) ||
    readingCalls.test(call) ||
    readTextFields(body).some(isReadingField)
  );
}

const isLookup = (pathname: string): boolean =>
  lookupPaths.test(pathname) || readingCalls.test(/[^/]*(?=\/?$)/.exec(pathname)?.[0] ?? '');

/** Returns whether the address or the body of a request says that it changes something. */
export function namesChange(sent: SentRequest): boolean {
  if (isTooLong(sent)) return true;
  const { pathname, search } = new URL(sent.url);
  const fields = [search.slice(1), sent.body].flatMap(readTextFields);
  const isChange = ([name, value]: [string, string]): boolean =>
    changeFields.test(name) ||
    ((callFields.test(name) || eventFields.test(name)) &&
      hasChangeWord(value) &&
      !readingCalls.test(value));
  const calls = (readCalls(sent.body) ?? []).filter((name) => !isReadingCall(name));
  return (
    fields.some(isChange) ||
    calls.some(hasChangeWord) ||
    (!isLookup(pathname) && !consentPaths.test(pathname) && hasChangeWord(pathname))
  );
}
