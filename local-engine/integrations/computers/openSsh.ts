import { createHash } from 'node:crypto';
import ssh2, { type Client } from 'ssh2';
import { findCredentials, SshFailure } from './sshKey';
import type { HostKey, SshServer } from './sshServers';

/** The server's host key is not the trusted one. No credentials were sent to it. */
export class UntrustedHostError extends Error {
  constructor(readonly hostKey: HostKey) {
    super('The host key of this server is not the trusted one. Test the server in the settings.');
  }
}

const TIMEOUT_MS = 10_000;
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

/**
 * Returns the key types to offer, with that of the trusted key first. A server has a host key of
 * each type. If it showed one of another type, it would look like a different server.
 */
function orderKeyTypes(trusted?: Partial<HostKey>) {
  const isTrusted = (type: string) =>
    type === trusted?.type || (trusted?.type === 'ssh-rsa' && type.startsWith('rsa'));
  return [...keyTypes.filter(isTrusted), ...keyTypes.filter((type) => !isTrusted(type))];
}

function toSshFailure(error: Error & { level?: string }, hostKey?: HostKey): SshFailure {
  if (error.level === 'client-authentication') {
    const reason = 'The server does not accept this key for this user.';
    return new SshFailure('auth_failed', reason, hostKey);
  }
  if (error.level === 'agent') {
    return new SshFailure('auth_failed', 'The ssh-agent does not answer.');
  }
  if (error.level === 'protocol' || error.level === 'handshake') {
    const reason =
      'Something answers there, but it is not an SSH server that Tolva can use. Check the port.';
    return new SshFailure('unreachable', reason);
  }
  return new SshFailure(
    'unreachable',
    'The server does not answer. It may be asleep, switched off or at another address.',
  );
}

export interface SshConnection {
  client: Client;
  hostKey: HostKey | undefined;
}

/** Connects and signs in. Throws `UntrustedHostError` unless the server shows the trusted key. */
export async function openSsh(
  server: SshServer,
  trusted: Partial<HostKey> | undefined = server.hostKey,
  credentials: ReturnType<typeof findCredentials> | null = findCredentials(server),
): Promise<SshConnection> {
  const client = new ssh2.Client();
  let shownKey: HostKey | undefined;
  return new Promise((resolve, reject) => {
    client.on('ready', () => resolve({ client, hostKey: shownKey }));
    // This listener stays for the whole connection: without it, a later network error would end
    // the engine's process.
    client.on('error', (error) => {
      client.end();
      const isUntrusted = shownKey && shownKey.fingerprint !== trusted?.fingerprint;
      reject(
        shownKey && isUntrusted ? new UntrustedHostError(shownKey) : toSshFailure(error, shownKey),
      );
    });
    client.on('close', () => reject(toSshFailure(new Error('closed'))));
    client.connect({
      ...credentials,
      host: server.host,
      port: server.port,
      username: server.username,
      readyTimeout: TIMEOUT_MS,
      keepaliveInterval: TIMEOUT_MS,
      algorithms: { serverHostKey: orderKeyTypes(trusted) },
      hostVerifier: (key: Buffer) => {
        shownKey = readHostKey(key);
        return shownKey.fingerprint === trusted?.fingerprint;
      },
    });
  });
}
