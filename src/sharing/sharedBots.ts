import { emitPageEvent } from '../engine/pageEvents';
import { asRecord } from '../engine/records/coerce';
import { omitUndefined } from '../engine/records/copyFields';
import type { Lease } from '../engine/records/lease';
import type { ProviderInstance } from '../engine/records/providerTypes';
import { readGrantId, type Share } from '../engine/records/share';
import type { Bot } from '../engine/records/types';
import { isSharedBot, readSharedBots, sharedBots } from '../engine/sharedBots';
import { translate } from '../i18n/translate';
import type { ShareContents } from './shareContents';

/** What is known of a bot that somebody else shares, and on whose subscription it answers. */
export interface SharedBotRecord {
  sponsor: string | null;
  provider: string | null;
  modelLabel: string | null;
  sponsorInstanceId: string | null;
  /** The account of this person's own to which the bot was moved. */
  ownInstanceId: string | null;
}

/** What a share gives, as this device keeps it. The names are those of stored records. */
export interface StoredShare extends Share {
  /** Of models that were chosen before, by their ids. */
  modelLabelsSeq73?: Record<string, string>;
  /** When a lease last told the amounts, and when the models. */
  liveAt?: number;
  listAt?: number;
  contentsSeq81?: ShareContents;
  contentsGrantSeq81?: string;
  ownInstanceId?: string;
  /** The account of the sponsor, where the share names it only by its grant. */
  physicalInstanceSeq73?: string;
  /** The grant that the bot had before, and when it changed. */
  switchedFrom?: string;
  switchedAt?: number;
}

/** What this device has stored of a bot, whatever the engine says. */
export const storedShare = (botId: string): StoredShare => asRecord(readSharedBots()[botId]);

/** For so long what this device has just learned counts before the engine's record of the bot. */
export const FRESH_MS = 120_000;

/** What holds only while the same account of the sponsor answers. */
export const ofAccount = {
  provider: undefined,
  allowedModels: undefined,
  allowedModelId: undefined,
  modelLabel: undefined,
  modelLabelsSeq73: undefined,
  listAt: undefined,
};

/** The account that answers. A name that comes from the grant says nothing of the one behind it. */
export const accountOf = (share: StoredShare = {}): string | undefined =>
  share.sponsorInstanceId?.startsWith('sponsor:')
    ? share.physicalInstanceSeq73
    : share.sponsorInstanceId;

export function hasOtherAccount(before: StoredShare, now?: StoredShare): boolean {
  const ids = [accountOf(before), accountOf(now)];
  return ids[0] !== ids[1] && ids.every(Boolean);
}

/**
 * What the engine tells of a sharing and what the device remembers of the same one. Null where the
 * bot is one's own.
 */
export function shareSources(bot: Bot): { told: Partial<Lease>; kept: StoredShare } | null {
  if (!isSharedBot(bot)) return null;
  const { id, shared } = bot;
  const told = shared ?? {};
  const kept = storedShare(id);
  const now = shared?.share.grantId;
  const before = readGrantId(kept.grantId, kept.sponsorInstanceId);
  if (!now || !before || now === before) {
    const isOther = hasOtherAccount(kept, shared?.share);
    return { told, kept: isOther ? omitUndefined({ ...kept, ...ofAccount }) : kept };
  }
  // The record of the bot may be older than the code that was redeemed here.
  const isOutdated = kept.switchedFrom === now && Date.now() - Number(kept.switchedAt) < FRESH_MS;
  return isOutdated ? { told: {}, kept } : { told, kept: {} };
}

export function sharedBotOf(bot: Bot): SharedBotRecord | null {
  const sources = shareSources(bot);
  if (!sources) return null;
  const { kept } = sources;
  const told = sources.told.share ?? {};
  return {
    sponsor: told.sponsor ?? kept.sponsor ?? null,
    provider: told.provider ?? kept.provider ?? null,
    modelLabel: told.modelLabel ?? kept.modelLabel ?? null,
    sponsorInstanceId: told.sponsorInstanceId ?? kept.sponsorInstanceId ?? null,
    ownInstanceId: kept.ownInstanceId ?? null,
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

type Change = { [Field in keyof StoredShare]?: StoredShare[Field] | undefined };

/** Keeps what has become known of a shared bot. */
export function upsertSharedBot(change: Change & { botId: string }): void {
  const bots = readSharedBots();
  const { botId } = change;
  const record = { kind: 'gift', ...storedShare(botId), ...change, at: Date.now() };
  sharedBots.set({ ...bots, [botId]: record });
  emitPageEvent('tolva:iux-shared', botId);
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
