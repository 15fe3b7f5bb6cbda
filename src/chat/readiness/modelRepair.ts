import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import {
  instanceModelOptions,
  isInstanceReady,
  isPractice,
  isVariantAllowed,
  modelLevelChoice,
} from '../../models/instances';
import { connectedProviders } from '../../models/providers/chooseProviders';
import type { LeasesCheck } from '../../sharing/leasesCheck';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineValues } from '../../shell/engineState/types';
import { modelNameOf, nameOf, selectionOf } from './readModels';

export interface ModelRepair {
  botId: string;
  threadId: string;
  selection: ModelSelection;
  /** The new model in words. */
  label: string;
}

const offers = (instance: ProviderInstance, model: string) =>
  instanceModelOptions(instance).some(({ id }) => id === model);

function hasEffort(instance: ProviderInstance, model: string, effort: string): boolean {
  const levels = modelLevelChoice(instance, model);
  return levels.kind === 'effort' && levels.efforts.includes(effort);
}

const isFine = (instance: ProviderInstance, { model, effort, variant }: ModelSelection): boolean =>
  offers(instance, model) &&
  (!effort || hasEffort(instance, model, effort)) &&
  isVariantAllowed(instance, model, variant);

/** What can be kept of the old choice on the instance that takes its place. */
function choose(target: ProviderInstance, old: ModelSelection | undefined): ModelSelection | null {
  const { instanceId, models } = target;
  if (old?.instanceId === instanceId && offers(target, old.model)) {
    const { model, effort, variant } = old;
    return {
      instanceId,
      model,
      ...(effort && hasEffort(target, model, effort) && { effort }),
      ...(variant && isVariantAllowed(target, model, variant) && { variant }),
    };
  }
  const isDefaultOffered = models.default && offers(target, models.default);
  const model = isDefaultOffered ? models.default : instanceModelOptions(target)[0]?.id;
  return model ? { instanceId, model } : null;
}

/** The choice that replaces one which cannot answer. Null: leave it as it is. */
export function findModelRepair(
  state: Pick<EngineValues, 'instances' | 'selectedBot' | 'selectedTask' | 'selection'>,
  leases: LeasesCheck,
): ModelRepair | null {
  const { instances, selectedBot, selectedTask } = state;
  if (!selectedBot || !state.selection || leases === 'unknown' || leases === 'pending') return null;
  const old = selectionOf(state);
  const known = instances.find((one) => one.instanceId === old?.instanceId);
  if (leases === 'failed' && old && !known) return null;

  const own = known && isInstanceReady(known) ? known : undefined;
  if (old && own && isFine(own, old)) return null;
  // A server of the user's own comes back, and what was meant for it goes nowhere else until then.
  if (known?.access === 'custom' && !own) return null;
  // Practice is no stand-in for a model that somebody has chosen.
  const ready = instances.filter((one) => isInstanceReady(one) && !(old && isPractice(one)));
  const target =
    own && instanceModelOptions(own).length > 0 ? own : (connectedProviders(ready)[0] ?? ready[0]);
  const selection = target && choose(target, old);
  if (!selection) return null;
  const threadId = selectedTask?.modelSelection
    ? state.selection.threadId
    : getMainThreadId(selectedBot);
  const label = `${nameOf(target)} · ${modelNameOf(target, selection.model)}`;
  return { botId: selectedBot.id, threadId, selection, label };
}

/** The same for every attempt at the same repair. */
export const repairKey = ({ botId, threadId, selection }: ModelRepair): string => {
  const { instanceId, model, effort = '', variant = '' } = selection;
  return [botId, threadId, instanceId, model, effort, variant].join(':');
};
