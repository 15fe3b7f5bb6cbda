import type { RequestCore } from '../../../engine/client/requestCore';
import { getVault, updateVaultLogin, updateVaultSecret } from '../../../engine/endpoints/vault';
import type { Bot } from '../../../engine/records/types';
import type { BotBinding, VaultListing } from '../../../engine/records/workspaceTypes';

export interface VaultItem {
  kind: 'secret' | 'login';
  id: string;
  name: string;
  bots: BotBinding;
}

export type VaultMode = 'none' | 'custom' | 'all';

export const listVaultItems = ({ secrets, logins }: VaultListing): VaultItem[] => [
  ...secrets.map(({ id, name, bots }) => ({ kind: 'secret' as const, id, name, bots })),
  ...logins.map(({ id, site, bots }) => ({ kind: 'login' as const, id, name: site, bots })),
];

export const vaultItemKey = ({ kind, id }: VaultItem): string => `${kind}:${id}`;

export const vaultItemCoversBot = ({ bots }: VaultItem, botId: string): boolean =>
  bots === 'all' || bots.includes(botId);

export const vaultBotsWith = (item: VaultItem, botId: string): BotBinding =>
  item.bots === 'all' || vaultItemCoversBot(item, botId) ? item.bots : [...item.bots, botId];

/**
 * Returns which bots may use a vault item once this bot may no longer use it. If all bots may use
 * the item now, the result lists the other bots of this workspace. Bots that belong to other
 * users are left out, because "all" never included them.
 */
export function vaultBotsWithout(item: VaultItem, botId: string, bots: Bot[]): BotBinding {
  if (!vaultItemCoversBot(item, botId)) return item.bots;
  if (item.bots !== 'all') return item.bots.filter((id) => id !== botId);
  if (bots.some(({ id, shared }) => id === botId && shared)) return item.bots;
  return bots.filter(({ id, shared }) => id !== botId && !shared).map(({ id }) => id);
}

export function getVaultMode(items: VaultItem[], botId: string): VaultMode {
  const covering = items.filter((item) => vaultItemCoversBot(item, botId));
  if (covering.length === 0) return 'none';
  return covering.length === items.length ? 'all' : 'custom';
}

/**
 * Changes which bots may use the vault items. `getBots` returns the new bots of an item. The
 * vault is reloaded first, because another page may have changed it.
 */
export async function changeVaultBots(
  api: RequestCore,
  getBots: (item: VaultItem) => BotBinding,
): Promise<void> {
  const writes = listVaultItems(await getVault(api)).flatMap((item) => {
    const bots = getBots(item);
    if (bots === item.bots) return [];
    const update = item.kind === 'secret' ? updateVaultSecret : updateVaultLogin;
    return [update(api, item.id, { bots })];
  });
  // Waits for all updates, so that one error does not hide the results of the others.
  const failure = (await Promise.allSettled(writes)).find(({ status }) => status === 'rejected');
  if (failure?.status === 'rejected') throw failure.reason;
}
