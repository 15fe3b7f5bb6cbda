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

/** Who shares a bot with the user, and whose subscription answers. */
export interface SharedBotRecord {
  sponsor: string | null;
  provider: string | null;
  modelLabel: string | null;
  sponsorInstanceId: string | null;
  /** The user's own account, if the bot was switched to it. */
  ownInstanceId: string | null;
}

/** The record of a share in the device storage. The field names must not change. */
export interface StoredShare extends Share {
  /** The labels of models that were selected before, by model id. */
  modelLabelsSeq73?: Record<string, string>;
  /** When a lease last updated the amounts (`liveAt`) and the models (`listAt`). */
  liveAt?: number;
  listAt?: number;
  contentsSeq81?: ShareContents;
  contentsGrantSeq81?: string;
  ownInstanceId?: string;
  /** The sponsor's account, if `sponsorInstanceId` only contains the id of the grant. */
  physicalInstanceSeq73?: string;
  /** The previous grant of the bot, and when it changed. */
  switchedFrom?: string;
  switchedAt?: number;
}

/** Returns what this device has stored about a shared bot. The engine may have newer data. */
export const getStoredShare = (botId: string): StoredShare => asRecord(readSharedBots()[botId]);

/**
 * In ms. For this time after a change on this device, the stored data takes precedence over the
 * engine's record of the bot, which may be outdated.
 */
export const FRESH_MS = 120_000;

/**
 * The fields that belong to one account of the sponsor. They are cleared when the account
 * changes.
 */
export const clearedAccountFields = {
  provider: undefined,
  allowedModels: undefined,
  allowedModelId: undefined,
  modelLabel: undefined,
  modelLabelsSeq73: undefined,
  listAt: undefined,
};

/**
 * Returns the sponsor's account. An id that begins with "sponsor:" only identifies the grant, so
 * the stored account is used instead.
 */
export const getSponsorAccount = (share: StoredShare = {}): string | undefined =>
  share.sponsorInstanceId?.startsWith('sponsor:')
    ? share.physicalInstanceSeq73
    : share.sponsorInstanceId;

export function hasOtherAccount(before: StoredShare, now?: StoredShare): boolean {
  const ids = [getSponsorAccount(before), getSponsorAccount(now)];
  return ids[0] !== ids[1] && ids.every(Boolean);
}

/**
 * Returns what the engine reports about a share and what this device has stored about the same
 * share. Returns null for the user's own bots.
 */
export function getShareSources(
  bot: Bot,
): { reported: Partial<Lease>; stored: StoredShare } | null {
  if (!isSharedBot(bot)) return null;
  const { id, shared } = bot;
  const reported = shared ?? {};
  const stored = getStoredShare(id);
  const now = shared?.share.grantId;
  const before = readGrantId(stored.grantId, stored.sponsorInstanceId);
  if (!now || !before || now === before) {
    const isOther = hasOtherAccount(stored, shared?.share);
    return {
      reported,
      stored: isOther ? omitUndefined({ ...stored, ...clearedAccountFields }) : stored,
    };
  }
  // Whether the engine still reports the previous grant, although a new code was redeemed on this
  // device.
  const isOutdated =
    stored.switchedFrom === now && Date.now() - Number(stored.switchedAt) < FRESH_MS;
  return isOutdated ? { reported: {}, stored } : { reported, stored: {} };
}

export function sharedBotOf(bot: Bot): SharedBotRecord | null {
  const sources = getShareSources(bot);
  if (!sources) return null;
  const { stored } = sources;
  const reported = sources.reported.share ?? {};
  return {
    sponsor: reported.sponsor ?? stored.sponsor ?? null,
    provider: reported.provider ?? stored.provider ?? null,
    modelLabel: reported.modelLabel ?? stored.modelLabel ?? null,
    sponsorInstanceId: reported.sponsorInstanceId ?? stored.sponsorInstanceId ?? null,
    ownInstanceId: stored.ownInstanceId ?? null,
  };
}

/**
 * Returns the person who shares the bot, or null if the answers come from one of the user's own
 * accounts.
 */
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

/** Merges the fields into the stored share of the bot. */
export function upsertSharedBot(change: Change & { botId: string }): void {
  const storedBots = readSharedBots();
  const { botId } = change;
  const record = { kind: 'gift', ...getStoredShare(botId), ...change, at: Date.now() };
  sharedBots.set({ ...storedBots, [botId]: record });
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
