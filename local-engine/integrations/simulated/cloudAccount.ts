import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { BadInput } from '../../base/http/apiError';
import { asFields, asRecords, type Fields, getText } from '../../base/http/input';
import type { Engine } from '../../context';

/** A simulated cloud account to which agents can be moved. It exists only in tests. */
export const cloudAccount = { account_id: 'test-cloud-account', workspace_label: 'Test cloud' };

interface StoredMigrations {
  requests: string[];
  messages: string[];
  parcels: Fields[];
}

/**
 * Records a received migration in the file `cloud-account.json` of the data folder. A message
 * that is sent again counts only once.
 */
export function receiveMigration({ settings }: Engine, key: string, migration: Fields) {
  const path = join(settings.dataFolder, 'cloud-account.json');
  const stored: StoredMigrations = existsSync(path)
    ? JSON.parse(readFileSync(path, 'utf8'))
    : { requests: [], messages: [], parcels: [] };
  if (getText(asFields(migration.manifest), 'target_account_id') !== cloudAccount.account_id) {
    throw new BadInput('manifest', 'names another account');
  }
  const isRepeat = stored.requests.includes(key);
  const agents = asRecords(asFields(migration.migration).agents);
  const threads = agents.flatMap(({ archive_threads }) => asRecords(archive_threads));
  const messages = threads.flatMap((thread) => asRecords(thread.messages));
  const hashes = messages.map(({ dedup }) => getText(asFields(dedup), 'fallback_hash'));
  const newHashes = hashes.filter((hash) => !stored.messages.includes(hash));
  if (!isRepeat) {
    stored.requests.push(key);
    stored.messages.push(...newHashes);
    stored.parcels.push(migration);
    writeFileSync(path, JSON.stringify(stored), { mode: 0o600 });
  }
  return {
    added: newHashes.length,
    unchanged: hashes.length - newHashes.length,
    ...(isRepeat && { duplicate_request: true }),
  };
}
