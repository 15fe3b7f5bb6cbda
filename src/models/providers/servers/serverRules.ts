import type { CustomHeader, ProviderInstance } from '../../../engine/records/providerTypes';

/** Whether the instance is a model server of the user, with settings of its own. */
export const isCustomServer = ({ driver656, customHeaders656, access, url }: ProviderInstance) =>
  driver656 === 'openai-compat' ||
  customHeaders656 !== undefined ||
  (access === 'custom' && Boolean(url));

/** Whether the address is a model server on `localhost`. */
export const isLocalModelUrl = (url = ''): boolean =>
  /^https?:\/\/(?:127\.0\.0\.1|localhost|\[::1\])(?::(?:11434|1234))?(?:\/|$)/i.test(url);

export type HeaderRow = Pick<CustomHeader, 'name' | 'value' | 'secret' | 'configured'>;

/**
 * Builds the request that saves the headers. Secret values are never loaded, so an empty field
 * means that the saved value stays.
 */
export const customHeadersPayload = (enabled: boolean, rows: HeaderRow[]) => ({
  enabled,
  headers: rows
    .map((row) => ({ ...row, name: row.name.trim() }))
    .filter(({ name }) => name !== '')
    .map(({ name, value, secret, configured }) =>
      secret && configured && value === ''
        ? { name, keepExisting: true, required: true, secret }
        : { name, value, required: true, secret },
    ),
});

/** Parses a text with one model id on each line, and removes duplicates. */
export const parseModelLines = (text: string): string[] => [
  ...new Set(
    text
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean),
  ),
];

const OPENCODE_KEY_NAME_RE = /^[A-Z][A-Z0-9_]{1,63}$/;

/** Returns the name of the environment variable, or null if the text is not a valid name. */
export function normalizeOpenCodeKeyName(text: string): string | null {
  const name = text
    .trim()
    .toUpperCase()
    .replace(/[\s-]+/g, '_');
  return OPENCODE_KEY_NAME_RE.test(name) ? name : null;
}

/** Builds the request that saves a key. An empty value removes it. */
export const openCodeKeyPayload = (name: string, value: string) => ({
  opencodeGo: { providerKeys: { [name]: value } },
});

/** The prefix of the cloud computer service's keys. */
export const CLOUD_KEY_PREFIX = 'boat_';
const cloudKeyPrefixes = [CLOUD_KEY_PREFIX, 'box_'];

export const needsCloudKeyPrefixWarning = (text: string): boolean => {
  const key = text.trim();
  return key !== '' && !cloudKeyPrefixes.some((prefix) => key.startsWith(prefix));
};
