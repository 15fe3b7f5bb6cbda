import { ApiError } from '../../base/http/apiError';
import { asFields, asRecords, type Fields, getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { createVault, type Vault } from '../../workspaces/vault/vault';
import { findImportedBot } from '../importedAgents';
import { sourceAgentKey } from './sourceBots';
import type { SourceFolder } from './sourceFolder';

const KEY_SIZE = 32;

/** A decrypted item from the vault of Kova, Tolva's predecessor. It never leaves the engine. */
export interface SourceItem {
  id: string;
  kind: 'login' | 'secret';
  /** The site of a login, or the name of a secret. */
  name: string;
  username: string;
  exactHost: boolean;
  password: string;
  totp: string;
  updatedAt: number;
  /** The bots that used the item in Kova and have moved to Tolva. */
  bots: 'all' | string[];
  /** The number of bots that use the item and have not moved. */
  strangers: number;
}

export interface SourceVault {
  items: SourceItem[];
  /** The number of personal items of team members. They are not moved. */
  personal: number;
}

const unreadable = () =>
  new ApiError(409, 'SOURCE_VAULT_UNREADABLE', 'The Kova vault could not be opened.');

/**
 * Decrypts an item. It replaces all errors, because their messages could contain decrypted text.
 */
function openValue(safe: Vault, item: Fields): Fields {
  try {
    const value = JSON.parse(safe.decrypt(getText(item, 'sealed')));
    return typeof value === 'string' ? { password: value } : asFields(value);
  } catch {
    throw unreadable();
  }
}

function canOpen(safe: Vault, item: Fields): boolean {
  try {
    return safe.decrypt(getText(item, 'sealed')) !== undefined;
  } catch {
    return false;
  }
}

function mapUsers(w: Workspace, source: SourceFolder, bots: unknown) {
  if (bots === 'all') return { bots, strangers: 0 } as const;
  const ids = Array.isArray(bots) ? bots.map(String) : [];
  const here = ids.flatMap((id) => findImportedBot(w, sourceAgentKey(source, id)) ?? []);
  return { bots: here, strangers: ids.length - here.length };
}

export async function readSourceVault(w: Workspace, source: SourceFolder): Promise<SourceVault> {
  const isThere = (await source.list('vault')).includes('items.json');
  if (!isThere) return { items: [], personal: 0 };
  const vault = await source.readRecord('vault', 'items.json');
  if (!vault) throw unreadable();
  const key = await source.read('vault', 'key');
  if (key?.length !== KEY_SIZE) {
    throw new ApiError(409, 'SOURCE_KEY_MISSING', 'The key to the Kova vault is missing.');
  }
  const safe = createVault(key);
  const all = (['login', 'secret'] as const).flatMap((kind) =>
    asRecords(vault[`${kind}s`]).map((item) => ({ kind, item })),
  );
  if (all.some(({ item }) => canOpen(w.vault, item))) {
    throw new ApiError(409, 'SAME_VAULT_KEY', 'Both vaults have the same key.');
  }
  const shared = all.filter(({ item }) => item.member === undefined);
  const items = shared.map(({ kind, item }): SourceItem => {
    const value = openValue(safe, item);
    return {
      id: getText(item, 'id'),
      kind,
      name: getText(item, kind === 'login' ? 'site' : 'name'),
      username: getText(item, 'username'),
      exactHost: item.exact_host !== false,
      password: String(value.password ?? ''),
      totp: String(value.totp ?? ''),
      updatedAt: Number(item.updated_at) || 0,
      ...mapUsers(w, source, item.bots),
    };
  });
  return { items, personal: all.length - shared.length };
}
