import { isSecretName } from '../../../src/engine/maskUrlSecrets';
import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { changeSecret, decryptSecret, listSecrets } from '../../workspaces/vault/secrets';

export type Values = Record<string, string>;

/** A reference to a vault item inside a value, for example after "Bearer". */
const vaultReference =
  /\bvault:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|linked-[0-9a-f]{32})(?![\w-])/g;

export const findVaultItems = (value: string): string[] =>
  [...value.matchAll(vaultReference)].map(([, id = '']) => id);

export function requireVaultItems(w: Workspace, values: string[]): void {
  const existingIds = new Set(listSecrets(w, 'secret').map(({ id }) => id));
  if (values.flatMap(findVaultItems).every((id) => existingIds.has(id))) return;
  throw new ApiError(400, 'vault_item_missing', 'This key is not in the Vault. Pick another.');
}

/**
 * Replaces references to vault items by their secrets. Call it only right before the value is
 * used.
 */
export function resolveValue(w: Workspace, value: string): string {
  requireVaultItems(w, [value]);
  return value.replace(vaultReference, (_, id: string) => {
    changeSecret(w, 'secret', id, { facts: { lastUsedAt: w.clock.now() } });
    return decryptSecret(w, 'secret', id);
  });
}

export const resolveValues = (w: Workspace, references: Values): Values =>
  Object.fromEntries(
    Object.entries(references).map(([name, value]) => [name, resolveValue(w, value)]),
  );

/**
 * Returns the resolved values that are secret. They must not appear in anything that the server
 * sends back.
 */
export const findSecretValues = (values: Values, resolved: Values): string[] =>
  Object.entries(resolved)
    .filter(([name]) => isSecretName(name) || findVaultItems(values[name] ?? '').length > 0)
    .map(([, value]) => value.replace(/^(bearer|basic|token)\s+/i, ''))
    .filter((value) => value.length >= 6);
