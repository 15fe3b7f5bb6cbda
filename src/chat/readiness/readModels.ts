/*
 * Derives what the chat shows of its models from the engine values, without storing anything.
 * getModelReadiness first settles the selection, the shared bot and the check, and the labels,
 * hints, missing model and switch target follow from these. A shared bot goes before the state of
 * the user's own accounts, so it is not reported as lacking a model or a provider.
 */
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
import { getConnectedProviders } from '../../models/providers/filterProviders';
import { type SharedBotRecord, sharedBotFor, sponsorProviderText } from '../../sharing/sharedBots';
import type { EngineValues } from '../../shell/engineState/types';
import type { MissingModel, ReadinessValues } from './types';

export type ModelSources = Pick<
  EngineValues,
  'authPhase' | 'loading' | 'instances' | 'sectionErrors' | 'selectedBot' | 'selectedTask'
>;

/**
 * The thread's own selection wins over the bot's; the result is undefined if neither has one.
 */
export const getModelSelection = ({
  selectedBot,
  selectedTask,
}: Pick<ModelSources, 'selectedBot' | 'selectedTask'>): ModelSelection | undefined =>
  selectedTask?.modelSelection ?? selectedBot?.modelSelection;

const findInstance = (instances: ProviderInstance[], selection: ModelSelection | undefined) =>
  instances.find((one) => one.instanceId === selection?.instanceId);

/**
 * An empty display name also falls back to the id.
 */
export const getInstanceName = ({ displayName, instanceId }: ProviderInstance) =>
  displayName || instanceId;

/**
 * Returns the id itself if the account is unknown, does not offer the model or gives it no label.
 */
export const getModelName = (instance: ProviderInstance | undefined, model: string): string =>
  (instance && instanceModelOptions(instance).find(({ id }) => id === model)?.label) || model;

/**
 * The order matters: one ready account outweighs a failed section or an unread list, and 'none' is
 * left for a list that was read without an error.
 */
function checkModels(state: ModelSources, isListLoaded: boolean): ReadinessValues['check'] {
  const { authPhase, loading, instances, sectionErrors } = state;
  if (authPhase !== 'connected') return 'unknown';
  if (loading) return 'checking';
  if (instances.some(isInstanceReady)) return 'ready';
  if (sectionErrors.instances) return 'unknown';
  return isListLoaded ? 'none' : 'checking';
}

/** Finds a connected account for the thread if its own account does not respond. */
function findSwitchTarget(
  instances: ProviderInstance[],
  selection: ModelSelection | undefined,
): ReadinessValues['switchTarget'] {
  // Does not look at whether the current account works, so a target can exist beside a healthy
  // one. Without a selection, the first connected account is taken.
  const instance = getConnectedProviders(instances).find(
    (one) => one.instanceId !== selection?.instanceId,
  );
  const model = instance && (instance.models.default || instanceModelOptions(instance)[0]?.id);
  return model ? { instanceId: instance.instanceId, model, name: getInstanceName(instance) } : null;
}

function findMissingModel(
  selection: ModelSelection | undefined,
  instance: ProviderInstance | undefined,
): MissingModel | null {
  // The state of the account decides here. A model that a ready account does not offer is not
  // reported as missing.
  if (!selection || (instance && isInstanceReady(instance))) return null;
  const name = getModelName(instance, selection.model);
  if (!instance) return { name };
  const { instanceId, reason } = instance;
  return {
    name,
    account: { instanceId, name: getInstanceName(instance), ...(reason && { reason }) },
  };
}

function getModelLabels(
  state: ModelSources,
  shared: SharedBotRecord | null,
  check: ReadinessValues['check'],
): Pick<ReadinessValues, 'headerLabel' | 'composerLabel'> {
  const selection = getModelSelection(state);
  // Comes first, because the sponsor's account need not be in the user's list and the check below
  // would then speak of no connected model.
  if (shared) {
    const label = shared.modelLabel ?? translate('seq73.sponsor_model');
    return { headerLabel: label, composerLabel: label };
  }
  // If no account is ready, that is what the header says, even when a model is selected.
  if (check === 'none' || !selection) {
    return {
      headerLabel: translate(check === 'none' ? 'Модель не подключена' : 'Модель не выбрана'),
      composerLabel: translate('Выбрать модель'),
    };
  }
  const instance = findInstance(state.instances, selection);
  // The display name of the model is unknown until its account has loaded. Until then nothing is
  // shown, because the raw model id would not help the user.
  if (!instance && check === 'checking') return { headerLabel: '', composerLabel: '' };
  const model = getModelName(instance, selection.model);
  const account = accountLabelFor(state.instances, selection);
  // An account that is not in the list appears under its raw id. The composer names the account
  // just when accountLabelFor returns a label, as with two accounts of the same provider.
  return {
    headerLabel: `${instance ? getInstanceName(instance) : selection.instanceId} · ${model}`,
    composerLabel: account ? `${account} · ${model}` : model,
  };
}

/**
 * Derives the readiness values from the accounts, the bot and the thread. `isListLoaded` is false
 * while the accounts are unknown, so that this is not mistaken for having none.
 */
export function getModelReadiness(state: ModelSources, isListLoaded = true) {
  const { selectedBot, instances, loading } = state;
  const selection = getModelSelection(state);
  // Null both without a bot and for a bot that is not shared; the comparisons below rely on that.
  const shared = selectedBot && sharedBotFor(selectedBot, instances, selection?.instanceId);
  const check = checkModels(state, isListLoaded);
  const hasNoModel = check === 'none' && !shared;
  const hasOwnModel = instances.some(isOwnReadyInstance);
  const instance = findInstance(instances, selection);
  // Stays false for a shared bot, so neither ownAccess nor usesOnlyPractice describes the
  // sponsor's account.
  const isReady = !shared && instance !== undefined && isOwnReadyInstance(instance);
  const usesPractice = isReady && isPractice(instance);
  // A ready list can still need a provider: with just the free pool, check is 'ready' and
  // hasNoModel false, but hasOwnModel is false too, so needsProvider is true. A missing model is
  // named just while the check is 'ready'; otherwise the check itself tells what is wrong.
  return {
    check,
    isSponsored: shared !== null,
    sponsorName: shared?.sponsor ?? null,
    sponsorProvider: shared && sponsorProviderText(shared),
    hasNoModel,
    needsProvider: !loading && !shared && (hasNoModel || (instances.length > 0 && !hasOwnModel)),
    usesOnlyPractice: usesPractice && getConnectedProviders(instances).length === 0,
    ...getModelLabels(state, shared, check),
    missing: check === 'ready' && !shared ? findMissingModel(selection, instance) : null,
    switchTarget: findSwitchTarget(instances, selection),
    ownAccess: isReady && !usesPractice ? instance.access : null,
  } satisfies Partial<ReadinessValues>;
}
