import { isSecretName } from '../../base/hidden';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { changeSecret, listSecrets, openSecret } from '../../homes/safe/secrets';

export type Values = Record<string, string>;

/** Stands in a value for an item of the vault, also behind a word such as "Bearer". */
const reference =
  /\bvault:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|linked-[0-9a-f]{32})(?![\w-])/g;

/** The items of the vault that a value refers to. */
export const vaultItemsIn = (value: string): string[] =>
  [...value.matchAll(reference)].map(([, id = '']) => id);

export function needVaultItems(w: Workspace, values: string[]): void {
  const known = new Set(listSecrets(w, 'secret').map(({ id }) => id));
  if (values.flatMap(vaultItemsIn).every((id) => known.has(id))) return;
  throw new Refusal(400, 'vault_item_missing', 'The Vault does not hold this key. Pick another.');
}

/** The value itself, for the one call that needs it. */
export function openValue(w: Workspace, value: string): string {
  needVaultItems(w, [value]);
  return value.replace(reference, (_, id: string) => {
    changeSecret(w, 'secret', id, { facts: { lastUsedAt: w.clock.now() } });
    return openSecret(w, 'secret', id);
  });
}

export const openValues = (w: Workspace, values: Values): Values =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, openValue(w, value)]));

/** Which of the opened values nobody but their server may see. */
export const secretsAmong = (values: Values, opened: Values): string[] =>
  Object.entries(opened)
    .filter(([name]) => isSecretName(name) || vaultItemsIn(values[name] ?? '').length > 0)
    .map(([, value]) => value.replace(/^(bearer|basic|token)\s+/i, ''))
    .filter((value) => value.length >= 6);
