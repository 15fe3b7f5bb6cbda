import { tell } from '../engine/pageEvents';
import { asRecord, nonEmptyText, type RawRecord } from '../engine/records/coerce';
import type { ProviderInstance } from '../engine/records/providerTypes';
import { grantOf } from '../engine/records/share';
import type { Bot } from '../engine/records/types';
import { readSharedBots, sharedBots } from '../engine/sharedBots';
import { translate } from '../i18n/translate';

/** What is known of a bot that somebody else shares, and on whose subscription it answers. */
export interface SharedBotRecord {
  sponsor: string | null;
  provider: string | null;
  modelLabel: string | null;
  sponsorInstanceId: string | null;
  /** The account of this person's own to which the bot was moved. */
  ownInstanceId: string | null;
}

/** For so long what this device has just learned counts before the engine's record of the bot. */
export const FRESH_MS = 120_000;

/**
 * What the engine tells of a sharing and what the device remembers of the same one. Null where the
 * bot is one's own.
 */
export function shareSources(bot: Bot): { told: RawRecord; kept: RawRecord } | null {
  const stored = readSharedBots()[bot.id];
  // Null is the engine's word that the sharing has ended.
  if (bot.shared === null || !(bot.shared || stored)) return null;
  const told = asRecord(bot.shared);
  const kept = asRecord(stored);
  const now = grantOf(told.grant_id, told.sponsor_instance_id);
  const before = grantOf(kept.grantId, kept.sponsorInstanceId);
  if (!now || !before || now === before) return { told, kept };
  // The record of the bot may be older than the code that was redeemed here.
  const isOutdated = kept.switchedFrom === now && Date.now() - Number(kept.switchedAt) < FRESH_MS;
  return isOutdated ? { told: {}, kept } : { told, kept: {} };
}

export function sharedBotOf(bot: Bot): SharedBotRecord | null {
  const sources = shareSources(bot);
  if (!sources) return null;
  const { told, kept } = sources;
  return {
    sponsor: nonEmptyText(told.sponsor_display_name) ?? nonEmptyText(kept.sponsor),
    provider: nonEmptyText(told.provider_label) ?? nonEmptyText(kept.provider),
    modelLabel: nonEmptyText(told.model_label) ?? nonEmptyText(kept.modelLabel),
    sponsorInstanceId:
      nonEmptyText(told.sponsor_instance_id) ?? nonEmptyText(kept.sponsorInstanceId),
    ownInstanceId: nonEmptyText(kept.ownInstanceId),
  };
}

/** The record while the bot answers on its sponsor's model; null on an account of one's own. */
export function sharedBotFor(
  bot: Bot,
  instances: ProviderInstance[],
  instanceId: string | undefined,
): SharedBotRecord | null {
  const record = sharedBotOf(bot);
  if (!record || !instanceId || record.sponsorInstanceId === instanceId) return record;
  const isOwn = record.ownInstanceId === instanceId;
  return isOwn && instances.some((one) => one.instanceId === instanceId) ? null : record;
}

/** Keeps what has become known of a shared bot. */
export function upsertSharedBot(change: { botId: string; [field: string]: unknown }): void {
  const bots = readSharedBots();
  const { botId } = change;
  const record = { kind: 'gift', ...asRecord(bots[botId]), ...change, at: Date.now() };
  sharedBots.set({ ...bots, [botId]: record });
  tell('tolva:iux-shared', botId);
}

export function sponsorProviderText({ provider, sponsor }: SharedBotRecord): string {
  if (provider && sponsor) {
    return translate('seq73.provider_of', { value0: provider, value1: sponsor });
  }
  const known = provider ?? sponsor;
  return known
    ? translate('iux.provider_by', { value0: known })
    : translate('iux.provider_sponsor');
}
