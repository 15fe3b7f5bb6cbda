/*
 * Plays the receiving side of a parcel upload, with one JSON file as its memory. A call loads the
 * shelf, turns away a parcel meant for another account, sorts the message hashes into new and
 * known, and writes the shelf back unless the request key was seen before.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { asFields, type Fields, recordsIn, textIn } from '../../base/http/input';
import { BadInput } from '../../base/http/refusal';
import type { Engine } from '../../context';

/** The account of a cloud that takes agents from here; it only exists for tests. */
export const cloudAccount = { account_id: 'test-cloud-account', workspace_label: 'Test cloud' };

interface Shelf {
  requests: string[];
  messages: string[];
  parcels: Fields[];
}

/** Keeps what was sent in a file of the data folder, each message once. */
export function receiveParcel({ settings }: Engine, key: string, parcel: Fields) {
  const path = join(settings.dataFolder, 'cloud-account.json');
  const shelf: Shelf = existsSync(path)
    ? JSON.parse(readFileSync(path, 'utf8'))
    : { requests: [], messages: [], parcels: [] };
  if (textIn(asFields(parcel.manifest), 'target_account_id') !== cloudAccount.account_id) {
    throw new BadInput('manifest', 'names another account');
  }
  const isRepeat = shelf.requests.includes(key);
  const agents = recordsIn(asFields(parcel.migration).agents);
  const threads = agents.flatMap(({ archive_threads }) => recordsIn(archive_threads));
  const messages = threads.flatMap((thread) => recordsIn(thread.messages));
  const hashes = messages.map(({ dedup }) => textIn(asFields(dedup), 'fallback_hash'));
  // Compared with the shelf before this parcel joins it: of three messages with one known, added
  // is 2 and unchanged is 1.
  const fresh = hashes.filter((hash) => !shelf.messages.includes(hash));
  // A repeated key leaves the file untouched, so sending the same parcel again gives added 0 and
  // the mark duplicate_request.
  if (!isRepeat) {
    shelf.requests.push(key);
    shelf.messages.push(...fresh);
    shelf.parcels.push(parcel);
    writeFileSync(path, JSON.stringify(shelf), { mode: 0o600 });
  }
  return {
    added: fresh.length,
    unchanged: hashes.length - fresh.length,
    ...(isRepeat && { duplicate_request: true }),
  };
}
