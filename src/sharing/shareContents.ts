/*
 * Turns the terms of a share into the lines of a card in two steps. `summarizeShareContents`
 * flattens the terms into plain texts and flags, and `shareCardLines` maps those to translation
 * keys with their values. A text that is unknown becomes empty and a flag that is unknown stays
 * undefined, and the card then leaves out the line concerned.
 */
import type { ShareTerms } from '../engine/records/shareTerms';
import { prettyModelId, providerBrandName } from './providerNames';

/** What a guest gets together with a shared bot. The texts may be empty. */
export interface ShareContents {
  routing: string;
  provider: string;
  model: string;
  sponsor: string;
  history: string;
  /**
   * Undefined means that the terms do not mention logs, so there is no line. False gives the line
   * for "off".
   */
  logs?: boolean | undefined;
  knowledge?: boolean | undefined;
  sponsored: boolean;
}

/**
 * Returns the name of the shared model. Old invites contain the id of the account instead of the
 * model id, so they have no name.
 */
function getModelName({ modelId, modelIds = [], accountId }: ShareTerms): string {
  // With an account id, any other id counts as a model. Without one, the id must occur in
  // `modelIds`. For example, `modelId` and `accountId` both being `a1` gives an empty name.
  const isModel = accountId ? modelId !== accountId : modelIds.some((id) => id === modelId);
  return modelId && isModel ? prettyModelId(modelId).slice(0, 120) : '';
}

export function summarizeShareContents(terms: ShareTerms, sponsorName = ''): ShareContents {
  const { routing = '', provider, family, history = '', hasLogs, hasKnowledge } = terms;
  const isKnownFamily = family && family !== 'locked_unknown';
  // A blank `sponsorName` falls back to the sponsor in the terms. An empty `routing` still counts
  // as sponsored if the terms contain an account id.
  return {
    routing,
    provider: provider ?? (isKnownFamily ? providerBrandName(family) : ''),
    model: terms.modelLabel ?? getModelName(terms),
    sponsor: sponsorName.trim().slice(0, 80) || (terms.sponsor ?? ''),
    history,
    logs: hasLogs,
    knowledge: hasKnowledge,
    sponsored: routing === 'sponsor_subscription' || (!routing && terms.accountId !== undefined),
  };
}

interface CardLine {
  /** The translation key. */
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

function getPayerLines({
  routing,
  provider,
  model,
  sponsor,
  sponsored,
}: ShareContents): CardLine[] {
  if (routing === 'managed_pool') return [{ key: 'seq81.card_pool', kind: 'sub' }];
  // Empty parts are dropped first, so a provider without a model appears without a trailing
  // separator.
  const value0 = [provider, model].filter(Boolean).join(' · ');
  if (!value0) return [];
  if (!sponsored) return [{ key: 'seq81.card_sub_neutral', values: { value0 }, kind: 'sub' }];
  return sponsor
    ? [{ key: 'seq81.card_sub', values: { value0, value1: sponsor }, kind: 'sub' }]
    : [{ key: 'seq81.card_sub_noname', values: { value0 }, kind: 'sub' }];
}

/** Returns the lines of the card that shows what a share includes. */
export function shareCardLines(contents: ShareContents): CardLine[] {
  const { history, logs, knowledge } = contents;
  const lines = getPayerLines(contents);
  // The own-property check keeps a text such as `toString` from finding an inherited member of the
  // object.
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
