import { isPrivateOrLocalHost } from '../../engine/hosts';

/**
 * Adds the missing scheme to a typed address: `http` for servers in the local network, `https`
 * for all others.
 */
export function addUrlScheme(typed: string): string {
  const address = typed.trim();
  if (address === '' || /^[a-z][a-z\d+.-]*:\/\//i.test(address)) return address;
  const secure = `https://${address}`;
  const isLocal = URL.canParse(secure) && isPrivateOrLocalHost(new URL(secure).hostname);
  return isLocal ? `http://${address}` : secure;
}
