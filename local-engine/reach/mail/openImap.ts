import { isIP } from 'node:net';
import type { ImapFlow } from 'imapflow';
import type { MailServer, MailServers } from './findMailServers';

export interface MailSignIn extends MailServers {
  address: string;
  password: string;
}

export const isThisComputer = (host: string) =>
  host === 'localhost' || (isIP(host) === 4 && host.startsWith('127.'));

function isSafeFromTheStart({ host, port, startsPlain }: MailServer): boolean {
  if (startsPlain) return false;
  return isThisComputer(host) ? [465, 993].includes(port) : ![25, 143, 587].includes(port);
}

const PATIENCE = 20_000;

/** How a mail server is reached. The password never travels in the clear: only a bridge on this
 * computer, which has no certificate that anybody could check, may do without. */
export const wayTo = (server: MailServer) => ({
  host: server.address ?? server.host,
  // Its certificate is made out for the name.
  ...(isIP(server.host) === 0 && { servername: server.host }),
  port: server.port,
  secure: isSafeFromTheStart(server),
  isProtected: !isThisComputer(server.host),
  tls: { rejectUnauthorized: !isThisComputer(server.host) },
  connectionTimeout: PATIENCE,
  greetingTimeout: PATIENCE,
  socketTimeout: PATIENCE,
});

/** Signs in to read letters; whoever opens a mailbox closes it. */
export async function openImap({ imap, address, password }: MailSignIn): Promise<ImapFlow> {
  const { ImapFlow: Client } = await import('imapflow');
  const { isProtected, ...way } = wayTo(imap);
  const client = new Client({
    ...way,
    ...(isProtected && !way.secure && { doSTARTTLS: true }),
    auth: { user: address, pass: password },
    logger: false,
  });
  // Without a listener a connection that breaks off later would end the engine.
  client.on('error', () => {});
  await client.connect();
  return client;
}
