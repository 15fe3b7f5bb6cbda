import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import ssh2 from 'ssh2';
import type { HostKey, SshServer } from './sshServers';

/** Why a connection did not come about, in a sentence for the user. */
export class SshFailure extends Error {
  constructor(
    readonly status: 'auth_failed' | 'unreachable',
    message: string,
    /** The trusted key, when the server has shown it before it refused. */
    readonly hostKey?: HostKey,
  ) {
    super(message);
  }
}

const inHome = (path: string): string => path.replace(/^~(?=\/)/, homedir());

const fits = (patterns: string[], alias: string): boolean => {
  const isLike = (pattern: string) => {
    const signs = pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&');
    return new RegExp(`^${signs.replaceAll('*', '.*').replaceAll('?', '.')}$`).test(alias);
  };
  const refused = patterns.filter((one) => one.startsWith('!')).map((one) => one.slice(1));
  return patterns.some((one) => !one.startsWith('!') && isLike(one)) && !refused.some(isLike);
};

/** The key that the user's SSH configuration names for an alias. */
export function keyOfAlias(config: string, alias: string): string | undefined {
  let isMeant = true;
  for (const line of config.split('\n')) {
    const [, name = '', value = ''] = /^\s*(\w+)(?:\s+|\s*=\s*)(.+?)\s*$/.exec(line) ?? [];
    const word = name.toLowerCase();
    if (word === 'host') isMeant = fits(value.split(/\s+/), alias);
    else if (word === 'match') isMeant = false;
    else if (word === 'identityfile' && isMeant) return value.replace(/^"(.*)"$/, '$1');
  }
  return undefined;
}

function readAliasKey(alias: string): string | undefined {
  try {
    return keyOfAlias(readFileSync(join(homedir(), '.ssh', 'config'), 'utf8'), alias);
  } catch {
    return undefined;
  }
}

/** What SSH shows by itself where nothing names a key. */
const findUsualKey = (): string | undefined =>
  ['id_ed25519', 'id_ecdsa', 'id_rsa']
    .map((name) => join(homedir(), '.ssh', name))
    .find((path) => existsSync(path));

function readKey(path: string): { privateKey: string } {
  let privateKey: string;
  try {
    privateKey = readFileSync(inHome(path), 'utf8');
  } catch {
    throw new SshFailure('auth_failed', 'There is no readable key at this path.');
  }
  const key = ssh2.utils.parseKey(privateKey);
  if (!(key instanceof Error)) return { privateKey };
  throw new SshFailure(
    'auth_failed',
    /passphrase/i.test(key.message)
      ? 'The key has a passphrase. Type “ssh-add” and its path in a terminal, then press “Edit” and choose “Key from ssh-agent”.'
      : 'The file at this path is no private key.',
  );
}

/** What the server is shown of the user: a key that is read now and kept nowhere. */
export function findSignIn({ authType, keyPath, sshAlias }: SshServer) {
  const path = authType === 'key_path' ? keyPath : sshAlias && readAliasKey(sshAlias);
  const agent = process.env.SSH_AUTH_SOCK;
  try {
    if (path) return readKey(path);
  } catch (error) {
    // The agent mostly holds the protected key that an alias names.
    if (authType === 'key_path' || !agent) throw error;
  }
  if (agent) return { agent };
  const usual = authType === 'ssh_alias' && findUsualKey();
  if (usual) return readKey(usual);
  throw new SshFailure(
    'auth_failed',
    authType === 'ssh_alias'
      ? 'The file ~/.ssh/config names no key for this alias. Press “Edit” and name the path of a key.'
      : 'No key is held ready on this computer (no ssh-agent runs). Press “Edit” and name the path of a key.',
  );
}
