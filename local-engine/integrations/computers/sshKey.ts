import { closeSync, existsSync, openSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import ssh2 from 'ssh2';
import type { HostKey, SshServer } from './sshServers';

export class SshFailure extends Error {
  constructor(
    readonly status: 'auth_failed' | 'unreachable',
    message: string,
    /** The trusted host key. Set if the server showed it and then refused the sign-in. */
    readonly hostKey?: HostKey,
  ) {
    super(message);
  }
}

const expandHome = (path: string): string => path.replace(/^~(?=[\\/])/, homedir());

const matchesHost = (patterns: string[], alias: string): boolean => {
  const isLike = (pattern: string) => {
    const signs = pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&');
    return new RegExp(`^${signs.replaceAll('*', '.*').replaceAll('?', '.')}$`).test(alias);
  };
  const excluded = patterns.filter((one) => one.startsWith('!')).map((one) => one.slice(1));
  return patterns.some((one) => !one.startsWith('!') && isLike(one)) && !excluded.some(isLike);
};

/** Finds the `IdentityFile` for a host alias in an SSH configuration. */
export function findAliasKey(config: string, alias: string): string | undefined {
  let isInHostBlock = true;
  for (const line of config.split('\n')) {
    const [, name = '', value = ''] = /^\s*(\w+)(?:\s+|\s*=\s*)(.+?)\s*$/.exec(line) ?? [];
    const word = name.toLowerCase();
    if (word === 'host') isInHostBlock = matchesHost(value.split(/\s+/), alias);
    else if (word === 'match') isInHostBlock = false;
    else if (word === 'identityfile' && isInHostBlock) return value.replace(/^"(.*)"$/, '$1');
  }
  return undefined;
}

function readAliasKey(alias: string): string | undefined {
  try {
    return findAliasKey(readFileSync(join(homedir(), '.ssh', 'config'), 'utf8'), alias);
  } catch {
    return undefined;
  }
}

const findDefaultKey = (): string | undefined =>
  ['id_ed25519', 'id_ecdsa', 'id_rsa']
    .map((name) => join(homedir(), '.ssh', name))
    .find((path) => existsSync(path));

function readKey(path: string): { privateKey: string } {
  let privateKey: string;
  try {
    privateKey = readFileSync(expandHome(path), 'utf8');
  } catch {
    throw new SshFailure('auth_failed', 'There is no readable key at this path.');
  }
  const key = ssh2.utils.parseKey(privateKey);
  if (!(key instanceof Error)) return { privateKey };
  throw new SshFailure(
    'auth_failed',
    /passphrase/i.test(key.message)
      ? 'The key has a passphrase. Type “ssh-add” and its path in a terminal, then press “Edit” and choose “Key from ssh-agent”.'
      : 'The file at this path is not a private key.',
  );
}

/** Windows' own SSH agent always has this address, and sets no `SSH_AUTH_SOCK`. */
const WINDOWS_AGENT = '\\\\.\\pipe\\openssh-ssh-agent';

/** `existsSync()` does not find pipes reliably. */
function canOpen(path: string): boolean {
  try {
    closeSync(openSync(path, 'r+'));
    return true;
  } catch {
    return false;
  }
}

export const findAgent = (platform = process.platform, isThere = canOpen): string | undefined =>
  process.env.SSH_AUTH_SOCK ||
  (platform === 'win32' && isThere(WINDOWS_AGENT) ? WINDOWS_AGENT : undefined);

/**
 * Returns the user's key or SSH agent for a connection. Keys are read each time and never stored.
 */
export function findCredentials({ authType, keyPath, sshAlias }: SshServer) {
  const path = authType === 'key_path' ? keyPath : sshAlias && readAliasKey(sshAlias);
  const agent = findAgent();
  try {
    if (path) return readKey(path);
  } catch (error) {
    // A key with a passphrase cannot be read here, but the agent usually has it.
    if (authType === 'key_path' || !agent) throw error;
  }
  if (agent) return { agent };
  const defaultKey = authType === 'ssh_alias' && findDefaultKey();
  if (defaultKey) return readKey(defaultKey);
  throw new SshFailure(
    'auth_failed',
    authType === 'ssh_alias'
      ? 'The file ~/.ssh/config has no key for this alias. Press “Edit” and enter the path to a key.'
      : 'No key is loaded on this computer (ssh-agent is not running). Press “Edit” and enter the path to a key.',
  );
}
