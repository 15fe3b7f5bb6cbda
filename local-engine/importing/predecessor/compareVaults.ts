/*
 * Decides how an item of the source vault relates to what the vault here holds. openTarget opens
 * each stored login and secret and files it by keyOf; conflictOf takes the entry found under an
 * item's key and compares the contents before the dates. Both sides must pass through keyOf and
 * lockOf, or equal items would look different.
 */
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { listSecrets, openSecret, type StoredSecret } from '../../homes/safe/secrets';
import type { SourceItem } from './sourceVault';

type Conflict = 'new' | 'same_newer_in_target' | 'same_equal' | 'same_older_in_target';
export type Bots = StoredSecret['bots'];

interface Known {
  id: string;
  bots: Bots;
  updatedAt: number;
  lock: string;
}

/** By this both vaults know the same item. */
export const keyOf = ({ kind, name, username }: Pick<SourceItem, 'kind' | 'name' | 'username'>) =>
  JSON.stringify(kind === 'login' ? [name.toLowerCase(), username.toLowerCase()] : name);
/** What it keeps secret. */
export const lockOf = ({ password, totp = '' }: { password: string; totp?: string }) =>
  JSON.stringify([password, totp]);

/** What the vault here holds already. */
export function openTarget(w: Workspace): Map<string, Known> {
  const open = (kind: SourceItem['kind'], { id, name, bots, updatedAt }: StoredSecret) => {
    const value = openSecret(w, kind, id);
    // A secret is stored as its bare value, so it is wrapped as a password to fit lockOf.
    const login = kind === 'login' ? JSON.parse(value) : { username: '', password: value };
    const key = keyOf({ kind, name, username: login.username });
    return [key, { id, bots, updatedAt, lock: lockOf(login) }] as const;
  };
  try {
    return new Map(
      (['login', 'secret'] as const).flatMap((kind) =>
        listSecrets(w, kind).map((stored) => open(kind, stored)),
      ),
    );
  } catch {
    // One entry that fails to open stops the whole comparison, since leaving it out would make its
    // item look new.
    throw new Refusal(409, 'TARGET_VAULT_UNREADABLE', 'The vault could not be opened.');
  }
}

export function conflictOf(item: SourceItem, known: Known | undefined): Conflict {
  if (!known) return 'new';
  if (known.lock === lockOf(item)) return 'same_equal';
  // A tie counts for the vault here: times 5 and 5 give same_newer_in_target.
  return item.updatedAt > known.updatedAt ? 'same_older_in_target' : 'same_newer_in_target';
}
