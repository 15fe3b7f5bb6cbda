import { isRecord } from '../../base/http/input';
import { readJson } from './sentContent';

/** What a page sends to a server. */
export interface SentRequest {
  method: string;
  url: string;
  body: string;
  /** Sent without waiting for an answer, as counters do. */
  isPing: boolean;
  /** The address of the page that sends it. */
  from: string;
}

const listed = (words: string): string => words.trim().split(/\s+/).join('|');
/** One of these words stands between the signs that divide an address. */
const partOf = (words: string): RegExp =>
  new RegExp(`(?:^|[/._-])(?:${listed(words)})(?=$|[/._-])`, 'i');

/** Services that count visitors for others. */
const counters = new RegExp(
  `(?:^|\\.)(?:${listed(`
    google-analytics googletagmanager analytics\\.google doubleclick segment mixpanel amplitude
    hotjar sentry clarity plausible matomo piwik posthog heap fullstory nr-data newrelic datadoghq
    browser-intake-datadoghq cloudflareinsights snowplow scorecardresearch mc\\.yandex`)})\\.[a-z.]+$`,
  'i',
);
/** Parts of an address that only count, report, or note what may be counted. */
const counting = partOf(`
  analytics beacon collect collector consents? cookies? count counter csp gdpr clicks? heartbeat
  hits? impressions? logs? metrics? page-?views? pixel ping presence rum stats? telemetry track
  tracker tracking vitals visits? visitors?`);
/** Such an address ends with what it looks up, or begins its last part with the verb. */
const lookingUp = new RegExp(
  `[/._-](?:${listed(`autocomplete count filter list lookup preview queries query search
    suggest suggestions? typeahead validate`)})/?$`,
  'i',
);
const reading =
  /[/._-](?:[Ff]etch|[Ff]ind|[Gg]et|[Ll]ist|[Ll]oad|[Rr]ead|[Ss]how)(?![a-z])[^/]*\/?$/;

const ordering = /order|check-?out|purchase|buy|pay(?!load)|click-(?:and-)?collect/i;
/** These mean business in an address or in the name of a call, whatever else stands there. */
const changing = new RegExp(
  `${ordering.source}|${listed(`
    add basket book(?!mark) cancel cart confirm creat delete donat log-?in mutation place remove
    reserv send sign-?in submit subscri transfer updat`)}`,
  'i',
);

/** Only such words tell an order by an address alone from a page to read. */
const placing = new RegExp(
  `[/._-](?:${listed(`
    (?:place|submit|confirm|complete|finish|finali[sz]e)[/._-]?(?:order|purchase|payment|booking)
    (?:orders?|purchases?|payments?|bookings?|checkout)[/._-](?:place|submit|confirm|complete|finish|finali[sz]e)
    one-?click-?(?:buy|order|pay)`)})(?:\\.(?:php|aspx?|jsp|do|cgi))?/?$`,
  'i',
);

/** Whether a shop, as some old ones do, takes an order as soon as this address is opened. */
export const placesOrder = (url: string): boolean => placing.test(new URL(url).pathname);

/** Whether a request says by its address that it orders or pays, which no page does by itself. */
export const ordersByName = ({ url }: Pick<SentRequest, 'url'>): boolean =>
  ordering.test(new URL(url).pathname);

/** Some services take reading and changing at one address, and only the body tells them apart. */
function readsByName(body: string): boolean | null {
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
  return names.every((name) => !changing.test(name ?? ''));
}

const siteOf = (url: string): string =>
  URL.canParse(url) ? new URL(url).hostname.split('.').slice(-2).join('.') : '';

/** What a request does where it arrives, as far as it shows. One that only reads, or counts visitors
 * and clicks, changes nothing. */
export function effectOf(sent: SentRequest): 'none' | 'unclear' | 'change' {
  const { method, url, body, isPing, from } = sent;
  const { hostname, pathname } = new URL(url);
  if (method === 'GET') return placesOrder(url) ? 'change' : 'none';
  if (/^(HEAD|OPTIONS)$/.test(method)) return 'none';
  if (method !== 'POST') return 'change';
  if (counters.test(hostname)) return 'none';
  const reads = readsByName(body);
  if (reads !== null) return reads ? 'none' : 'change';
  if (lookingUp.test(pathname) || reading.test(pathname)) return 'none';
  if (changing.test(pathname)) return 'change';
  const isCounter = isPing && (!body || body === 'PING' || siteOf(url) !== siteOf(from));
  return isCounter || counting.test(pathname) ? 'none' : 'unclear';
}

/** Under which a repeated call of a page is known, although it carries another hour or number. */
export const shapeOf = ({ method, url, body }: SentRequest): string =>
  `${method} ${url} ${body}`.replace(/\d+/g, '0');
