import { folderField } from './kovaFetch';
import {
  VAULT_SOURCES,
  type VaultItem,
  type VaultSource,
  type VaultTransferPreview,
} from './vaultRecords';

export interface VaultSelection {
  logins: ReadonlySet<string>;
  secrets: ReadonlySet<string>;
  providers: ReadonlySet<VaultSource>;
  /** The bots that receive an item if none of the imported bots has used it. */
  fallback: Readonly<Record<string, 'all' | string[]>>;
}

export const emptySelection: VaultSelection = {
  logins: new Set(),
  secrets: new Set(),
  providers: new Set(),
  fallback: {},
};

export type VaultBadge = 'pick_bot' | 'new' | 'newer_in_kova' | 'already';

export const isTargetOlder = ({ conflict_status }: VaultItem): boolean =>
  conflict_status === 'same_older_in_target';

const isNeeded = (item: VaultItem): boolean =>
  item.needed_by_migrated_bots && (item.conflict_status === 'new' || isTargetOlder(item));

export function vaultItemBadge(item: VaultItem): VaultBadge {
  if (!item.needed_by_migrated_bots && item.mapped_tolva_bots.length === 0) return 'pick_bot';
  if (item.conflict_status === 'new') return 'new';
  return isTargetOlder(item) ? 'newer_in_kova' : 'already';
}

export const VAULT_PRESETS = ['needed', 'all', 'none'] as const;
export type VaultPreset = (typeof VAULT_PRESETS)[number];

const collectIds = (items: VaultItem[]) => new Set(items.map(({ id }) => id));

export function vaultPresetSelection(
  { logins, secrets }: VaultTransferPreview,
  preset: VaultPreset,
  previous = emptySelection,
): VaultSelection {
  if (preset === 'none') return emptySelection;
  const selectIds = (items: VaultItem[]) =>
    collectIds(preset === 'all' ? items : items.filter(isNeeded));
  return { ...previous, logins: selectIds(logins), secrets: selectIds(secrets) };
}

export const vaultNeededCount = ({ logins, secrets }: VaultTransferPreview): number =>
  [...logins, ...secrets].filter(isNeeded).length;

export const vaultSelectionSize = ({ logins, secrets, providers }: VaultSelection): number =>
  logins.size + secrets.size + providers.size;

function getSelectedItems(
  { logins, secrets }: VaultTransferPreview,
  selection: VaultSelection,
): { logins: VaultItem[]; secrets: VaultItem[]; all: VaultItem[] } {
  const chosen = {
    logins: logins.filter(({ id }) => selection.logins.has(id)),
    secrets: secrets.filter(({ id }) => selection.secrets.has(id)),
  };
  return { ...chosen, all: [...chosen.logins, ...chosen.secrets] };
}

export const vaultOverwriteCount = (
  preview: VaultTransferPreview,
  selection: VaultSelection,
): number => getSelectedItems(preview, selection).all.filter(isTargetOlder).length;

/** Returns why there is nothing to transfer, or null if there are items. */
export function vaultEmptyState(preview: VaultTransferPreview): 'ambiguous' | 'nothing' | null {
  const { logins, secrets, providers, ambiguous } = preview;
  if (logins.length + secrets.length + providers.length > 0) return null;
  return ambiguous > 0 ? 'ambiguous' : 'nothing';
}

export interface VaultTransferRequest {
  preview_token: string;
  source_dir?: string;
  /**
   * Confirms that the user agrees to copy values without seeing them. The engine rejects requests
   * without it.
   */
  confirmed_blind_transfer: true;
  login_ids: string[];
  secret_ids: string[];
  include_providers?: VaultSource[];
  overwrite_ids?: string[];
  merge_bot_grants: true;
  fallback_bots_for_unmapped?: Record<string, 'all' | string[]>;
}

export function buildVaultTransferRequest(
  preview: VaultTransferPreview,
  selection: VaultSelection,
  sourceDir: string,
): VaultTransferRequest {
  const chosen = getSelectedItems(preview, selection);
  const providers = VAULT_SOURCES.filter(
    (source) =>
      selection.providers.has(source) &&
      preview.providers.some((one) => one.provider === source && !one.already_connected_in_target),
  );
  const overwritten = chosen.all.filter(isTargetOlder).map(({ id }) => id);
  const fallback = chosen.all.flatMap((item) => {
    const bots = vaultItemBadge(item) === 'pick_bot' ? selection.fallback[item.id] : undefined;
    return bots?.length ? [[item.id, bots] as const] : [];
  });
  return {
    preview_token: preview.preview_token,
    ...folderField(sourceDir),
    confirmed_blind_transfer: true,
    login_ids: chosen.logins.map(({ id }) => id),
    secret_ids: chosen.secrets.map(({ id }) => id),
    ...(providers.length > 0 && { include_providers: providers }),
    ...(overwritten.length > 0 && { overwrite_ids: overwritten }),
    merge_bot_grants: true,
    ...(fallback.length > 0 && { fallback_bots_for_unmapped: Object.fromEntries(fallback) }),
  };
}
