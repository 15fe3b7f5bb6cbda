import {
  asRecord,
  isNumber,
  isRecord,
  nonEmptyText,
  oneOf,
  type RawRecord,
  shortText,
} from './coerce';
import { type LimitRecord, normalizeLimit } from './limit';
import { known } from './take';

export interface SharedModel {
  id: string;
  label?: string;
}

/** What a share gives its guest. The names are those of the records that devices store. */
export interface Share {
  kind?: 'gift' | 'rent';
  sponsor?: string;
  provider?: string;
  /** Empty: the sponsor allows none any more. */
  allowedModels?: SharedModel[];
  allowedModelId?: string;
  sponsorInstanceId?: string;
  modelLabel?: string;
  grantId?: string;
  leaseId?: string;
  /** In dollars; null is no limit. */
  capUsd?: number | null;
  usedUsd?: number;
  limitSeq85?: LimitRecord;
}

/** The account of a sponsor is also called by the grant that lends it. */
export const grantOf = (grantId: unknown, instanceId: unknown): string | null =>
  nonEmptyText(grantId) ?? /^sponsor:(.+)/.exec(String(instanceId))?.[1] ?? null;

export function normalizeSharedModels(list: unknown): SharedModel[] | undefined {
  if (!Array.isArray(list)) return undefined;
  const models = list.flatMap((item) => {
    const id = shortText(isRecord(item) ? item.id : item, 160);
    const label = shortText(asRecord(item).label, 80);
    return id ? [{ id, ...(label && { label }) }] : [];
  });
  return models.length > 0 || list.length === 0 ? models : undefined;
}

const findAmount = (...values: unknown[]) =>
  values.find((value): value is number | null => value === null || isNumber(value));

/** Reads a redemption, a lease or the share in a bot's record: all use the same words. */
export function normalizeShare(raw: RawRecord): Share {
  const allowedModels = normalizeSharedModels(raw.allowed_models);
  const instanceId = shortText(raw.sponsor_instance_id, 160);
  const modelId = shortText(raw.allowed_model_id, 160);
  // Old engines name the account where the model belongs.
  const isModel = instanceId
    ? modelId !== instanceId
    : allowedModels?.some(({ id }) => id === modelId);
  const limit = normalizeLimit(raw);
  const inDollars = limit?.unit === 'usd' ? limit : undefined;
  const used = findAmount(raw.budget_used_usd, raw.used_usd, inDollars?.used);
  return known({
    kind: oneOf(raw.kind, ['gift', 'rent']) ?? oneOf(raw.share_kind, ['gift', 'rent']),
    sponsor: shortText(raw.sponsor_display_name, 80),
    provider: shortText(raw.provider_label, 80),
    allowedModels,
    allowedModelId: isModel ? modelId : undefined,
    sponsorInstanceId: instanceId ?? (isModel ? undefined : modelId),
    modelLabel: shortText(raw.model_label, 80),
    grantId: grantOf(raw.grant_id, instanceId)?.slice(0, 120),
    leaseId: shortText(raw.lease_id, 120),
    capUsd: findAmount(raw.budget_cap_usd, raw.cap_usd, inDollars?.cap),
    usedUsd: used ?? undefined,
    limitSeq85: limit,
  });
}
