import { asRecord, isRecord, type RawRecord } from '../engine/records/coerce';
import { prettyModelId, providerBrandName } from './providerNames';

/** What the engine tells of a sharing, in answers that each hold a part of it. */

export const sponsorshipFieldNames = [
  'routing_mode',
  'provider_label',
  'model_label',
  'allowed_model_id',
  'allowed_models',
  'sponsor_instance_id',
  'locked_provider',
  'sponsor_display_name',
  'history_scope',
  'include_action_logs',
  'include_knowledge',
  'share_contents_v3',
] as const;

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '';
const givenIn = (record: unknown): RawRecord =>
  Object.fromEntries(Object.entries(asRecord(record)).filter(([, value]) => isGiven(value)));

/** `subscription` stands only in the grouped form, and is told apart. */
export function pickSponsorshipFields(record: RawRecord): {
  fields: RawRecord;
  subscription?: boolean;
} {
  const given = givenIn(record);
  const contents = givenIn(given.share_contents_v3);
  const fields: RawRecord = {};
  for (const name of sponsorshipFieldNames) {
    if (name !== 'share_contents_v3' && name in given) fields[name] = given[name];
  }
  fields.history_scope ??= contents.history_scope;
  if (typeof contents.action_logs === 'boolean')
    fields.include_action_logs ??= contents.action_logs;
  if (typeof contents.knowledge === 'boolean') fields.include_knowledge ??= contents.knowledge;
  const { subscription } = contents;
  return {
    fields: givenIn(fields),
    ...(typeof subscription === 'boolean' && { subscription }),
  };
}

/** A label belongs to its id: another id without one makes the old label wrong. */
const labelled = [
  ['allowed_model_id', 'model_label'],
  ['locked_provider', 'provider_label'],
] as const;

export function mergeSponsorshipFields(base: RawRecord, update: RawRecord): RawRecord {
  const known = pickSponsorshipFields(base);
  const nested = pickSponsorshipFields(asRecord(update.sponsorship));
  const told = pickSponsorshipFields(update);
  const news = { ...nested.fields, ...told.fields };
  const merged: RawRecord = { ...known.fields, ...news };
  for (const [id, label] of labelled) {
    const hasChanged = id in news && news[id] !== known.fields[id];
    if (hasChanged && !(label in news)) delete merged[label];
  }
  const contents = givenIn({
    subscription: told.subscription ?? nested.subscription ?? known.subscription,
    history_scope: merged.history_scope,
    action_logs: merged.include_action_logs,
    knowledge: merged.include_knowledge,
  });
  if (Object.keys(contents).length > 0) merged.share_contents_v3 = contents;
  return merged;
}

/** What a share gives the guest. Texts may be empty. */
export interface ShareContents {
  routing: string;
  provider: string;
  model: string;
  sponsor: string;
  history: string;
  logs?: boolean | undefined;
  knowledge?: boolean | undefined;
  sponsored: boolean;
}

const text = (value: unknown, most = 120): string =>
  typeof value === 'string' ? value.trim().slice(0, most) : '';

const flag = (...values: unknown[]): boolean | undefined =>
  values.find((value): value is boolean => typeof value === 'boolean');

const idOf = (model: unknown) => text(isRecord(model) ? model.id : model);

/** Old invites hold the id of the account where that of the model belongs. */
function modelNameOf(record: RawRecord): string {
  const id = text(record.allowed_model_id);
  const account = text(record.sponsor_instance_id);
  const models = Array.isArray(record.allowed_models) ? record.allowed_models : [];
  const isModel = account ? id !== account : models.some((model) => idOf(model) === id);
  return id && isModel ? prettyModelId(id).slice(0, 120) : '';
}

export function summarizeShareContents(record: RawRecord, sponsorName = ''): ShareContents {
  const contents = asRecord(record.share_contents_v3);
  const routing = text(record.routing_mode, 40);
  const family = text(record.locked_provider);
  const isKnownFamily = family && family !== 'locked_unknown';
  return {
    routing,
    provider: text(record.provider_label) || (isKnownFamily ? providerBrandName(family) : ''),
    model: text(record.model_label) || modelNameOf(record),
    sponsor: text(sponsorName, 80) || text(record.sponsor_display_name, 80),
    history: text(record.history_scope, 40) || text(contents.history_scope, 40),
    logs: flag(record.include_action_logs, contents.action_logs),
    knowledge: flag(record.include_knowledge, contents.knowledge),
    sponsored:
      routing === 'sponsor_subscription' || (!routing && Boolean(text(record.sponsor_instance_id))),
  };
}

interface CardLine {
  /** Of its text. */
  key: string;
  values?: Record<string, string>;
  kind: 'sub' | 'history' | 'logs' | 'knowledge';
}

const historyKeys: Record<string, string> = {
  fresh_only: 'seq81.card_history_fresh',
  recent_50: 'seq81.card_history_recent',
  full_history: 'seq81.card_history_full',
  profile_only: 'seq81.card_history_profile',
};

function payerLine({ routing, provider, model, sponsor, sponsored }: ShareContents): CardLine[] {
  if (routing === 'managed_pool') return [{ key: 'seq81.card_pool', kind: 'sub' }];
  const value0 = [provider, model].filter(Boolean).join(' · ');
  if (!value0) return [];
  if (!sponsored) return [{ key: 'seq81.card_sub_neutral', values: { value0 }, kind: 'sub' }];
  return sponsor
    ? [{ key: 'seq81.card_sub', values: { value0, value1: sponsor }, kind: 'sub' }]
    : [{ key: 'seq81.card_sub_noname', values: { value0 }, kind: 'sub' }];
}

/** The lines of the card that says what comes with the bot. */
export function shareCardLines(contents: ShareContents): CardLine[] {
  const { history, logs, knowledge } = contents;
  const lines = payerLine(contents);
  const key = Object.hasOwn(historyKeys, history) && historyKeys[history];
  if (key) lines.push({ key, kind: 'history' });
  if (logs !== undefined) {
    lines.push({ key: logs ? 'seq81.card_logs_on' : 'seq81.card_logs_off', kind: 'logs' });
  }
  if (knowledge !== undefined) {
    const isOn = knowledge ? 'seq81.card_knowledge_on' : 'seq81.card_knowledge_off';
    lines.push({ key: isOn, kind: 'knowledge' });
  }
  return lines;
}
