import { isIP } from 'node:net';

/**
 * The address by which others find this engine, if it has been given a name. Before it stands a proxy
 * with a certificate; names below localhost lead to this computer itself.
 */
export function ownAddress(hosts: string[], port: number): string | null {
  const host = hosts.find((one) => !isIP(one.replace(/:\d+$/, '')));
  if (!host) return null;
  const [name = '', ownPort = port] = host.split(':');
  return name.endsWith('.localhost') ? `http://${name}:${ownPort}` : `https://${host}`;
}
