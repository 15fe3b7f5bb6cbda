import { lookup } from 'node:dns/promises';
import { getDomain, parse } from 'tldts';
import { isLocalAddress } from '../connectors/localAddresses';

export const getHost = (address: string): string => {
  const url = address.replace(/^blob:/, '');
  return URL.canParse(url) ? new URL(url).hostname.replace(/^\[|\]$/g, '') : '';
};

/** Returns what a site gets of an address. */
export const removeHash = (address: string): string => address.replace(/#.*/, '');

/** Returns what one owner has of the web, such as `shop.co.uk` or `anna.github.io`. */
export function getSite(address: string): string {
  const host = getHost(address);
  return getDomain(host, { allowPrivateDomains: true }) ?? host;
}

/**
 * Returns what a permission for an address covers. Where nobody has registered a domain, as on
 * `localhost`, each port can be another program.
 */
export function getAllowedSite(address: string): string {
  const { isIcann, isPrivate } = parse(getHost(address), { allowPrivateDomains: true });
  const port = isIcann || isPrivate ? '' : new URL(address.replace(/^blob:/, '')).port;
  return port ? `${getSite(address)}:${port}` : getSite(address);
}

/** Whether an address leads to this computer or the local network. */
export async function isLocalSite(address: string): Promise<boolean> {
  const host = getHost(address);
  if (!host) return false;
  const name = host.endsWith('.localhost') ? 'localhost' : host;
  const found = await lookup(name, { all: true }).catch(() => []);
  return found.some((one) => isLocalAddress(one.address));
}
