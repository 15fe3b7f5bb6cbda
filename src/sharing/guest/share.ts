import {
  asRecord,
  isNumber,
  isRecord,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from '../../engine/records/coerce';
import type { Bot } from '../../engine/records/types';
import { readSharedBots } from '../../engine/sharedBots';
import { translate } from '../../i18n/translate';
import { known, type LimitRecord, limitFraction, mergeLimits, normalizeLimit } from '../limits';
import type { ShareContents } from '../shareContents';
import { FRESH_MS, grantOf, type SharedBotRecord, sharedBotOf, shareSources } from '../sharedBots';

export interface SharedModel {
  id: string;
  label?: string;
}

/** What a share gives, as this device keeps it. The names are those of stored records. */
export interface StoredShare {
  kind?: 'gift' | 'rent';
  sponsor?: string;
  provider?: string;
  /** Empty: the sponsor allows none any more. */
  allowedModels?: SharedModel[];
  allowedModelId?: string;
  sponsorInstanceId?: string;
  modelLabel?: string;
  /** Of models that were chosen before, by their ids. */
  modelLabelsSeq73?: Record<string, string>;
  grantId?: string;
  leaseId?: string;
  /** In dollars; null is no limit. */
  capUsd?: number | null;
  usedUsd?: number;
  limitSeq85?: LimitRecord;
  /** When a lease last told the amounts, and when the models. */
  liveAt?: number;
  listAt?: number;
  contentsSeq81?: ShareContents;
  contentsGrantSeq81?: string;
}

const cut = (value: unknown, most = 80) => nonEmptyText(value)?.trim().slice(0, most) || undefined;

function readModels(list: unknown): SharedModel[] | undefined {
  if (!Array.isArray(list)) return undefined;
  const models = list.flatMap((item) => {
    const id = cut(isRecord(item) ? item.id : item, 160);
    const label = cut(asRecord(item).label);
    return id ? [{ id, ...(label && { label }) }] : [];
  });
  return models.length > 0 || list.length === 0 ? models : undefined;
}

const findAmount = (...values: unknown[]) =>
  values.find((value): value is number | null => value === null || isNumber(value));

/** Reads a redemption, a lease or the share in a bot's record: all use the same words. */
export function readShare(raw: RawRecord): StoredShare {
  const allowedModels = readModels(raw.allowed_models);
  const instanceId = cut(raw.sponsor_instance_id, 160);
  const modelId = cut(raw.allowed_model_id, 160);
  // Old engines name the account where the model belongs.
  const isModel = instanceId
    ? modelId !== instanceId
    : allowedModels?.some(({ id }) => id === modelId);
  const limit = normalizeLimit(raw);
  const inDollars = limit?.unit === 'usd' ? limit : undefined;
  const used = findAmount(raw.budget_used_usd, raw.used_usd, inDollars?.used);
  return known({
    kind: oneOf(raw.kind, ['gift', 'rent']) ?? oneOf(raw.share_kind, ['gift', 'rent']),
    sponsor: cut(raw.sponsor_display_name),
    provider: cut(raw.provider_label),
    allowedModels,
    allowedModelId: isModel ? modelId : undefined,
    sponsorInstanceId: instanceId ?? (isModel ? undefined : modelId),
    modelLabel: cut(raw.model_label),
    grantId: grantOf(raw.grant_id, instanceId)?.slice(0, 120),
    leaseId: cut(raw.lease_id, 120),
    capUsd: findAmount(raw.budget_cap_usd, raw.cap_usd, inDollars?.cap),
    usedUsd: used ?? undefined,
    limitSeq85: limit,
  });
}

/** Everything that the screens of a shared bot show. */
export interface ShareDetails extends SharedBotRecord {
  kind: 'gift' | 'rent';
  grantId: string | undefined;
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
  const used = usedUsd === undefined ? known({ pct }) : { used: usedUsd };
  return { ...rest, unit: 'usd', unitKnown: true, cap, ...used };
}

/** Null for a bot of one's own. Screens call it while they draw: it stores nothing. */
export function shareDetails(bot: Bot): ShareDetails | null {
  const sources = shareSources(bot);
  const record = sharedBotOf(bot);
  if (!sources || !record) return null;
  const told = readShare(sources.told);
  const kept = sources.kept as StoredShare;
  const isFresh = (at = 0) => Date.now() - at < FRESH_MS;

  const keptModels = readModels(kept.allowedModels);
  const isKept = ({ id }: SharedModel) => keptModels?.some((model) => model.id === id);
  const isNarrowed = keptModels && isFresh(kept.listAt);
  const models = isNarrowed ? told.allowedModels?.filter(isKept) : told.allowedModels;

  const limits = [limitIn(kept), limitIn(told)];
  const modelId = told.allowedModelId ?? kept.allowedModelId;
  const isSameModel = modelId === kept.allowedModelId;
  const labelInList = models?.find(({ id }) => id === modelId)?.label;
  const grantId = told.grantId ?? grantOf(kept.grantId, kept.sponsorInstanceId) ?? undefined;
  return {
    ...record,
    modelLabel: told.modelLabel ?? labelInList ?? (isSameModel ? (kept.modelLabel ?? null) : null),
    kind: told.kind ?? kept.kind ?? 'gift',
    grantId,
    models: models ?? keptModels,
    modelId,
    modelLabels: kept.modelLabelsSeq73 ?? {},
    // A lease tells the amounts anew more often than the record of the bot.
    limit: mergeLimits(...(isFresh(kept.liveAt) ? limits.reverse() : limits)),
    endsAt: isNumber(sources.told.expires_at) ? sources.told.expires_at : null,
    contents:
      kept.contentsGrantSeq81 && kept.contentsGrantSeq81 === grantId
        ? kept.contentsSeq81
        : undefined,
  };
}

/** How much of the limit is used, from 0 to 1; null where there is none. */
export const shareFraction = ({ limit }: ShareDetails): number | null =>
  limit?.unit === 'usd' && limit.cap === 0 ? 1 : limitFraction(limit);

export function sharedBadgeText({ kind, sponsor }: ShareDetails): string {
  const key = kind === 'rent' ? 'iux.rented' : 'iux.shared';
  return sponsor ? translate(`${key}_by`, { value0: sponsor }) : translate(key);
}

/** What this device has stored of a bot, whatever the engine says. */
export const storedShare = (botId: string): StoredShare & { switchedAt?: number } =>
  asRecord(readSharedBots()[botId]);
