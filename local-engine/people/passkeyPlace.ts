import { isIP } from 'node:net';

/** Where the page stands that asks; a passkey answers only to the place where it was made. */
export interface Place {
  rpId: string;
  origins: string[];
}

/** Browsers make no passkey for an IP address. On this machine `localhost` is the same place. */
export function placeOf(host: string): Place {
  const name = host.toLowerCase().replace(/:\d+$/, '');
  return {
    rpId: isIP(name) ? 'localhost' : name,
    origins: [`http://${host}`, `https://${host}`],
  };
}
