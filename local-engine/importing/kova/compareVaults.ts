import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { listSecretValues, type StoredSecret } from '../../workspaces/vault/secrets';
import type { SourceItem } from './sourceVault';

type Conflict = 'new' | 'same_newer_in_target' | 'same_equal' | 'same_older_in_target';
export type Bots = StoredSecret['bots'];

interface StoredItem {
  id: string;
  bots: Bots;
  updatedAt: number;
  content: string;
}

/**
 * Returns the key by which an item is recognised both in the vault of Kova and in that of Tolva.
 */
export const itemKeyOf = ({
  kind,
  name,
  username,
}: Pick<SourceItem, 'kind' | 'name' | 'username'>) =>
  JSON.stringify(kind === 'login' ? [name.toLowerCase(), username.toLowerCase()] : name);

export const sortNewestFirst = (items: SourceItem[]): SourceItem[] =>
  [...items].sort((one, other) => other.updatedAt - one.updatedAt);

/** Returns the secret values in a form that can be compared. */
export const contentOf = ({ password, totp = '' }: { password: string; totp?: string }) =>
  JSON.stringify([password, totp]);

/**
 * Returns the items in Tolva's vault by their keys. One that came from Kova is as old as it is
 * there, because Kova can have a newer one with the same key.
 */
export function readStoredItems(w: Workspace, sourceItems: SourceItem[]): Map<string, StoredItem> {
  const stored = readVault(w);
  for (const item of sortNewestFirst(sourceItems).reverse()) {
    const known = stored.get(itemKeyOf(item));
    if (known?.content === contentOf(item)) known.updatedAt = item.updatedAt;
  }
  return stored;
}

function readVault(w: Workspace): Map<string, StoredItem> {
  const read = (
    kind: SourceItem['kind'],
    { id, name, bots, updatedAt, value }: ReturnType<typeof listSecretValues>[number],
  ) => {
    const login = kind === 'login' ? JSON.parse(value) : { username: '', password: value };
    const key = itemKeyOf({ kind, name, username: login.username });
    return [key, { id, bots, updatedAt, content: contentOf(login) }] as const;
  };
  try {
    return new Map(
      (['login', 'secret'] as const).flatMap((kind) =>
        listSecretValues(w, kind).map((stored) => read(kind, stored)),
      ),
    );
  } catch {
    throw new ApiError(409, 'TARGET_VAULT_UNREADABLE', 'The vault could not be opened.');
  }
}

export function compareItem(item: SourceItem, known: StoredItem | undefined): Conflict {
  if (!known) return 'new';
  if (known.content === contentOf(item)) return 'same_equal';
  return item.updatedAt > known.updatedAt ? 'same_older_in_target' : 'same_newer_in_target';
}
