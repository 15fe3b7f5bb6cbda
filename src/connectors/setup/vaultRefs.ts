import type { ConnectorSpec } from '../../engine/connectors/types';
import { connectorMessages } from '../catalog/messages';
import { fail, type ValidationResult } from './validationResult';

export const VAULT_ITEM_ID_RE =
  /^(?:[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}|linked-[0-9a-f]{32})$/i;

export interface VaultItem {
  id: string;
  label: string;
}

/** What is known about the Vault. A missing flag means unknown. */
export interface VaultOptions {
  /** False if the engine cannot insert Vault keys into connections. */
  vaultBinding?: boolean;
  vaultHasEntries?: boolean;
}

const stripVaultPrefix = (text: string) => text.trim().replace(/^vault:/i, '');

/** Parses a `vault:<id>` reference. The page sends only references, never the keys themselves. */
export function parseVaultRef(
  text: string,
  { vaultBinding, vaultHasEntries }: VaultOptions = {},
): ValidationResult<{ ref: string; itemId: string }> {
  if (vaultBinding === false) return fail(connectorMessages.vaultUnavailable);
  if (text.trim() === '') {
    return fail(connectorMessages[vaultHasEntries === false ? 'addKeyFirst' : 'pickKey']);
  }
  const itemId = stripVaultPrefix(text).toLowerCase();
  if (!VAULT_ITEM_ID_RE.test(itemId)) return fail(connectorMessages.vaultRefNeeded);
  return { ok: true, ref: `vault:${itemId}`, itemId };
}

/**
 * Whether the error means that the user may have entered an actual key instead of a reference.
 * The form then clears the field.
 */
export const isVaultRefError = (message: string): boolean =>
  message === connectorMessages.vaultRefNeeded || message === connectorMessages.vaultUnavailable;

export function vaultLabelFor(reference: string, items: readonly VaultItem[]): string | null {
  const id = stripVaultPrefix(reference);
  return items.find((item) => item.id === id)?.label ?? null;
}

const normalizeLabel = (text: string) => text.toUpperCase().replace(/[^A-Z0-9]+/g, '');

/** Returns the item whose label contains the longest keyword of this service. */
export function guessVaultItem(
  { id, name, key, mint }: ConnectorSpec,
  items: readonly VaultItem[],
): VaultItem | null {
  const words = [
    stripVaultPrefix(key?.vaultLabelHint ?? ''),
    (mint?.envName ?? '').replace(/^TOLVA_CM_/, ''),
    id.replace(/-(?:readonly|mcp)$/, ''),
    name,
  ]
    .map(normalizeLabel)
    .filter((word) => word.length >= 3);

  let best: VaultItem | null = null;
  let bestScore = 0;
  for (const item of items) {
    if (!VAULT_ITEM_ID_RE.test(item.id)) continue;
    const label = normalizeLabel(item.label);
    const score = Math.max(0, ...words.filter((word) => label.includes(word)).map((w) => w.length));
    if (score > bestScore) [best, bestScore] = [item, score];
  }
  return best;
}

/**
 * Builds the request header with the API key of a service. It contains only a reference to the
 * Vault, which the engine replaces with the key.
 */
export function bindApiKeyHeader(
  { id, key }: ConnectorSpec,
  text: string,
  options: VaultOptions = {},
): ValidationResult<{
  headerName: string;
  vaultRef: string;
  itemId: string;
  headers: Record<string, string>;
}> {
  if (!key) return fail(`Коннектор ${id} не использует API-ключ в заголовке.`);
  const parsed = parseVaultRef(text, options);
  if (!parsed.ok) return parsed;
  const { ref, itemId } = parsed;
  const headerName = key.headerName || 'Authorization';
  const headers = { [headerName]: `${key.prefix ?? 'Bearer '}${ref}` };
  return { ok: true, headerName, vaultRef: ref, itemId, headers };
}
