import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from '../../base/database/database';
import { StartFailure } from '../../base/startFailure';

/**
 * Encrypts secret values with a key that is not in the database, so that the database file alone
 * does not reveal them.
 */
export interface Vault {
  encrypt(value: string): string;
  decrypt(sealed: string): string;
}

const KEY_SIZE = 32;
const keyPathIn = (folder: string) => join(folder, 'key');
const hasKey = (folder: string) =>
  statSync(keyPathIn(folder), { throwIfNoEntry: false })?.size === KEY_SIZE;

export function openVault(folder: string): Vault {
  const file = keyPathIn(folder);
  if (!hasKey(folder)) writeFileSync(file, randomBytes(KEY_SIZE), { mode: 0o600, flush: true });
  return createVault(readFileSync(file));
}

export function createVault(key: Buffer): Vault {
  return {
    encrypt(value) {
      const nonce = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      const encrypted = Buffer.concat([cipher.update(value, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]).toString('base64');
    },
    decrypt(sealed) {
      const bytes = Buffer.from(sealed, 'base64');
      const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12));
      decipher.setAuthTag(bytes.subarray(12, 28));
      return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString(
        'utf8',
      );
    },
  };
}

/**
 * Opens the vault of the engine's data folder. If the key is lost, all stored secrets are
 * unreadable. A new key is then created only with `canDeleteSecrets`, which the owner sets at the
 * start.
 */
export function openEngineVault(db: Database, folder: string, canDeleteSecrets = false): Vault {
  const secrets = db.all<{ sealed: string }>('SELECT sealed FROM secrets');
  const canDecrypt = (vault: Vault) =>
    secrets.some(({ sealed }) => {
      try {
        vault.decrypt(sealed);
        return true;
      } catch {
        return false;
      }
    });
  if (secrets.length === 0 || (hasKey(folder) && canDecrypt(openVault(folder))))
    return openVault(folder);
  if (!canDeleteSecrets) {
    throw new StartFailure(
      `The key file ${keyPathIn(folder)} is missing or wrong, so the saved passwords and API keys cannot be decrypted. Restore it from a copy of the folder; or start once with TOLVA_NEW_KEY=1, which deletes them.`,
    );
  }
  db.run('DELETE FROM secrets');
  rmSync(keyPathIn(folder), { force: true });
  return openVault(folder);
}
