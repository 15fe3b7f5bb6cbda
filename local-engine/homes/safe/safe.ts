import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from '../../base/database/database';
import { StartFailure } from '../../base/startFailure';

/** Locks secret values, so that the database file alone does not give them away. */
export interface Safe {
  seal(value: string): string;
  open(sealed: string): string;
}

const KEY_SIZE = 32;
const keyIn = (folder: string) => join(folder, 'key');
const hasKey = (folder: string) =>
  statSync(keyIn(folder), { throwIfNoEntry: false })?.size === KEY_SIZE;

export function openSafe(folder: string): Safe {
  const file = keyIn(folder);
  if (!hasKey(folder)) writeFileSync(file, randomBytes(KEY_SIZE), { mode: 0o600, flush: true });
  return safeWith(readFileSync(file));
}

export function safeWith(key: Buffer): Safe {
  return {
    seal(value) {
      const nonce = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      const locked = Buffer.concat([cipher.update(value, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), locked]).toString('base64');
    },
    open(sealed) {
      const bytes = Buffer.from(sealed, 'base64');
      const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12));
      decipher.setAuthTag(bytes.subarray(12, 28));
      return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString(
        'utf8',
      );
    },
  };
}

/** Opens the safe of the engine's own data. A new key in the place of a lost one would quietly make
 * everything in it useless, so that only happens when the owner wants it. */
export function openOwnSafe(db: Database, folder: string, forgetsPasswords = false): Safe {
  const locked = db.all<{ sealed: string }>('SELECT sealed FROM secrets');
  const opens = (safe: Safe) =>
    locked.some(({ sealed }) => {
      try {
        safe.open(sealed);
        return true;
      } catch {
        return false;
      }
    });
  if (locked.length === 0 || (hasKey(folder) && opens(openSafe(folder)))) return openSafe(folder);
  if (!forgetsPasswords) {
    throw new StartFailure(
      `The file ${keyIn(folder)} is lost or not the right one, and the saved passwords and keys do not open without it. Put it back from a copy of the folder; or start once with TOLVA_NEW_KEY=1, which deletes them.`,
    );
  }
  db.run('DELETE FROM secrets');
  rmSync(keyIn(folder), { force: true });
  return openSafe(folder);
}
