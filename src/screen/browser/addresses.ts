import type { ToolbarRequest } from './types';

const LONGEST = 8192;

/** Shown where an address is asked for. */
export const sampleDomain = 'example.com';

export const tabIdPattern = /^t[1-9]\d{0,8}$/;

export function parseAddress(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}

/** The address of a page as it may be shown: without a login in it, or empty. */
export function safePageUrl(value: unknown): string {
  if (typeof value !== 'string' || value.length > LONGEST) return '';
  const address = parseAddress(value);
  if (!address || !['http:', 'https:', 'about:'].includes(address.protocol)) return '';
  address.username = '';
  address.password = '';
  return address.href;
}

const bareHost = /^(?:[\p{L}\p{M}\d_-]+(?:\.[\p{L}\p{M}\d_-]+)+|localhost)(?::\d+)?(?:\/.*)?$/iu;
const scheme = /^[a-z][a-z\d+.-]*:/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not be in it
const unfit = /[\u0000-\u0020\u007f\\]/;

/** What a person typed as an address, in full; null when it is none that a browser may open. */
export function normalizeBrowserUrl(typed: string): string | null {
  const text = typed.trim();
  if (!text || text.length > LONGEST || unfit.test(text)) return null;
  const full = bareHost.test(text) ? `https://${text}` : text;
  const address = scheme.test(full) ? parseAddress(full) : null;
  if (!address?.hostname || !/^https?:$/.test(address.protocol)) return null;
  return address.username || address.password ? null : address.href;
}

/** What is sent for a press in the toolbar; null for one that asks for nothing possible. */
export function toolbarAction(request: ToolbarRequest): ToolbarRequest | null {
  switch (request.type) {
    case 'navigate': {
      const url = normalizeBrowserUrl(request.url);
      return url === null ? null : { type: 'navigate', url };
    }
    case 'tab-new': {
      if (!request.url) return { type: 'tab-new' };
      const url = normalizeBrowserUrl(request.url);
      return url === null ? null : { type: 'tab-new', url };
    }
    case 'tab-select':
    case 'tab-close': {
      const { type, tabId } = request;
      return tabIdPattern.test(tabId) ? { type, tabId } : null;
    }
    case 'back':
    case 'forward':
    case 'reload':
    case 'restart':
      return { type: request.type };
    default:
      return null;
  }
}
