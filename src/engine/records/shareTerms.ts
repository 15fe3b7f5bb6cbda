import { asRecord, isRecord, type RawRecord, shortText } from './coerce';
import { known } from './take';

/** What comes with a lent bot, and who pays for it. Each answer may tell a part of it. */
export interface ShareTerms {
  routing?: string;
  provider?: string;
  /** The family of models to which the guest is bound. */
  family?: string;
  modelLabel?: string;
  modelId?: string;
  /** All between which the guest may choose. */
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
  return known({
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

/** A label belongs to its id: another id without one makes the old label wrong. */
const labelled = [
  ['modelId', 'modelLabel'],
  ['family', 'provider'],
] as const;

/** Lays what was told later over what was told before. */
export function mergeShareTerms(before: ShareTerms, news: ShareTerms): ShareTerms {
  const merged = { ...before, ...news };
  for (const [id, label] of labelled) {
    const hasChanged = news[id] !== undefined && news[id] !== before[id];
    if (hasChanged && news[label] === undefined) delete merged[label];
  }
  return merged;
}
