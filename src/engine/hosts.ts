export const stripHostBrackets = (host: string): string =>
  host
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '');

export function isLoopbackHost(hostname = window.location.hostname): boolean {
  return ['127.0.0.1', 'localhost', '::1'].includes(stripHostBrackets(hostname));
}

/** True for names that lead every device to itself, including those that end in ".localhost". */
export const isLocalhostName = (hostname: string): boolean =>
  isLoopbackHost(hostname) || hostname.endsWith('.localhost');

function isPrivateIpv4(host: string): boolean {
  const groups = /^(\d{1,3})\.(\d{1,3})\.\d{1,3}\.\d{1,3}$/.exec(host);
  if (!groups) return false;
  const first = Number(groups[1]);
  const second = Number(groups[2]);
  return (
    first === 127 ||
    first === 10 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 169 && second === 254)
  );
}

/**
 * True for the private IPv6 ranges fe80::/10 and fc00::/7. The colon is required, so that host
 * names such as "fd-media.example" do not match.
 */
function isPrivateIpv6(host: string): boolean {
  return /^(?:fe[89ab][0-9a-f]?|f[cd][0-9a-f]{0,2}):/.test(host);
}

export function isPrivateOrLocalHost(host: string): boolean {
  const name = host
    .trim()
    .toLowerCase()
    .replace(/^\[(.*)\]$/, '$1');
  return (
    name === '' ||
    name === 'localhost' ||
    name === '::1' ||
    name === '0.0.0.0' ||
    name.endsWith('.localhost') ||
    name.endsWith('.local') ||
    isPrivateIpv4(name) ||
    isPrivateIpv6(name)
  );
}

export function isPublicHost(host: string = window.location.hostname): boolean {
  return !isPrivateOrLocalHost(host);
}
