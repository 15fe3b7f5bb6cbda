import type { ModelOption, ProviderInstance } from '../engine/records/providerTypes';
import {
  isFreePoolInstance,
  shareableInstances,
  withoutFreePool,
} from '../engine/records/shareableInstances';
import type { Bot, ModelSelection } from '../engine/records/types';
import { prettyModelId, providerBrandName } from './providerNames';

/** Which of the owner's accounts and models serve the guests of a shared bot. */

interface NamedModel {
  id: string;
  label: string;
}

export interface SponsorModelChoice {
  instanceId: string;
  providerLabel: string;
  /** May be empty. */
  modelId: string;
  modelLabel: string;
  /** The chosen model first. */
  allowedModels: NamedModel[];
  allowedEfforts: string[];
}

type BotModels = Pick<Bot, 'modelSelection' | 'legacyEngineSeq81' | 'legacyModelSeq81'>;

interface ShareModelRequest {
  bot?: BotModels | null | undefined;
  instances: ProviderInstance[];
  instanceId?: string | undefined;
  modelId?: string | undefined;
  /** False: the guest has the chosen model alone. */
  allowAll?: boolean | undefined;
}

export interface ShareModelResolution {
  choice: SponsorModelChoice | null;
  source: 'picked' | 'bot_pool' | 'bot' | 'bot_unverified' | 'fallback' | null;
  /** The model of the bot itself. */
  botModel: ModelSelection | null;
  /** Only where the choice is the bot's own model. */
  variant?: string | undefined;
}

/** An account that is itself lent by somebody else. */
const isBorrowed = (instanceId: string) => instanceId.startsWith('sponsor:');

const find = (instances: ProviderInstance[], instanceId: string | undefined) =>
  instances.find((one) => one.instanceId === instanceId);

const nameOption = ({ id, label }: ModelOption): NamedModel => ({ id, label });

export function ownModelSelection(bot: BotModels | null | undefined): ModelSelection | null {
  const { modelSelection, legacyEngineSeq81, legacyModelSeq81 } = bot ?? {};
  const instanceId = (modelSelection?.instanceId ?? '').trim();
  const model = (modelSelection?.model ?? '').trim();
  if (modelSelection && instanceId && model) {
    return isBorrowed(instanceId) ? null : { ...modelSelection, instanceId, model };
  }
  if (!legacyEngineSeq81 || !legacyModelSeq81 || isBorrowed(legacyEngineSeq81)) return null;
  return { instanceId: legacyEngineSeq81, model: legacyModelSeq81 };
}

export function modelChoicesFor(
  instanceId: string | undefined,
  instances: ProviderInstance[],
  botModel: ModelSelection | null,
): NamedModel[] {
  if (!instanceId) return [];
  const options = (find(instances, instanceId)?.models.options ?? []).map(nameOption);
  const isMissing =
    botModel?.instanceId === instanceId && !options.some(({ id }) => id === botModel.model);
  return isMissing
    ? [{ id: botModel.model, label: prettyModelId(botModel.model) }, ...options]
    : options;
}

/** The account of the bot itself, where the list to choose from does not hold it. */
export function ownAccountOption(
  botModel: ModelSelection | null,
  listed: ProviderInstance[],
  instances: ProviderInstance[],
): { instanceId: string; label: string } | null {
  if (!botModel || find(listed, botModel.instanceId)) return null;
  const { instanceId } = botModel;
  if (isFreePoolInstance(instanceId, instances)) return null;
  return {
    instanceId,
    label: providerBrandName(instanceId, find(instances, instanceId)?.displayName),
  };
}

export const isSelectionUnavailable = (
  instances: ProviderInstance[],
  instanceId: string | undefined,
): boolean => Boolean(instanceId) && !find(shareableInstances(instances), instanceId);

function chooseModelId(
  { models, instanceId }: ProviderInstance,
  wanted: Pick<ShareModelRequest, 'instanceId' | 'modelId'>,
  own: ModelSelection | null,
): string {
  const { options } = models;
  const offers = (id: string) => options.some((option) => option.id === id);
  const { modelId } = wanted;
  const isWantedHere = !wanted.instanceId || wanted.instanceId === instanceId;
  const isKnown = modelId && (options.length > 0 ? offers(modelId) : modelId === models.default);
  if (modelId && isWantedHere && isKnown) return modelId;
  if (own?.instanceId === instanceId && (options.length === 0 || offers(own.model))) {
    return own.model;
  }
  if (options.length === 0 || offers(models.default)) return models.default;
  return options[0]?.id ?? '';
}

