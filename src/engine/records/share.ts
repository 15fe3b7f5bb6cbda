import {
  asRecord,
  isNumber,
  isRecord,
  nonEmptyText,
  oneOf,
  type RawRecord,
  shortText,
} from './coerce';
import { omitUndefined } from './copyFields';
import { type LimitRecord, normalizeLimit } from './limit';

export interface SharedModel {
  id: string;
  label?: string;
}

/**
 * What a guest gets with a shared bot. Devices store these records, so the field names must not
 * change.
 */
export interface Share {
  kind?: 'gift' | 'rent';
  sponsor?: string;
  provider?: string;
  /** Empty if the sponsor no longer allows any model. */
  allowedModels?: SharedModel[];
  allowedModelId?: string;
  sponsorInstanceId?: string;
  modelLabel?: string;
  grantId?: string;
  leaseId?: string;
  /** In dollars; null means no limit. */
  capUsd?: number | null;
  usedUsd?: number;
  limitSeq85?: LimitRecord;
}

/** The id of a sponsor's account also contains the id of the grant ("sponsor:<grant id>"). */
export const readGrantId = (grantId: unknown, instanceId: unknown): string | null =>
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

/**
 * Accepts a redemption, a lease or the share in a bot's record. All of them use the same fields.
 */
export function normalizeShare(raw: RawRecord): Share {
  const allowedModels = normalizeSharedModels(raw.allowed_models);
  const instanceId = shortText(raw.sponsor_instance_id, 160);
  const modelId = shortText(raw.allowed_model_id, 160);
  // Old engines send the id of the account in place of the model.
  const isModel = instanceId
    ? modelId !== instanceId
    : allowedModels?.some(({ id }) => id === modelId);
  const limit = normalizeLimit(raw);
  const inDollars = limit?.unit === 'usd' ? limit : undefined;
  const used = findAmount(raw.budget_used_usd, raw.used_usd, inDollars?.used);
  return omitUndefined({
    kind: oneOf(raw.kind, ['gift', 'rent']) ?? oneOf(raw.share_kind, ['gift', 'rent']),
    sponsor: shortText(raw.sponsor_display_name, 80),
    provider: shortText(raw.provider_label, 80),
    allowedModels,
    allowedModelId: isModel ? modelId : undefined,
    sponsorInstanceId: instanceId ?? (isModel ? undefined : modelId),
    modelLabel: shortText(raw.model_label, 80),
    grantId: readGrantId(raw.grant_id, instanceId)?.slice(0, 120),
    leaseId: shortText(raw.lease_id, 120),
    capUsd: findAmount(raw.budget_cap_usd, raw.cap_usd, inDollars?.cap),
    usedUsd: used ?? undefined,
    limitSeq85: limit,
  });
}
