import { asRecord, isRecord, type RawRecord, shortText } from './coerce';
import { omitUndefined } from './copyFields';

/**
 * What comes with a shared bot and who pays for it. Each response may contain only a part of it.
 */
export interface ShareTerms {
  routing?: string;
  provider?: string;
  /** The model family that the guest is limited to. */
  family?: string;
  modelLabel?: string;
  modelId?: string;
  /** All models that the guest can choose from. */
  modelIds?: string[];
  /** The owner's account that answers the guest. */
  accountId?: string;
  sponsor?: string;
  history?: string;
  hasLogs?: boolean;
  hasKnowledge?: boolean;
}

const flag = (...values: unknown[]): boolean | undefined =>
  values.find((value) => typeof value === 'boolean');

function readModelIds(list: unknown): string[] | undefined {
  if (!Array.isArray(list)) return undefined;
  return list.flatMap((model) => shortText(isRecord(model) ? model.id : model) ?? []);
}

export function normalizeShareTerms(raw: RawRecord): ShareTerms {
  const contents = asRecord(raw.share_contents_v3);
  return omitUndefined({
    routing: shortText(raw.routing_mode, 40),
    provider: shortText(raw.provider_label),
    family: shortText(raw.locked_provider),
    modelLabel: shortText(raw.model_label),
    modelId: shortText(raw.allowed_model_id),
    modelIds: readModelIds(raw.allowed_models),
    accountId: shortText(raw.sponsor_instance_id),
    sponsor: shortText(raw.sponsor_display_name, 80),
    history: shortText(raw.history_scope, 40) ?? shortText(contents.history_scope, 40),
    hasLogs: flag(raw.include_action_logs, contents.action_logs),
    hasKnowledge: flag(raw.include_knowledge, contents.knowledge),
  });
}

/**
 * Pairs of an id and its label. If only the id changes, the old label is wrong and has to be
 * removed.
 */
const labelFields = [
  ['modelId', 'modelLabel'],
  ['family', 'provider'],
] as const;

export function mergeShareTerms(earlier: ShareTerms, newer: ShareTerms): ShareTerms {
  const merged = { ...earlier, ...newer };
  for (const [id, label] of labelFields) {
    const hasChanged = newer[id] !== undefined && newer[id] !== earlier[id];
    if (hasChanged && newer[label] === undefined) delete merged[label];
  }
  return merged;
}