function effortsOf({ models, capabilities }: ProviderInstance, option: ModelOption | undefined) {
  // A variant says how hard the model thinks; it travels with the invite instead.
  if (option?.variants?.some(({ id }) => id !== 'default')) return [];
  const efforts = option?.efforts ?? models.efforts ?? capabilities?.effortLevels ?? [];
  return efforts.filter(Boolean).slice(0, 10);
}

const allow = (first: NamedModel, options: ModelOption[], allowAll = true): NamedModel[] =>
  allowAll ? [first, ...options.filter(({ id }) => id !== first.id).map(nameOption)] : [first];

export function pickSponsorModel(request: ShareModelRequest): SponsorModelChoice | null {
  const candidates = shareableInstances(request.instances);
  const own = ownModelSelection(request.bot);
  const instance =
    find(candidates, request.instanceId) ??
    find(candidates, own?.instanceId) ??
    candidates.find(({ freeFallback }) => !freeFallback) ??
    candidates[0];
  if (!instance) return null;
  const { options } = instance.models;
  const modelId = chooseModelId(instance, request, own);
  const option = options.find(({ id }) => id === modelId);
  const modelLabel = option?.label ?? modelId;
  return {
    instanceId: instance.instanceId,
    providerLabel: instance.displayName || instance.instanceId,
    modelId,
    modelLabel,
    allowedModels: modelId
      ? allow({ id: modelId, label: modelLabel }, options, request.allowAll)
      : [],
    allowedEfforts: effortsOf(instance, option),
  };
}

/** The bot's own model, also where its account does not list it or cannot be checked. */
function chooseBotModel(
  { instanceId, model }: ModelSelection,
  instance: ProviderInstance | undefined,
  providerLabel: string,
  allowAll: boolean | undefined,
): SponsorModelChoice {
  const options = instance?.models.options ?? [];
  const label = options.find(({ id }) => id === model)?.label ?? prettyModelId(model);
  return {
    instanceId,
    providerLabel,
    modelId: model,
    modelLabel: label,
    allowedModels: allow({ id: model, label }, options, allowAll),
    allowedEfforts: [],
  };
}

function resolvePicked(
  request: ShareModelRequest,
  botModel: ModelSelection | null,
): ShareModelResolution {
  const choice = pickSponsorModel(request);
  if (!choice) return { choice, source: null, botModel };
  const isOwnAccount = choice.instanceId === botModel?.instanceId;
  if (isOwnAccount && request.allowAll !== false) {
    const known = new Set(choice.allowedModels.map(({ id }) => id));
    const choices = modelChoicesFor(choice.instanceId, request.instances, botModel);
    choice.allowedModels.push(...choices.filter(({ id }) => !known.has(id)));
  }
  const variant = isOwnAccount && choice.modelId === botModel?.model ? botModel.variant : undefined;
  return { choice, source: 'picked', botModel, variant };
}

/** What the owner's wishes come to: a picked account, else that of the bot, else any that is ready. */
export function resolveShareModel(request: ShareModelRequest): ShareModelResolution {
  const { bot, instanceId, modelId, allowAll } = request;
  const botModel = ownModelSelection(bot);
  const instances = withoutFreePool(request.instances);
  const isOwnModel =
    instanceId === botModel?.instanceId && (!modelId || modelId === botModel?.model);
  if (instanceId && !isOwnModel) return resolvePicked({ ...request, instances }, botModel);
  if (!botModel) {
    const choice = pickSponsorModel({ bot, instances, allowAll });
    return { choice, source: choice && 'fallback', botModel };
  }
  if (isFreePoolInstance(botModel.instanceId, request.instances)) {
    return { choice: pickSponsorModel({ instances, allowAll }), source: 'bot_pool', botModel };
  }

  const { variant } = botModel;
  const instance = find(instances, botModel.instanceId);
  if (isSelectionUnavailable(instances, botModel.instanceId)) {
    const label = providerBrandName(botModel.instanceId, instance?.displayName);
    const choice = chooseBotModel(botModel, instance, label, allowAll);
    return { choice, source: 'bot_unverified', botModel, variant };
  }
  const picked = pickSponsorModel({
    bot,
    instances,
    instanceId: botModel.instanceId,
    modelId: botModel.model,
    allowAll,
  });
  const choice =
    picked && picked.modelId !== botModel.model
      ? chooseBotModel(botModel, instance, picked.providerLabel, allowAll)
      : picked;
  return { choice, source: 'bot', botModel, variant };
}
