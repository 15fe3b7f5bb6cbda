import type { ConnectorSpec } from '../../engine/connectors/types';
import { connectorMessages } from '../catalog/messages';
import { type Outcome, refuse } from './outcome';

export const VAULT_ITEM_ID_RE =
  /^(?:[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}|linked-[0-9a-f]{32})$/i;

export interface VaultItem {
  id: string;
  label: string;
}

/** What is known of the workspace's Vault; an unknown flag is left out. */
export interface VaultOptions {
  /** False where the engine cannot put a Vault key into a connection. */
  vaultBinding?: boolean;
  vaultHasEntries?: boolean;
}

const withoutPrefix = (text: string) => text.trim().replace(/^vault:/i, '');

/** Reads `vault:<id>`. Only such references leave the page, never the keys themselves. */
export function parseVaultRef(
  text: string,
  { vaultBinding, vaultHasEntries }: VaultOptions = {},
): Outcome<{ ref: string; itemId: string }> {
  if (vaultBinding === false) return refuse(connectorMessages.vaultUnavailable);
  if (text.trim() === '') {
    return refuse(connectorMessages[vaultHasEntries === false ? 'addKeyFirst' : 'pickKey']);
  }
  const itemId = withoutPrefix(text).toLowerCase();
  if (!VAULT_ITEM_ID_RE.test(itemId)) return refuse(connectorMessages.vaultRefNeeded);
  return { ok: true, ref: `vault:${itemId}`, itemId };
}

/** After these messages the typed text may be a key itself, and is forgotten. */
export const isVaultRefError = (message: string): boolean =>
  message === connectorMessages.vaultRefNeeded || message === connectorMessages.vaultUnavailable;

export function vaultLabelFor(typed: string, items: readonly VaultItem[]): string | null {
  const id = withoutPrefix(typed);
  return items.find((item) => item.id === id)?.label ?? null;
}

const bare = (text: string) => text.toUpperCase().replace(/[^A-Z0-9]+/g, '');

/** The item whose label holds the longest word that speaks of this service. */
export function guessVaultItem(
  { id, name, key, mint }: ConnectorSpec,
  items: readonly VaultItem[],
): VaultItem | null {
  const words = [
    withoutPrefix(key?.vaultLabelHint ?? ''),
    (mint?.envName ?? '').replace(/^TOLVA_CM_/, ''),
    id.replace(/-(?:readonly|mcp)$/, ''),
    name,
  ]
    .map(bare)
    .filter((word) => word.length >= 3);

  let best: VaultItem | null = null;
  let bestScore = 0;
  for (const item of items) {
    if (!VAULT_ITEM_ID_RE.test(item.id)) continue;
    const label = bare(item.label);
    const score = Math.max(0, ...words.filter((word) => label.includes(word)).map((w) => w.length));
    if (score > bestScore) [best, bestScore] = [item, score];
  }
  return best;
}

/** The request header that carries a key; the engine puts the key in place of the reference. */
export function bindApiKeyHeader(
  { id, key }: ConnectorSpec,
  text: string,
  options: VaultOptions = {},
): Outcome<{
  headerName: string;
  vaultRef: string;
  itemId: string;
  headers: Record<string, string>;
}> {
  if (!key) return refuse(`Коннектор ${id} не использует API-ключ в заголовке.`);
  const checked = parseVaultRef(text, options);
  if (!checked.ok) return checked;
  const { ref, itemId } = checked;
  const headerName = key.headerName || 'Authorization';
  const headers = { [headerName]: `${key.prefix ?? 'Bearer '}${ref}` };
  return { ok: true, headerName, vaultRef: ref, itemId, headers };
}
