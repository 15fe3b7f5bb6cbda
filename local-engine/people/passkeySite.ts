import { isIP } from 'node:net';

/** The site of the requesting page. A passkey works only on the site for which it was created. */
export interface PasskeySite {
  rpId: string;
  origins: string[];
}

/**
 * Browsers create no passkeys for IP addresses such as 127.0.0.1. The passkey is created for
 * `localhost` instead, at which the owner can open the same page.
 */
export function passkeySiteOf(host: string): PasskeySite {
  const name = host.toLowerCase().replace(/:\d+$/, '');
  return {
    rpId: isIP(name) ? 'localhost' : name,
    origins: [`http://${host}`, `https://${host}`],
  };
}
