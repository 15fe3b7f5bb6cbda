import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import {
  instanceModelOptions,
  isInstanceReady,
  isPractice,
  isVariantAllowed,
  modelLevelChoice,
} from '../../models/instances';
import { getConnectedProviders } from '../../models/providers/filterProviders';
import type { LeasesCheck } from '../../sharing/leasesCheck';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineValues } from '../../shell/engineState/types';
import { getInstanceName, getModelName, getModelSelection } from './readModels';

export interface ModelRepair {
  botId: string;
  threadId: string;
  selection: ModelSelection;
  /** The name of the new model for display. */
  label: string;
}

const offersModel = (instance: ProviderInstance, model: string) =>
  instanceModelOptions(instance).some(({ id }) => id === model);

function supportsEffort(instance: ProviderInstance, model: string, effort: string): boolean {
  const levels = modelLevelChoice(instance, model);
  return levels.kind === 'effort' && levels.efforts.includes(effort);
}

const isSelectionValid = (
  instance: ProviderInstance,
  { model, effort, variant }: ModelSelection,
): boolean =>
  offersModel(instance, model) &&
  (!effort || supportsEffort(instance, model, effort)) &&
  isVariantAllowed(instance, model, variant);

/** Selects a model of the new account. Keeps as much of the old selection as possible. */
function selectModel(
  target: ProviderInstance,
  old: ModelSelection | undefined,
): ModelSelection | null {
  const { instanceId, models } = target;
  if (old?.instanceId === instanceId && offersModel(target, old.model)) {
    const { model, effort, variant } = old;
    return {
      instanceId,
      model,
      ...(effort && supportsEffort(target, model, effort) && { effort }),
      ...(variant && isVariantAllowed(target, model, variant) && { variant }),
    };
  }
  const isDefaultOffered = models.default && offersModel(target, models.default);
  const model = isDefaultOffered ? models.default : instanceModelOptions(target)[0]?.id;
  return model ? { instanceId, model } : null;
}

/**
 * Returns a working model selection if the current one cannot answer, or null if nothing needs to
 * change.
 */
export function findModelRepair(
  state: Pick<EngineValues, 'instances' | 'selectedBot' | 'selectedTask' | 'selection'>,
  leases: LeasesCheck,
): ModelRepair | null {
  const { instances, selectedBot, selectedTask } = state;
  if (!selectedBot || !state.selection || leases === 'unknown' || leases === 'pending') return null;
  const old = getModelSelection(state);
  const currentInstance = instances.find((one) => one.instanceId === old?.instanceId);
  if (leases === 'failed' && old && !currentInstance) return null;

  const readyInstance =
    currentInstance && isInstanceReady(currentInstance) ? currentInstance : undefined;
  if (old && readyInstance && isSelectionValid(readyInstance, old)) return null;
  // The user's own server may come back. Its messages must not go to another provider meanwhile.
  if (currentInstance?.access === 'custom' && !readyInstance) return null;
  // The built-in practice model does not replace a model that the user has chosen.
  const ready = instances.filter((one) => isInstanceReady(one) && !(old && isPractice(one)));
  const target =
    readyInstance && instanceModelOptions(readyInstance).length > 0
      ? readyInstance
      : (getConnectedProviders(ready)[0] ?? ready[0]);
  const selection = target && selectModel(target, old);
  if (!selection) return null;
  const threadId = selectedTask?.modelSelection
    ? state.selection.threadId
    : getMainThreadId(selectedBot);
  const label = `${getInstanceName(target)} · ${getModelName(target, selection.model)}`;
  return { botId: selectedBot.id, threadId, selection, label };
}

/** Identifies a repair, so that it is tried only once. */
export const getRepairKey = ({ botId, threadId, selection }: ModelRepair): string => {
  const { instanceId, model, effort = '', variant = '' } = selection;
  return [botId, threadId, instanceId, model, effort, variant].join(':');
};
