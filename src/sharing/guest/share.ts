import { omitUndefined } from '../../engine/records/copyFields';
import type { LimitRecord } from '../../engine/records/limit';
import { normalizeSharedModels, readGrantId, type SharedModel } from '../../engine/records/share';
import type { Bot } from '../../engine/records/types';
import { hasLoanEnded } from '../../engine/sharedBots';
import { translate } from '../../i18n/translate';
import { limitFraction, mergeLimits } from '../limits';
import type { ShareContents } from '../shareContents';
import {
  accountOf,
  FRESH_MS,
  type SharedBotRecord,
  type StoredShare,
  sharedBotOf,
  shareSources,
  storedShare,
} from '../sharedBots';
import { relabel } from './newLabels';

/** Everything that the screens of a shared bot show. */
export interface ShareDetails extends SharedBotRecord {
  kind: 'gift' | 'rent';
  grantId: string | undefined;
  /** Of the sponsor, as far as it is known by more than its grant. */
  account: string | undefined;
  models: SharedModel[] | undefined;
  modelId: string | undefined;
  /** Of models that were chosen before. */
  modelLabels: Record<string, string>;
  limit: LimitRecord | undefined;
  /** Null where it was given for good. */
  endsAt: number | null;
  /** What came with the bot, as far as it came with this very grant. */
  contents: ShareContents | undefined;
}

/** A budget in dollars stands in fields of its own beside the limit. */
function limitIn({
  capUsd: cap,
  usedUsd,
  limitSeq85: limit,
}: StoredShare): LimitRecord | undefined {
  if (cap === undefined || limit?.unit === 'tokens') return limit;
  const { pct, ...rest } = limit ?? {};
  const used = usedUsd === undefined ? omitUndefined({ pct }) : { used: usedUsd };
  return { ...rest, unit: 'usd', unitKnown: true, cap, ...used };
}

/** Null for a bot of one's own. Screens call it while they draw: it stores nothing. */
export function shareDetails(bot: Bot): ShareDetails | null {
  const sources = shareSources(bot);
  const record = sharedBotOf(bot);
  if (!sources || !record) return null;
  const { kept } = sources;
  const { share: told = {}, endsAt = null } = sources.told;
  const isFresh = (at = 0) => Date.now() - at < FRESH_MS;

  const keptModels = normalizeSharedModels(kept.allowedModels);
  const isKept = ({ id }: SharedModel) => keptModels?.some((model) => model.id === id);
  const isNarrowed = keptModels && isFresh(kept.listAt);
  const models = isNarrowed ? told.allowedModels?.filter(isKept) : told.allowedModels;

  const limits = [limitIn(kept), limitIn(told)];
  const modelId = told.allowedModelId ?? kept.allowedModelId;
  const isSameModel = modelId === kept.allowedModelId;
  const labelInList = models?.find(({ id }) => id === modelId)?.label;
  const grantId = told.grantId ?? readGrantId(kept.grantId, kept.sponsorInstanceId) ?? undefined;
  return relabel(bot.id, told.allowedModels, {
    ...record,
    modelLabel: told.modelLabel ?? labelInList ?? (isSameModel ? (kept.modelLabel ?? null) : null),
    kind: told.kind ?? kept.kind ?? 'gift',
    grantId,
    account: accountOf(told) ?? accountOf(kept),
    models: models ?? keptModels,
    modelId,
    modelLabels: kept.modelLabelsSeq73 ?? {},
    // A lease tells the amounts anew more often than the record of the bot.
    limit: mergeLimits(...(isFresh(kept.liveAt) ? limits.reverse() : limits)),
    endsAt,
    contents:
      kept.contentsGrantSeq81 && kept.contentsGrantSeq81 === grantId
        ? kept.contentsSeq81
        : undefined,
  });
}

/** How much of the limit is used, from 0 to 1; null where there is none. */
export const shareFraction = ({ limit }: ShareDetails): number | null =>
  limit?.unit === 'usd' && limit.cap === 0 ? 1 : limitFraction(limit);

export function sharedBadgeText({ kind, sponsor }: Pick<ShareDetails, 'kind' | 'sponsor'>): string {
  const key = kind === 'rent' ? 'iux.rented' : 'iux.shared';
  return sponsor ? translate(`${key}_by`, { value0: sponsor }) : translate(key);
}

const shortWords = { gift: 'iux.shared_short', rent: 'iux.rented_short' };

/** What tells a bot that others lend, or have lent, from those of one's own; null for these. */
export function shareMark(
  bot: Bot,
): { kind: ShareDetails['kind']; text: string; short: string; sponsor: string | null } | null {
  const share = shareDetails(bot);
  if (!share && !hasLoanEnded(bot)) return null;
  const { kind = 'gift', sponsor = null } = share ?? {
    ...storedShare(bot.id),
    ...bot.shared?.share,
  };
  const text = sharedBadgeText({ kind, sponsor });
  // The record of a bot may be older than the end of its time.
  if (share && (share.endsAt === null || share.endsAt > Date.now())) {
    return { kind, text, short: translate(shortWords[kind]), sponsor };
  }
  return {
    kind,
    text: translate('{value0} · доступ закончен', { value0: text }),
    short: translate('Окончен'),
    sponsor,
  };
}
