/*
 * Normalizes the vault listing and, separately, the labels of secrets. Secrets and logins without
 * an id are dropped, and both get their bots from the same helper. The managers do not depend on a
 * list in the response: each known one is looked up by its id.
 */
import { translate } from '../../i18n/translate';
import { asRecord, asTrue, collect, nonEmptyText, type RawRecord } from './coerce';
import { collectIds, optionalId, optionalNumber } from './workspaceFields';
import type {
  BotBinding,
  VaultListing,
  VaultLogin,
  VaultManager,
  VaultSecret,
} from './workspaceTypes';

/**
 * Also sets the order of the managers in the result.
 */
const managerIds: VaultManager['id'][] = ['onePassword', 'bitwarden', 'bitwardenSecrets'];

function readBinding(entry: RawRecord): BotBinding {
  // An empty list in `bots` is kept; `botIds` is read only if `bots` is null or absent.
  const bots = entry.bots ?? entry.botIds;
  return bots === 'all' ? 'all' : collectIds(bots);
}

// Names and sites are not cleaned, because users typed them and an edit sends them back.
function normalizeSecret(value: unknown): VaultSecret | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  if (id === null) return null;
  return {
    id,
    name: nonEmptyText(entry.name) ?? translate('Секрет'),
    bots: readBinding(entry),
    source: optionalId(entry.source),
    createdAt: optionalNumber(entry.createdAt),
    updatedAt: optionalNumber(entry.updatedAt),
    lastUsedAt: optionalNumber(entry.lastUsedAt),
  };
}

function normalizeLogin(value: unknown): VaultLogin | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id);
  if (id === null) return null;
  // `exactHost` keeps three states: a value that is not a boolean stays undefined and is not
  // turned into false.
  return {
    id,
    site: nonEmptyText(entry.site) ?? nonEmptyText(entry.host) ?? translate('Сайт'),
    bots: readBinding(entry),
    source: optionalId(entry.source),
    exactHost: typeof entry.exactHost === 'boolean' ? entry.exactHost : undefined,
    updatedAt: optionalNumber(entry.updatedAt),
    lastUsedAt: optionalNumber(entry.lastUsedAt),
  };
}

/** Copies only known fields, so that the result can never contain a secret value. */
export function normalizeVault(response: unknown): VaultListing {
  const body = asRecord(response);
  // Each manager has its own key at the top level of the response, such as
  // `body.bitwarden.connected`, and is listed even if it is not connected.
  return {
    secrets: collect(body.secrets, normalizeSecret),
    logins: collect(body.logins, normalizeLogin),
    managers: managerIds.map((id) => ({ id, connected: asTrue(asRecord(body[id]).connected) })),
  };
}

export const normalizeVaultLabels = (response: unknown): { id: string; label: string }[] =>
  collect(asRecord(response).secrets, (value) => {
    const entry = asRecord(value);
    const name = nonEmptyText(entry.name);
    // An entry with only the name K gets K as both id and label, and one with only the id 7 gets
    // the label 7. A label alone is not enough, so that entry is dropped.
    const id = nonEmptyText(entry.id) ?? name;
    return id === null ? null : { id, label: nonEmptyText(entry.label) ?? name ?? id };
  });
