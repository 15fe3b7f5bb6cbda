import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { accountLabelFor } from '../../models/accounts';
import {
  instanceModelOptions,
  isInstanceReady,
  isOwnReadyInstance,
  isPractice,
} from '../../models/instances';
import { connectedProviders } from '../../models/providers/chooseProviders';
import { type SharedBotRecord, sharedBotFor, sponsorProviderText } from '../../sharing/sharedBots';
import type { EngineValues } from '../../shell/engineState/types';
import type { MissingModel, ReadinessValues } from './types';

export type ModelSources = Pick<
  EngineValues,
  'authPhase' | 'loading' | 'instances' | 'sectionErrors' | 'selectedBot' | 'selectedTask'
>;

export const selectionOf = ({
  selectedBot,
  selectedTask,
}: Pick<ModelSources, 'selectedBot' | 'selectedTask'>): ModelSelection | undefined =>
  selectedTask?.modelSelection ?? selectedBot?.modelSelection;

const findInstance = (instances: ProviderInstance[], selection: ModelSelection | undefined) =>
  instances.find((one) => one.instanceId === selection?.instanceId);

export const nameOf = ({ displayName, instanceId }: ProviderInstance) => displayName || instanceId;

export const modelNameOf = (instance: ProviderInstance | undefined, model: string): string =>
  (instance && instanceModelOptions(instance).find(({ id }) => id === model)?.label) || model;

function checkModels(state: ModelSources, isListRead: boolean): ReadinessValues['check'] {
  const { authPhase, loading, instances, sectionErrors } = state;
  if (authPhase !== 'connected') return 'unknown';
  if (loading) return 'checking';
  if (instances.some(isInstanceReady)) return 'ready';
  if (sectionErrors.instances) return 'unknown';
  return isListRead ? 'none' : 'checking';
}

/** Where the thread can go on when its own account does not answer. */
function findSwitchTarget(
  instances: ProviderInstance[],
  selection: ModelSelection | undefined,
): ReadinessValues['switchTarget'] {
  const instance = connectedProviders(instances).find(
    (one) => one.instanceId !== selection?.instanceId,
  );
  const model = instance && (instance.models.default || instanceModelOptions(instance)[0]?.id);
  return model ? { instanceId: instance.instanceId, model, name: nameOf(instance) } : null;
}

function findMissing(
  selection: ModelSelection | undefined,
  instance: ProviderInstance | undefined,
): MissingModel | null {
  if (!selection || (instance && isInstanceReady(instance))) return null;
  const name = modelNameOf(instance, selection.model);
  if (!instance) return { name };
  const { instanceId, reason } = instance;
  return { name, account: { instanceId, name: nameOf(instance), ...(reason && { reason }) } };
}

function labelModels(
  state: ModelSources,
  shared: SharedBotRecord | null,
  check: ReadinessValues['check'],
): Pick<ReadinessValues, 'headerLabel' | 'composerLabel'> {
  const selection = selectionOf(state);
  if (shared) {
    const label = shared.modelLabel ?? translate('seq73.sponsor_model');
    return { headerLabel: label, composerLabel: label };
  }
  if (check === 'none' || !selection) {
    return {
      headerLabel: translate(check === 'none' ? 'Модель не подключена' : 'Модель не выбрана'),
      composerLabel: translate('Выбрать модель'),
    };
  }
  const instance = findInstance(state.instances, selection);
  // Its name comes with the account; nobody knows the model by its id.
  if (!instance && check === 'checking') return { headerLabel: '', composerLabel: '' };
  const model = modelNameOf(instance, selection.model);
  const account = accountLabelFor(state.instances, selection);
  return {
    headerLabel: `${instance ? nameOf(instance) : selection.instanceId} · ${model}`,
    composerLabel: account ? `${account} · ${model}` : model,
  };
}

/**
 * All that follows from the accounts, the bot and the thread alone. `isListRead` tells a user
 * without accounts from one whose accounts are not known yet.
 */
export function readModels(state: ModelSources, isListRead = true) {
  const { selectedBot, instances, loading } = state;
  const selection = selectionOf(state);
  const shared = selectedBot && sharedBotFor(selectedBot, instances, selection?.instanceId);
  const check = checkModels(state, isListRead);
  const hasNoModel = check === 'none' && !shared;
  const hasOwn = instances.some(isOwnReadyInstance);
  const instance = findInstance(instances, selection);
  const isReady = !shared && instance !== undefined && isOwnReadyInstance(instance);
  const practises = isReady && isPractice(instance);
  return {
    check,
    isSponsored: shared !== null,
    sponsorName: shared?.sponsor ?? null,
    sponsorProvider: shared && sponsorProviderText(shared),
    hasNoModel,
    needsProvider: !loading && !shared && (hasNoModel || (instances.length > 0 && !hasOwn)),
    onlyPractises: practises && connectedProviders(instances).length === 0,
    ...labelModels(state, shared, check),
    missing: check === 'ready' && !shared ? findMissing(selection, instance) : null,
    switchTarget: findSwitchTarget(instances, selection),
    ownAccess: isReady && !practises ? instance.access : null,
  } satisfies Partial<ReadinessValues>;
}
