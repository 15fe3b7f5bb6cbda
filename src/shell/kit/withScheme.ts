import { isPrivateOrLocalHost } from '../../engine/hosts';

/** An address that was typed without its beginning. Only servers nearby are asked without encryption. */
export function withScheme(typed: string): string {
  const address = typed.trim();
  if (address === '' || /^[a-z][a-z\d+.-]*:\/\//i.test(address)) return address;
  const secure = `https://${address}`;
  const isNear = URL.canParse(secure) && isPrivateOrLocalHost(new URL(secure).hostname);
  return isNear ? `http://${address}` : secure;
}
