import { createHash } from 'node:crypto';
import ssh2, { type Client } from 'ssh2';
import { findSignIn, SshFailure } from './sshKey';
import type { HostKey, SshServer } from './sshServers';

/** The server shows a key that the user has not trusted. Nothing was sent to it. */
export class UntrustedHost extends Error {
  constructor(readonly hostKey: HostKey) {
    super('The host key of this server is not the trusted one. Test the server in the settings.');
  }
}

const WAITS = 10_000;
const keyTypes = [
  'ssh-ed25519',
  'ecdsa-sha2-nistp256',
  'ecdsa-sha2-nistp384',
  'ecdsa-sha2-nistp521',
  'rsa-sha2-512',
  'rsa-sha2-256',
] as const;

function readHostKey(key: Buffer): HostKey {
  const type = key.toString('latin1', 4, 4 + key.readUInt32BE(0));
  const hash = createHash('sha256').update(key).digest('base64').replace(/=+$/, '');
  return { fingerprint: `SHA256:${hash}`, type };
}

/** A server has several keys. It is asked for the trusted one first, so that a further key does not
 * look like another server. */
function orderKeyTypes(trusted?: Partial<HostKey>) {
  const isTrusted = (type: string) =>
    type === trusted?.type || (trusted?.type === 'ssh-rsa' && type.startsWith('rsa'));
  return [...keyTypes.filter(isTrusted), ...keyTypes.filter((type) => !isTrusted(type))];
}

function explain(error: Error & { level?: string }, hostKey?: HostKey): SshFailure {
  if (error.level === 'client-authentication') {
    const reason = 'The server does not accept this key for this user.';
    return new SshFailure('auth_failed', reason, hostKey);
  }
  if (error.level === 'agent') {
    return new SshFailure('auth_failed', 'The ssh-agent does not answer.');
  }
  if (error.level === 'protocol' || error.level === 'handshake') {
    const reason = 'Something answers there, but no SSH server that Tolva can use. Check the port.';
    return new SshFailure('unreachable', reason);
  }
  return new SshFailure(
    'unreachable',
    'The server does not answer. It may be asleep, switched off or at another address.',
  );
}

export interface Connection {
  client: Client;
  hostKey: HostKey | undefined;
}

/** Signs in at a server that shows the trusted key, and at no other. */
export async function openSsh(
  server: SshServer,
  trusted: Partial<HostKey> | undefined = server.hostKey,
  signIn: ReturnType<typeof findSignIn> | null = findSignIn(server),
): Promise<Connection> {
  const client = new ssh2.Client();
  let shown: HostKey | undefined;
  return new Promise((resolve, reject) => {
    client.on('ready', () => resolve({ client, hostKey: shown }));
    // Stays for as long as the connection: a line that is cut later must not end the engine.
    client.on('error', (error) => {
      client.end();
      const isOther = shown && shown.fingerprint !== trusted?.fingerprint;
      reject(shown && isOther ? new UntrustedHost(shown) : explain(error, shown));
    });
    client.on('close', () => reject(explain(new Error('closed'))));
    client.connect({
      ...signIn,
      host: server.host,
      port: server.port,
      username: server.username,
      readyTimeout: WAITS,
      keepaliveInterval: WAITS,
      algorithms: { serverHostKey: orderKeyTypes(trusted) },
      hostVerifier: (key: Buffer) => {
        shown = readHostKey(key);
        return shown.fingerprint === trusted?.fingerprint;
      },
    });
  });
}
