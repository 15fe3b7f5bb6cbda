import { asFields, type Fields, recordsIn, textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { type Safe, safeWith } from '../../homes/safe/safe';
import { findImported } from '../importedAgents';
import { keyInSource } from './sourceBots';
import type { SourceFolder } from './sourceFolder';

const KEY_SIZE = 32;

/** What the vault of the predecessor app holds, opened. It never leaves the engine. */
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
  /** Who of the bots here used it there. */
  bots: 'all' | string[];
  /** How many of its bots have not moved. */
  strangers: number;
}

export interface SourceVault {
  items: SourceItem[];
  /** Personal items of team members, which stay with them. */
  personal: number;
}

const unreadable = () =>
  new Refusal(409, 'SOURCE_VAULT_UNREADABLE', 'The vault of Kova could not be opened.');

/** No word of what was inside may stand in an error. */
function openValue(safe: Safe, item: Fields): Fields {
  try {
    const value = JSON.parse(safe.open(textIn(item, 'sealed')));
    return typeof value === 'string' ? { password: value } : asFields(value);
  } catch {
    throw unreadable();
  }
}

function opens(safe: Safe, item: Fields): boolean {
  try {
    return safe.open(textIn(item, 'sealed')) !== undefined;
  } catch {
    return false;
  }
}

function whoUses(w: Workspace, source: SourceFolder, bots: unknown) {
  if (bots === 'all') return { bots, strangers: 0 } as const;
  const ids = Array.isArray(bots) ? bots.map(String) : [];
  const here = ids.flatMap((id) => findImported(w, keyInSource(source, id)) ?? []);
  return { bots: here, strangers: ids.length - here.length };
}

export async function readSourceVault(w: Workspace, source: SourceFolder): Promise<SourceVault> {
  const isThere = (await source.list('vault')).includes('items.json');
  if (!isThere) return { items: [], personal: 0 };
  const vault = await source.readRecord('vault', 'items.json');
  if (!vault) throw unreadable();
  const key = await source.read('vault', 'key');
  if (key?.length !== KEY_SIZE) {
    throw new Refusal(409, 'SOURCE_KEY_MISSING', 'The key of the vault of Kova is missing.');
  }
  const safe = safeWith(key);
  const all = (['login', 'secret'] as const).flatMap((kind) =>
    recordsIn(vault[`${kind}s`]).map((item) => ({ kind, item })),
  );
  if (all.some(({ item }) => opens(w.safe, item))) {
    throw new Refusal(409, 'SAME_VAULT_KEY', 'Both vaults have the same key.');
  }
  const shared = all.filter(({ item }) => item.member === undefined);
  const items = shared.map(({ kind, item }): SourceItem => {
    const value = openValue(safe, item);
    return {
      id: textIn(item, 'id'),
      kind,
      name: textIn(item, kind === 'login' ? 'site' : 'name'),
      username: textIn(item, 'username'),
      exactHost: item.exact_host !== false,
      password: String(value.password ?? ''),
      totp: String(value.totp ?? ''),
      updatedAt: Number(item.updated_at) || 0,
      ...whoUses(w, source, item.bots),
    };
  });
  return { items, personal: all.length - shared.length };
}
