export interface ServerOriginCheck {
  origin: string;
  hostname: string;
  kind: 'tolva-cloud' | 'tailscale-https' | 'custom-https';
  displayLabel: string;
}

const toOrigin = (host: string | undefined) => (host ? `https://${host.toLowerCase()}` : null);

/**
 * The cloud hosts are build settings. Without them the phone has no server until the user enters
 * one.
 */
export const DEFAULT_TOLVA_CLOUD_ORIGIN = toOrigin(import.meta.env.VITE_TOLVA_CLOUD_HOST);
export const FALLBACK_TOLVA_CLOUD_ORIGIN = toOrigin(import.meta.env.VITE_TOLVA_CLOUD_FALLBACK_HOST);

const TAILSCALE_DOMAIN = '.ts.net';
const IPV4_LITERAL_RE = /^\d{1,3}(?:\.\d{1,3}){3}$/;
/** Public DNS names that resolve to the private IP address in their name. */
const PRIVATE_LAN_NIP_RE =
  /(?:^|\.)(?:10-\d+-\d+-\d+|192-168-\d+-\d+|172-(?:1[6-9]|2\d|3[01])-\d+-\d+|127-\d+-\d+-\d+)\.(?:nip|sslip)\.io$/i;

const isLocalName = (host: string) =>
  host === 'localhost' || /\.(?:localhost|local|lan|home\.arpa)$/.test(host);

const isRefused = (host: string) =>
  !host.includes('.') ||
  host.startsWith('[') ||
  isLocalName(host) ||
  IPV4_LITERAL_RE.test(host) ||
  PRIVATE_LAN_NIP_RE.test(host);

function isCloud(host: string, clouds: (string | null)[]): boolean {
  const [main, fallback] = clouds.map((origin) => origin?.slice('https://'.length));
  return host === main || host === fallback || (main !== undefined && host.endsWith(`.${main}`));
}

/** Validates the address of a server. Throws an error that starts with a code and a colon. */
export function validateTolvaServerOrigin(
  input: unknown,
  clouds = [DEFAULT_TOLVA_CLOUD_ORIGIN, FALLBACK_TOLVA_CLOUD_ORIGIN],
): ServerOriginCheck {
  const text = typeof input === 'string' ? input.trim() : '';
  if (!text) throw new Error('ERR_EMPTY_ORIGIN: Server URL is required.');
  if (!URL.canParse(text)) {
    throw new Error('ERR_INVALID_URL: Enter a valid https:// server address.');
  }
  const { protocol, username, password, hostname, host, origin } = new URL(text);
  if (protocol !== 'https:') {
    throw new Error(
      'ERR_CLEARTEXT_FORBIDDEN: Only verified https:// connections are permitted (cleartext is disabled).',
    );
  }
  if (username || password) {
    throw new Error('ERR_CREDENTIALS_IN_URL: Embedded credentials in server URLs are forbidden.');
  }
  if (isRefused(hostname)) {
    throw new Error(
      `ERR_UNTRUSTED_LAN_TLS: Untrusted LAN / raw-IP endpoints are blocked fail-closed. Use Tolva Cloud HTTPS or Tailscale HTTPS (*${TAILSCALE_DOMAIN}).`,
    );
  }
  if (isCloud(hostname, clouds)) {
    return { origin, hostname, kind: 'tolva-cloud', displayLabel: `Tolva Cloud (${hostname})` };
  }
  return hostname.endsWith(TAILSCALE_DOMAIN)
    ? {
        origin,
        hostname,
        kind: 'tailscale-https',
        displayLabel: `Tolva Tailscale HTTPS (${host})`,
      }
    : { origin, hostname, kind: 'custom-https', displayLabel: `Tolva HTTPS (${host})` };
}

export const getDefaultServerPresets = (): ServerOriginCheck[] =>
  [DEFAULT_TOLVA_CLOUD_ORIGIN, FALLBACK_TOLVA_CLOUD_ORIGIN]
    .filter((origin) => origin !== null)
    .map((origin) => validateTolvaServerOrigin(origin));

export const getErrorCode = (error: unknown): string =>
  (error instanceof Error ? error.message : String(error)).split(':')[0] ?? '';
