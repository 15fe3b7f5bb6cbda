import { isIP } from 'node:net';
import { ApiError } from '../../base/http/apiError';
import type { OpenBrowser } from './openBrowser';
import type { Tab } from './tab';

const refuse = (text: string): ApiError => new ApiError(422, 'page_not_opened', text);

/** Whether a host is on this computer or in the local network. Such hosts rarely support https. */
export const isLocalHost = (host: string): boolean =>
  isIP(host.replace(/^\[|\]$/g, '')) !== 0 || /(^|\.)(localhost|local)$/.test(host);

/**
 * Completes a typed address. Throws unless it is a web address: local files and browser settings
 * are not allowed.
 */
export function parseAddress(text: string): string {
  const typed = text.trim();
  const hasScheme = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(typed);
  const full = hasScheme ? typed : `https://${typed}`;
  const url = URL.canParse(full) ? new URL(full) : null;
  if (!url || !/^https?:$/.test(url.protocol)) {
    throw refuse('Only http and https addresses can be opened.');
  }
  if (url.username || url.password) {
    throw refuse('Addresses that contain a login are not opened.');
  }
  if (!hasScheme && isLocalHost(url.hostname)) url.protocol = 'http:';
  return url.href;
}

const failures: [pattern: RegExp, text: string][] = [
  [/ERR_CERT|ERR_SSL/, 'The connection to this site is not safe: its certificate is not valid.'],
  [/ERR_TOO_MANY_REDIRECTS/, 'This site keeps redirecting the browser in a circle.'],
  [
    /ERR_INVALID_AUTH_CREDENTIALS/,
    'This site asks for a name and password in a window of the browser. This browser cannot show such a sign-in.',
  ],
  [/ERR_ABORTED/, 'The site sent a file or nothing at all instead of a page.'],
];

interface NavigationOptions {
  url: string;
  signal?: AbortSignal;
  /** Time limit until the page begins to load. */
  timeoutMs: number;
}

/** Returns the error message if the page did not load, else an empty string. */
async function navigate(tab: Tab, { url, signal, timeoutMs }: NavigationOptions): Promise<string> {
  const { page } = tab;
  const options = { waitUntil: 'commit', timeout: timeoutMs, signal } as const;
  let wasAsked = false;
  const onDialog = () => {
    wasAsked = true;
  };
  page.on('dialog', onDialog);
  try {
    await page.goto(url, options).catch((error) => {
      if (!/interrupted .* "chrome-error:/.test(error)) throw error;
      // Chrome's error page for an earlier navigation interrupted this one. The requested page
      // still loads.
      return page.waitForURL(({ protocol }) => protocol !== 'chrome-error:', options);
    });
    return '';
  } catch (error) {
    signal?.throwIfAborted();
    // The open page may ask whether it may be left. It is no error if the user stays there or has
    // not answered yet.
    const isKept = wasAsked && /ERR_ABORTED/.test(String(error));
    return tab.dialog || isKept ? '' : String(error);
  } finally {
    page.off('dialog', onDialog);
  }
}

export async function openPage(
  browser: OpenBrowser,
  tab: Tab,
  options: NavigationOptions,
): Promise<void> {
  const failure = await navigate(tab, options);
  const reason = browser.proxy.findFailure(options.url);
  if (reason) throw refuse(reason);
  // The address led to a download instead of a page. `Downloads` saves the file.
  if (!failure || /Download is starting/.test(failure)) return;
  const url = new URL(options.url);
  if (
    url.protocol === 'https:' &&
    /ERR_SSL_PROTOCOL_ERROR/.test(failure) &&
    isLocalHost(url.hostname)
  ) {
    url.protocol = 'http:';
    return openPage(browser, tab, { ...options, url: url.href });
  }
  const knownFailure = failures.find(([pattern]) => pattern.test(failure));
  throw refuse(knownFailure?.[1] ?? 'The page does not answer.');
}
