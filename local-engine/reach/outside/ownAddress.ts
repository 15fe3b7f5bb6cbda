import { isIP } from 'node:net';

const nameOf = (host: string): string => host.replace(/:\d+$/, '');
const isNumber = (host: string): boolean => isIP(nameOf(host).replace(/^\[|\]$/g, '')) !== 0;

/**
 * The address by which others find this engine, if it has been given one; a name comes before a number.
 * Before a name stands a proxy with a certificate. Numbers have none, and names below localhost lead every
 * device to itself, so they come last.
 */
export function ownAddress(hosts: string[], port: number): string | null {
  const isOfHere = (host: string) => nameOf(host).endsWith('.localhost');
  const forOthers = hosts.filter((one) => !isOfHere(one));
  const host = forOthers.find((one) => !isNumber(one)) ?? forOthers[0] ?? hosts[0];
  if (!host) return null;
  const isPlain = isNumber(host) || isOfHere(host);
  if (!isPlain) return `https://${host}`;
  return `http://${host === nameOf(host) ? `${host}:${port}` : host}`;
}
