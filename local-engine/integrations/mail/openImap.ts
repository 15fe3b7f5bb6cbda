import { isIP } from 'node:net';
import type { ImapFlow } from 'imapflow';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { MailServer, MailServers } from './findMailServers';

export interface ImapSignIn extends Pick<MailServers, 'imap'> {
  address: string;
  password: string;
}
export type MailSignIn = ImapSignIn & MailServers;

export const isLocalMailServer = (host: string) =>
  host === 'localhost' || (isIP(host) === 4 && host.startsWith('127.'));

function usesImplicitTls({ host, port, startsPlain }: MailServer): boolean {
  if (startsPlain) return false;
  return isLocalMailServer(host) ? [465, 993].includes(port) : ![25, 143, 587].includes(port);
}

const TIMEOUT_MS = 20_000;
/** `socketTimeout` only ends silence, and a server may keep sending without ever answering. */
const MAX_CONNECTION_MS = scaleTimeout(60_000);

/**
 * Returns the options for a connection to a mail server. TLS is required, so that the password is
 * never sent unencrypted. Only a mail bridge on this computer may do without, because it has no
 * valid certificate.
 */
export const getConnectionOptions = (server: MailServer) => ({
  host: server.address ?? server.host,
  // The certificate is checked against the host name, not the resolved address.
  ...(isIP(server.host) === 0 && { servername: server.host }),
  port: server.port,
  secure: usesImplicitTls(server),
  requiresTls: !isLocalMailServer(server.host),
  tls: { rejectUnauthorized: !isLocalMailServer(server.host) },
  connectionTimeout: TIMEOUT_MS,
  greetingTimeout: TIMEOUT_MS,
  socketTimeout: TIMEOUT_MS,
});

const MB = 1024 * 1024;
/**
 * Limits for each response of the server. These are enough to sign in and to find new messages, and
 * the engine parses such a response without delaying others.
 */
const SHORT_RESPONSES = { maxResponseSize: 4 * MB, maxResponseTokens: 10_000 };
/** Enough for a list of some million messages. Only for `readInbox()`, in its own process. */
export const LONG_RESPONSES = { maxResponseSize: 64 * MB, maxResponseTokens: 1_000_000 };

/**
 * Opens an IMAP connection and signs in. The caller has to close it. It closes by itself after a
 * minute.
 */
export async function openImap(
  { imap, address, password }: ImapSignIn,
  { maxDuration = MAX_CONNECTION_MS, responseLimits = SHORT_RESPONSES } = {},
): Promise<ImapFlow> {
  const { ImapFlow: Client } = await import('imapflow');
  const { requiresTls, ...options } = getConnectionOptions(imap);
  const client = new Client({
    ...options,
    ...(requiresTls && !options.secure && { doSTARTTLS: true }),
    auth: { user: address, pass: password },
    logger: false,
    ...responseLimits,
  });
  // Without a listener, a later connection error would end the engine's process.
  client.on('error', () => {});
  const limit = setTimeout(() => client.close(), maxDuration);
  client.on('close', () => clearTimeout(limit));
  await client.connect();
  return client;
}
