import { isIP } from 'node:net';
import { Refusal } from '../../base/http/refusal';
import type { OpenBrowser } from './openBrowser';
import type { Tab } from './tab';

const refuse = (text: string): Refusal => new Refusal(422, 'page_not_opened', text);

/** What this computer and its neighbours serve is seldom encrypted. */
export const isNear = (host: string): boolean =>
  isIP(host.replace(/^\[|\]$/g, '')) !== 0 || /(^|\.)(localhost|local)$/.test(host);

/** The full address that somebody means. Only pages of the web are opened: no files, no settings. */
export function readAddress(text: string): string {
  const typed = text.trim();
  const hasScheme = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(typed);
  const full = hasScheme ? typed : `https://${typed}`;
  const url = URL.canParse(full) ? new URL(full) : null;
  if (!url || !/^https?:$/.test(url.protocol)) {
    throw refuse('Only http and https addresses can be opened.');
  }
  if (url.username || url.password) {
    throw refuse('Addresses with a login in them are not opened.');
  }
  if (!hasScheme && isNear(url.hostname)) url.protocol = 'http:';
  return url.href;
}

const failures: [pattern: RegExp, text: string][] = [
  [/ERR_CERT|ERR_SSL/, 'The connection to this site is not safe: its certificate is not valid.'],
  [/ERR_TOO_MANY_REDIRECTS/, 'This site sends the browser around in a circle.'],
  [/ERR_ABORTED/, 'The site gave a file or nothing at all instead of a page.'],
];

interface Wish {
  url: string;
  signal?: AbortSignal;
  /** How long it may take until the page begins to arrive. */
  within: number;
}

/** Resolves to why no page came, if none did. */
async function goTo({ page }: Tab, { url, signal, within }: Wish): Promise<string> {
  const options = { waitUntil: 'commit', timeout: within, signal } as const;
  try {
    await page.goto(url, options).catch((error) => {
      if (!/interrupted .* "chrome-error:/.test(error)) throw error;
      // The browser's own note on an earlier failure came late. The page still follows it.
      return page.waitForURL(({ protocol }) => protocol !== 'chrome-error:', options);
    });
    return '';
  } catch (error) {
    signal?.throwIfAborted();
    return String(error);
  }
}

/** Opens a page, or says in a sentence why there is none. */
export async function openPage(browser: OpenBrowser, tab: Tab, wish: Wish): Promise<void> {
  const failure = await goTo(tab, wish);
  const reason = browser.gate.whyNot(wish.url);
  if (reason) throw refuse(reason);
  // A file in place of a page: whoever takes the downloads has it already.
  if (!failure || /Download is starting/.test(failure)) return;
  const url = new URL(wish.url);
  if (url.protocol === 'https:' && /ERR_SSL_PROTOCOL_ERROR/.test(failure) && isNear(url.hostname)) {
    url.protocol = 'http:';
    return openPage(browser, tab, { ...wish, url: url.href });
  }
  const known = failures.find(([pattern]) => pattern.test(failure));
  throw refuse(known?.[1] ?? 'The page does not answer.');
}
