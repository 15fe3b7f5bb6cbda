/*
 * Turns provider instances into the models that can be chosen, with a key and a label for each.
 * The flat list comes first, and the grouping filters that same list, so both hold the same
 * choices in the same order. Labels and instances travel with each choice, which lets the groups
 * be built without another look at the accounts.
 */
import type { ModelOption, ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import type { ModelSelection } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import {
  type AgentFamily,
  instanceFamily,
  providerAccountLabel,
  shortModelLabel,
} from '../accounts';
import { instanceModelOptions } from '../instances';
import { selectionKey } from '../selection';

export interface ModelChoice {
  key: string;
  selection: ModelSelection;
  instance: ProviderInstance;
  option: ModelOption;
  label: string;
}

export interface ModelChoiceGroup {
  family: AgentFamily;
  label: string;
  options: ModelChoice[];
}

/**
 * A function rather than a constant, so that "other" is translated at the time of the call and not
 * once on import. The order here is the order of the groups.
 */
export const agentFamilyNames = (): [AgentFamily, string][] => [
  ['gemini', 'Gemini'],
  ['codex', 'ChatGPT'],
  ['claude', 'Claude'],
  ['other', translate('mv4.other')],
];

/** Lists every model of the user's accounts once. */
export function listModelChoices(instances: ProviderInstance[]): ModelChoice[] {
  const accounts = shareableInstances(instances);
  const choices = new Map<string, ModelChoice>();
  for (const instance of accounts) {
    const account = providerAccountLabel(instance, accounts);
    for (const option of instanceModelOptions(instance)) {
      const selection = { instanceId: instance.instanceId, model: option.id };
      const key = selectionKey(selection);
      // An option with an empty label is shown by its id.
      const label = `${account} · ${shortModelLabel(option.label || option.id)}`;
      // The first choice with a key wins, and the Map keeps the order of insertion.
      if (!choices.has(key)) choices.set(key, { key, selection, instance, option, label });
    }
  }
  return [...choices.values()];
}

/** Groups the models by provider family. */
export function groupModelOptions(instances: ProviderInstance[]): ModelChoiceGroup[] {
  const choices = listModelChoices(instances);
  return agentFamilyNames().flatMap(([family, label]) => {
    const options = choices.filter(({ instance }) => instanceFamily(instance) === family);
    // An empty list makes flatMap drop a family without models.
    return options.length > 0 ? [{ family, label, options }] : [];
  });
}
