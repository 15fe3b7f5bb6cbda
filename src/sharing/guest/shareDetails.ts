import { omitUndefined } from '../../engine/records/copyFields';
import type { LimitRecord } from '../../engine/records/limit';
import { normalizeSharedModels, readGrantId, type SharedModel } from '../../engine/records/share';
import type { Bot } from '../../engine/records/types';
import { hasLoanEnded } from '../../engine/sharedBots';
import { translate } from '../../i18n/translate';
import { limitFraction, mergeLimits } from '../limits';
import type { ShareContents } from '../shareContents';
import {
  FRESH_MS,
  getShareSources,
  getSponsorAccount,
  getStoredShare,
  type SharedBotRecord,
  type StoredShare,
  sharedBotOf,
} from '../sharedBots';
import { applyRecentLabel } from './recentModelLabels';

export interface ShareDetails extends SharedBotRecord {
  kind: 'gift' | 'rent';
  grantId: string | undefined;
  /** The sponsor's account, if it is known. The id of the grant does not identify it. */
  account: string | undefined;
  models: SharedModel[] | undefined;
  modelId: string | undefined;
  /** The labels of models that were selected before, by model id. */
  modelLabels: Record<string, string>;
  limit: LimitRecord | undefined;
  /** Null if the loan has no end date. */
  endsAt: number | null;
  /** What the share includes. Undefined if the stored contents belong to another grant. */
  contents: ShareContents | undefined;
}

/** Budgets in dollars are stored in separate fields next to the limit. */
function readLimit({
  capUsd: cap,
  usedUsd,
  limitSeq85: limit,
}: StoredShare): LimitRecord | undefined {
  if (cap === undefined || limit?.unit === 'tokens') return limit;
  const { pct, ...rest } = limit ?? {};
  const used = usedUsd === undefined ? omitUndefined({ pct }) : { used: usedUsd };
  return { ...rest, unit: 'usd', unitKnown: true, cap, ...used };
}

/**
 * Returns null if the bot is not shared by another person. Called while rendering, so it must not
 * store anything.
 */
export function getShareDetails(bot: Bot): ShareDetails | null {
  const sources = getShareSources(bot);
  const record = sharedBotOf(bot);
  if (!sources || !record) return null;
  const { stored } = sources;
  const { share: reported = {}, endsAt = null } = sources.reported;
  const isFresh = (at = 0) => Date.now() - at < FRESH_MS;

  const storedModels = normalizeSharedModels(stored.allowedModels);
  const isStored = ({ id }: SharedModel) => storedModels?.some((model) => model.id === id);
  const isNarrowed = storedModels && isFresh(stored.listAt);
  const models = isNarrowed ? reported.allowedModels?.filter(isStored) : reported.allowedModels;

  const limits = [readLimit(stored), readLimit(reported)];
  const modelId = reported.allowedModelId ?? stored.allowedModelId;
  const isSameModel = modelId === stored.allowedModelId;
  const labelInList = models?.find(({ id }) => id === modelId)?.label;
  const grantId =
    reported.grantId ?? readGrantId(stored.grantId, stored.sponsorInstanceId) ?? undefined;
  return applyRecentLabel(bot.id, reported.allowedModels, {
    ...record,
    modelLabel:
      reported.modelLabel ?? labelInList ?? (isSameModel ? (stored.modelLabel ?? null) : null),
    kind: reported.kind ?? stored.kind ?? 'gift',
    grantId,
    account: getSponsorAccount(reported) ?? getSponsorAccount(stored),
    models: models ?? storedModels,
    modelId,
    modelLabels: stored.modelLabelsSeq73 ?? {},
    // A lease has newer amounts than the record of the bot, if it was loaded recently.
    limit: mergeLimits(...(isFresh(stored.liveAt) ? limits.reverse() : limits)),
    endsAt,
    contents:
      stored.contentsGrantSeq81 && stored.contentsGrantSeq81 === grantId
        ? stored.contentsSeq81
        : undefined,
  });
}

/** Returns the used part of the limit, from 0 to 1, or null if there is no limit. */
export const getUsedFraction = ({ limit }: ShareDetails): number | null =>
  limit?.unit === 'usd' && limit.cap === 0 ? 1 : limitFraction(limit);

export function sharedBadgeText({ kind, sponsor }: Pick<ShareDetails, 'kind' | 'sponsor'>): string {
  const key = kind === 'rent' ? 'iux.rented' : 'iux.shared';
  return sponsor ? translate(`${key}_by`, { value0: sponsor }) : translate(key);
}

const shortBadgeKeys = { gift: 'iux.shared_short', rent: 'iux.rented_short' };

/**
 * Returns the badge of a bot that another person shares or has shared, or null for the user's own
 * bots.
 */
export function getShareBadge(
  bot: Bot,
): { kind: ShareDetails['kind']; text: string; short: string; sponsor: string | null } | null {
  const share = getShareDetails(bot);
  if (!share && !hasLoanEnded(bot)) return null;
  const { kind = 'gift', sponsor = null } = share ?? {
    ...getStoredShare(bot.id),
    ...bot.shared?.share,
  };
  const text = sharedBadgeText({ kind, sponsor });
  // Also compares the end date, because the record of the bot may still be from before the end of
  // the loan.
  if (share && (share.endsAt === null || share.endsAt > Date.now())) {
    return { kind, text, short: translate(shortBadgeKeys[kind]), sponsor };
  }
  return {
    kind,
    text: translate('{value0} · доступ закончен', { value0: text }),
    short: translate('Окончен'),
    sponsor,
  };
}
