import type { ToolbarRequest } from './browserState';

const MAX_URL_LENGTH = 8192;

/** The example in address fields. */
export const sampleDomain = 'example.com';

export const tabIdPattern = /^t[1-9]\d{0,8}$/;

export function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}

/**
 * Returns a page URL for display, without user name and password. Returns an empty string for an
 * invalid one.
 */
export function safePageUrl(value: unknown): string {
  if (typeof value !== 'string' || value.length > MAX_URL_LENGTH) return '';
  const address = parseUrl(value);
  if (!address || !['http:', 'https:', 'about:'].includes(address.protocol)) return '';
  address.username = '';
  address.password = '';
  return address.href;
}

const hostPattern = /^(?:[\p{L}\p{M}\d_-]+(?:\.[\p{L}\p{M}\d_-]+)+|localhost)(?::\d+)?(?:\/.*)?$/iu;
const scheme = /^[a-z][a-z\d+.-]*:/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: URLs with control characters are rejected
const forbiddenCharacters = /[\u0000-\u0020\u007f\\]/;

/**
 * Completes a typed address. Returns null if it is not an http or https URL, or if it contains a
 * user name or password.
 */
export function normalizeBrowserUrl(typed: string): string | null {
  const text = typed.trim();
  if (!text || text.length > MAX_URL_LENGTH || forbiddenCharacters.test(text)) return null;
  const full = hostPattern.test(text) ? `https://${text}` : text;
  const address = scheme.test(full) ? parseUrl(full) : null;
  if (!address?.hostname || !/^https?:$/.test(address.protocol)) return null;
  return address.username || address.password ? null : address.href;
}

/** Validates a toolbar action. Returns null if it is invalid. */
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
