/** Decides which hosts a pairing link may lead to. */

const IPV4 = /^\d{1,3}(?:\.\d{1,3}){3}$/;
/** Public DNS services that resolve `192-168-1-5.…` to 192.168.1.5. */
const PRIVATE_IP_DOMAIN =
  /(?:^|[.-])(?:10-\d{1,3}|192-168|172-(?:1[6-9]|2\d|3[01])|127-\d{1,3})-\d{1,3}-\d{1,3}\.(?:nip|sslip)\.io$/i;
const TAILNET = 'ts.net';

const env = import.meta.env;
const productDomains = () =>
  [env.VITE_TOLVA_WEB_DOMAIN, env.VITE_TOLVA_CLOUD_HOST]
    .map((domain) => domain?.toLowerCase())
    .filter(Boolean);

export const isProductHost = (host: string): boolean =>
  productDomains().some((domain) => host === domain || host.endsWith(`.${domain}`));

export const isTailscaleHost = (host: string): boolean => host.endsWith(`.${TAILNET}`);

/** Allows Tolva's own hosts and the user's computers in a Tailscale network. */
export function isAllowedPairingHost(hostname: string): boolean {
  const host = hostname.toLowerCase();
  if (!/^[a-z0-9-]+(?:\.[a-z0-9-]+)*$/.test(host)) return false;
  return isProductHost(host) || isTailscaleHost(host);
}

/** Whether the host is another computer in the local network. */
export function isPrivateLanHost(host: string): boolean {
  if (IPV4.test(host)) {
    const [a = 0, b = 0, ...rest] = host.split('.').map(Number);
    if ([a, b, ...rest].some((part) => part > 255)) return false;
    return a === 10 || (a === 172 && b >= 16 && b <= 31) || (a === 192 && b === 168);
  }
  const label = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?';
  return new RegExp(`^(?:${label}\\.)+local$`, 'i').test(host);
}

/**
 * Applies the phone app's rules for server addresses. Returns null if the app would reject the
 * address.
 */
export function classifyPairingOrigin(address: unknown): { origin: string; host: string } | null {
  if (typeof address !== 'string' || !URL.canParse(address)) return null;
  const { protocol, username, password, hostname, origin } = new URL(address);
  if (protocol !== 'https:' || username || password) return null;
  const host = hostname.toLowerCase();
  const isLocal = /(?:^|\.)localhost$|\.(?:local|lan|home\.arpa)$/.test(host);
  const isIpAddress = host.startsWith('[') || IPV4.test(host) || PRIVATE_IP_DOMAIN.test(host);
  return isLocal || isIpAddress || !host.includes('.') ? null : { origin, host };
}
