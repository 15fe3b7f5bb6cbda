/*
 * Turns the user's accounts into model choices and holds the rules for a bot's chain of backup
 * models. Accounts are first reduced to the shareable ones, then grouped by family, and a
 * selection is compared by its key because equal selections may be different objects. The chain
 * functions return new arrays and leave their input untouched. Whether a sponsor decides on the
 * models is read from the stored record of shared bots.
 */
import type { ProviderInstance } from '../../../../engine/records/providerTypes';
import type { Bot, ModelSelection } from '../../../../engine/records/types';
import { readSharedBots } from '../../../../engine/sharedBots';
import { translate } from '../../../../i18n/translate';
import {
  type AgentFamily,
  instanceFamily,
  providerAccountLabel,
  shareableInstances,
  shortModelLabel,
} from '../../../../models/accounts';
import { instanceModelOptions } from '../../../../models/instances';
import { selectionKey } from '../../../../models/selection';

export interface ModelChoice {
  key: string;
  selection: ModelSelection;
  model: string;
  instance: ProviderInstance;
  label: string;
}

export interface ModelChoiceGroup {
  family: AgentFamily;
  label: string;
  options: ModelChoice[];
}

const MOST_BACKUPS = 5;

/**
 * A function, so that the translated name is looked up on each call. The order here is the order
 * of the groups in the list.
 */
export const agentFamilyNames = (): [AgentFamily, string][] => [
  ['gemini', 'Gemini'],
  ['codex', 'ChatGPT'],
  ['claude', 'Claude'],
  ['other', translate('mv4.other')],
];

/** Every model of the user's accounts, under the name of its family. */
export function groupModelOptions(instances: ProviderInstance[]): ModelChoiceGroup[] {
  const ready = shareableInstances(instances);
  return agentFamilyNames().flatMap(([family, label]) => {
    const options = new Map<string, ModelChoice>();
    for (const instance of ready.filter((one) => instanceFamily(one) === family)) {
      // Gets all ready accounts, because a label may need a number to differ from the others.
      const account = providerAccountLabel(instance, ready);
      for (const option of instanceModelOptions(instance)) {
        const selection = { instanceId: instance.instanceId, model: option.id };
        const key = selectionKey(selection);
        const name = `${account} · ${shortModelLabel(option.label || option.id)}`;
        // The first option with a key wins. If an account lists `sonnet` twice, the later label is
        // ignored and the select has no duplicate values.
        if (options.has(key)) continue;
        options.set(key, { key, selection, model: option.id, instance, label: name });
      }
    }
    // A family without models returns an empty array, which `flatMap` drops, so no empty group
    // appears.
    return options.size > 0 ? [{ family, label, options: [...options.values()] }] : [];
  });
}

/** Puts a backup at its place, or takes it out; the others close up. */
export function setBackup(
  chain: ModelSelection[],
  place: number,
  selection: ModelSelection | null,
): ModelSelection[] {
  // A place past the end is harmless to `slice`: place 1 in an empty chain gives a chain of one,
  // without a gap.
  const before = chain.slice(0, place);
  const after = chain.slice(place + 1);
  return [...before, ...(selection ? [selection] : []), ...after].slice(0, MOST_BACKUPS);
}

/** A new backup comes last; a full chain gives up its last one. */
export const addBackup = (chain: ModelSelection[], selection: ModelSelection) =>
  setBackup(chain, Math.min(chain.length, MOST_BACKUPS - 1), selection);

/** Another account of the user that offers the main model and is no backup yet. */
export function suggestTwin(
  instances: ProviderInstance[],
  main: ModelSelection | undefined,
  chain: ModelSelection[],
): { instance: ProviderInstance; selection: ModelSelection } | null {
  const ready = shareableInstances(instances);
  // Searched among the ready accounts, so a main model whose account cannot be used gets no
  // suggestion.
  const own = ready.find(({ instanceId }) => instanceId === main?.instanceId);
  const family = own && instanceFamily(own);
  // Accounts in `other` need have nothing in common, so a shared family says nothing there.
  if (!main || !own || family === 'other') return null;
  const instance = ready.find(
    (one) =>
      one !== own &&
      instanceFamily(one) === family &&
      instanceModelOptions(one).some(({ id }) => id === main.model),
  );
  if (!instance) return null;
  const selection = { instanceId: instance.instanceId, model: main.model };
  const isBackup = chain.some((backup) => selectionKey(backup) === selectionKey(selection));
  return isBackup ? null : { instance, selection };
}

/** Whether somebody else pays for the bot's answers and so chooses its models. */
export function isSponsored(bot: Bot, instances: ProviderInstance[]): boolean {
  const shared = readSharedBots()[bot.id] as { ownInstanceId?: unknown } | undefined;
  if (!shared) return false;
  const selected = bot.modelSelection?.instanceId;
  // The user's own account must be selected and also still exist. An id that is recorded but no
  // longer among the instances counts as sponsored.
  const runsOnOwn =
    shared.ownInstanceId === selected && instances.some((one) => one.instanceId === selected);
  return !runsOnOwn;
}
