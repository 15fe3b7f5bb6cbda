import { cloudOrigins } from '../../engine/client/addresses';
import { isLoopbackHost, stripHostBrackets } from '../../engine/hosts';
import { isDesktopShell } from '../../shell/device/probe';
import { rpIdMatchesHost } from './registerPasskey';

/** Whether a host is an IP address, for which browsers do not support passkeys. */
export const isIpLiteralHost = (host: string): boolean =>
  /^\d{1,3}(?:\.\d{1,3}){3}$|:/.test(stripHostBrackets(host));

interface PasskeySupport {
  supported: boolean;
  reasons: ('ip_host' | 'desktop_shell' | 'rp_mismatch')[];
  hostname: string;
  rpId: string;
}

export function passkeySupportHere(rpId = '', page: Window = window): PasskeySupport {
  const { hostname } = page.location;
  const reasons: PasskeySupport['reasons'] = [];
  if (isIpLiteralHost(hostname)) reasons.push('ip_host');
  if (isDesktopShell(page)) reasons.push('desktop_shell');
  if (!rpIdMatchesHost(rpId, hostname)) reasons.push('rp_mismatch');
  return { supported: reasons.length === 0, reasons, hostname, rpId: rpId.trim() };
}

type Address = Pick<Location, 'protocol' | 'hostname' | 'port' | 'pathname' | 'search' | 'hash'>;

/** Returns an address where passkeys work, or null if this build knows none. */
export function passkeyBrowserUrl(
  rpId: string,
  { protocol, hostname, port, pathname, search, hash }: Address = window.location,
): string | null {
  const scheme = protocol === 'https:' ? 'https:' : 'http:';
  const origin = `${scheme}//localhost${port && `:${port}`}`;
  const host = stripHostBrackets(hostname);
  if (isLoopbackHost(host) && host !== 'localhost') return `${origin}/#s=security`;
  // If the page was opened by an IP address, it may run on another device, where `localhost`
  // would not lead to the engine.
  const isNamed = !isIpLiteralHost(host);
  if (isNamed && stripHostBrackets(rpId) === 'localhost') return origin + pathname + search + hash;
  return cloudOrigins()[0] ?? null;
}
