import { asRecord, collect, isRecord, oneOf } from '../../engine/records/coerce';
import { readCount, readText } from './kovaRecords';

export const VAULT_SOURCES = ['1password', 'bitwarden', 'bitwarden_secrets'] as const;
export type VaultSource = (typeof VAULT_SOURCES)[number];
export const VAULT_PROVIDER_LABELS: Record<VaultSource, string> = {
  '1password': '1Password',
  bitwarden: 'Bitwarden',
  bitwarden_secrets: 'Bitwarden Secrets Manager',
};

const conflicts = ['new', 'same_newer_in_target', 'same_equal', 'same_older_in_target'] as const;

/** A vault item without its value, which never reaches the page. */
export interface VaultItem {
  id: string;
  /** The imported bots that used the item in Kova. */
  mapped_tolva_bots: 'all' | string[];
  unmapped_source_bots_count: number;
  needed_by_migrated_bots: boolean;
  /** Whether the Vault of Tolva already has this item, and which of the two is newer. */
  conflict_status: (typeof conflicts)[number];
}

export interface VaultTransferLogin extends VaultItem {
  site: string;
  username: string;
  has_totp: boolean;
}

export interface VaultTransferSecret extends VaultItem {
  name: string;
}

export interface VaultTransferProvider {
  provider: VaultSource;
  server_host?: string;
  already_connected_in_target: boolean;
  needs_bot_selection: boolean;
}

export interface VaultTransferPreview {
  preview_token: string;
  vault_found: boolean;
  summary: {
    total_logins: number;
    needed_logins: number;
    total_secrets: number;
    needed_secrets: number;
    skipped_member_secrets_count: number;
  };
  logins: VaultTransferLogin[];
  secrets: VaultTransferSecret[];
  providers: VaultTransferProvider[];
  /** Number of items that cannot be transferred, because several items have the same id. */
  ambiguous: number;
}

const reservedKeys = ['__proto__', 'constructor', 'prototype'];

function readItemId(value: unknown): string | null {
  if (typeof value !== 'string' || value === '' || value.length > 256) return null;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern rejects ids with control characters
  return /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/.test(value) || reservedKeys.includes(value)
    ? null
    : value;
}

function readItem(item: Record<string, unknown>, id: string): VaultItem {
  const bots = item.mapped_tolva_bots;
  return {
    id,
    mapped_tolva_bots: bots === 'all' ? 'all' : [...new Set(collect(bots, readItemId, 200))],
    unmapped_source_bots_count: readCount(item.unmapped_source_bots_count),
    needed_by_migrated_bots: item.needed_by_migrated_bots === true,
    conflict_status: oneOf(item.conflict_status, conflicts) ?? 'new',
  };
}

const readSource = (value: unknown) => oneOf(value, VAULT_SOURCES);
const readSources = (value: unknown): VaultSource[] => [...new Set(collect(value, readSource))];

function readProvider(value: unknown): VaultTransferProvider | null {
  const item = asRecord(value);
  const provider = readSource(item.provider);
  if (!provider) return null;
  const host = typeof item.server_host === 'string' ? item.server_host.toLowerCase() : '';
  return {
    provider,
    server_host: /^[a-z0-9.-]{1,253}$/.test(host) ? host : undefined,
    already_connected_in_target: item.already_connected_in_target === true,
    needs_bot_selection:
      item.needs_bot_selection === true || readCount(item.unmapped_grants_count) > 0,
  };
}

/** Returns null for an invalid response. */
export function normalizeVaultPreview(response: unknown): VaultTransferPreview | null {
  const record = asRecord(response);
  const preview_token = readText(record.preview_token, 256);
  if (record.ok !== true || !preview_token) return null;
  const ids = [record.logins, record.secrets].flatMap((list) =>
    collect(list, (item) => readItemId(asRecord(item).id)),
  );
  const isUnique = (id: string) => ids.indexOf(id) === ids.lastIndexOf(id);
  const read = <Own extends object>(
    list: unknown,
    readOwnFields: (item: Record<string, unknown>) => Own,
  ) =>
    collect(list, (value) => {
      const id = isRecord(value) ? readItemId(value.id) : null;
      return id && isUnique(id)
        ? { ...readItem(asRecord(value), id), ...readOwnFields(asRecord(value)) }
        : null;
    });
  const providers = new Map<VaultSource, VaultTransferProvider>();
  for (const one of collect(record.providers, readProvider)) {
    if (!providers.has(one.provider)) providers.set(one.provider, one);
  }
  const summary = asRecord(record.summary);
  return {
    preview_token,
    vault_found: record.vault_found === true,
    summary: {
      total_logins: readCount(summary.total_logins),
      needed_logins: readCount(summary.needed_logins),
      total_secrets: readCount(summary.total_secrets),
      needed_secrets: readCount(summary.needed_secrets),
      skipped_member_secrets_count: readCount(summary.skipped_member_secrets_count),
    },
    logins: read(record.logins, ({ site, username, has_totp }) => ({
      site: readText(site, 253),
      username: readText(username, 320),
      has_totp: has_totp === true,
    })),
    secrets: read(record.secrets, ({ name }) => ({ name: readText(name, 200) })),
    providers: [...providers.values()],
    ambiguous: ids.filter((id) => !isUnique(id)).length,
  };
}

const readItemCounts = (value: unknown) => {
  const { logins, secrets } = asRecord(value);
  return { logins: readCount(logins), secrets: readCount(secrets) };
};

/** Returns null if the response does not confirm success. */
export function normalizeVaultTransferResult(response: unknown) {
  const record = asRecord(response);
  if (record.ok !== true) return null;
  const skipped = asRecord(record.skipped);
  return {
    transferred: {
      ...readItemCounts(record.transferred),
      providers: readSources(asRecord(record.transferred).providers),
    },
    grants_merged: readItemCounts(record.grants_merged),
    skipped: {
      newer_or_equal: readCount(skipped.newer_or_equal),
      conflict_not_confirmed: readCount(skipped.conflict_not_confirmed),
      unmapped_bots: readCount(skipped.unmapped_bots),
      missing_in_source_count: readCount(skipped.missing_in_source_count),
      already_connected_providers: readSources(skipped.already_connected_providers),
    },
    target_key_created: record.target_key_created === true,
  };
}
export type VaultTransferResult = NonNullable<ReturnType<typeof normalizeVaultTransferResult>>;
