/*
 * Looks up the shared record of a bot while rendering, and subscribes the component to the store.
 */
import type { ProviderInstance } from '../engine/records/providerTypes';
import type { Bot } from '../engine/records/types';
import { sharedBots } from '../engine/sharedBots';
import { useStore } from '../shell/kit/useStore';
import { type SharedBotRecord, sharedBotFor } from './sharedBots';

/** Like `sharedBotFor`, but renders again when the stored share changes. */
export function useSharedBotFor(
  bot: Bot | undefined,
  instances: ProviderInstance[],
  instanceId: string | undefined,
): SharedBotRecord | null {
  // Only the subscription matters here. It runs even without a bot, because hooks must not be
  // conditional.
  useStore(sharedBots, (records) => records);
  return bot ? sharedBotFor(bot, instances, instanceId) : null;
}
