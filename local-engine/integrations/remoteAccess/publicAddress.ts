import { isIP } from 'node:net';

const hostnameOf = (host: string): string => host.replace(/:\d+$/, '');
const isIpAddress = (host: string): boolean => isIP(hostnameOf(host).replace(/^\[|\]$/g, '')) !== 0;

/**
 * Returns the address under which other devices find this engine, or null if no host is
 * configured. A host name is preferred to an IP address, because it usually belongs to a proxy
 * with a certificate. Names below `localhost` come last: on every device they lead to that device
 * itself.
 */
export function publicAddress(hosts: string[], port: number): string | null {
  const isBelowLocalhost = (host: string) => hostnameOf(host).endsWith('.localhost');
  const forOthers = hosts.filter((one) => !isBelowLocalhost(one));
  const host = forOthers.find((one) => !isIpAddress(one)) ?? forOthers[0] ?? hosts[0];
  if (!host) return null;
  const isHttp = isIpAddress(host) || isBelowLocalhost(host);
  if (!isHttp) return `https://${host}`;
  return `http://${host === hostnameOf(host) ? `${host}:${port}` : host}`;
}
