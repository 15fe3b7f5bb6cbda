import { isSecretName, SECRET_MASK } from '../../../src/engine/maskUrlSecrets';
import { ApiError } from '../../base/http/apiError';
import { maskArgs } from '../../base/maskSecrets';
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

const MIN_SECRET_LENGTH = 6;
const withoutScheme = (value: string): string =>
  value.trim().replace(/^(bearer|basic|token)\s+/i, '');

/**
 * Returns the resolved values that are secret. They must not appear in anything that the server
 * sends back.
 */
export const findSecretValues = (values: Values, resolved: Values): string[] =>
  Object.entries(resolved)
    .filter(([name]) => isSecretName(name) || findVaultItems(values[name] ?? '').length > 0)
    .map(([, value]) => withoutScheme(value))
    .filter((value) => value.length >= MIN_SECRET_LENGTH);

/** Returns the secrets in a program's arguments, and the passwords in addresses that it gets. */
export function findSecretParts(args: string[], values: Values): string[] {
  const ofArgs = maskArgs(args).flatMap((shown, index) => {
    const beginning = shown.split(SECRET_MASK)[0] ?? '';
    return shown.endsWith(SECRET_MASK)
      ? withoutScheme(args[index]?.slice(beginning.length) ?? '')
      : [];
  });
  const ofAddresses = [...args, ...Object.values(values)].flatMap(
    (text) => /:\/\/[^/@:\s]{0,200}:([^/@\s]+)@/.exec(text)?.[1] ?? [],
  );
  return [...ofArgs, ...ofAddresses].filter((value) => value.length >= MIN_SECRET_LENGTH);
}
