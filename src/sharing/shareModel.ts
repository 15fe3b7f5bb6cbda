/*
 * Resolves a share request in two layers. `resolveShareModel` reads the bot's own selection,
 * removes the free pool from the accounts and decides which case applies. In most cases
 * `pickSponsorModel` then chooses an account and a model among the shareable accounts and builds
 * the lists for guests. `chooseBotModel` takes over where the bot's model has to be kept although
 * its account is unavailable or does not list it. The functions keep no state between calls and
 * work only on the request they receive.
 */
import type { ModelOption, ProviderInstance } from '../engine/records/providerTypes';
import {
  isFreePoolInstance,
  shareableInstances,
  withoutFreePool,
} from '../engine/records/shareableInstances';
import type { Bot, ModelSelection } from '../engine/records/types';
import { prettyModelId, providerBrandName } from './providerNames';

/**
 * This file selects which of the owner's model accounts pays for the guests of a shared bot, and
 * which models they can use.
 */

interface NamedModel {
  id: string;
  label: string;
}

export interface SponsorModelChoice {
  instanceId: string;
  providerLabel: string;
  /** Empty if the account has no models. */
  modelId: string;
  modelLabel: string;
  /** The models that guests can use, the selected one first. */
  allowedModels: NamedModel[];
  /**
   * At most ten. Empty for a model with variants, and where the bot's model is shared without
   * being found in its account.
   */
  allowedEfforts: string[];
}

type BotModels = Pick<Bot, 'modelSelection' | 'legacyEngineSeq81' | 'legacyModelSeq81'>;

interface ShareModelRequest {
  bot?: BotModels | null | undefined;
  instances: ProviderInstance[];
  instanceId?: string | undefined;
  modelId?: string | undefined;
  /** If false, guests can only use the selected model. */
  allowAll?: boolean | undefined;
}

export interface ShareModelResolution {
  choice: SponsorModelChoice | null;
  /**
   * `picked` means that the owner chose something other than the bot's model. `bot_pool` means
   * that the bot runs on the free pool and another account was sought, even if `choice` is null.
   * `bot_unverified` keeps the bot's model on an account that is not shareable at present.
   * `fallback` means that the bot has no selection that can be used.
   */
  source: 'picked' | 'bot_pool' | 'bot' | 'bot_unverified' | 'fallback' | null;
  /** The model that the bot itself uses. */
  botModel: ModelSelection | null;
  /** The variant of the bot's own model. Set only if guests get this model. */
  variant?: string | undefined;
}

/**
 * Whether another person shares the account with the owner. Such an account cannot be shared
 * again.
 */
const isSponsored = (instanceId: string) => instanceId.startsWith('sponsor:');

const findInstance = (instances: ProviderInstance[], instanceId: string | undefined) =>
  instances.find((one) => one.instanceId === instanceId);

const toNamedModel = ({ id, label }: ModelOption): NamedModel => ({ id, label });

export function ownModelSelection(bot: BotModels | null | undefined): ModelSelection | null {
  const { modelSelection, legacyEngineSeq81, legacyModelSeq81 } = bot ?? {};
  const instanceId = (modelSelection?.instanceId ?? '').trim();
  const model = (modelSelection?.model ?? '').trim();
  // The current selection wins over the legacy fields once both of its ids are non-blank. If its
  // account is sponsored, the result is null and the legacy fields are not tried. A blank model,
  // however, does lead to them.
  if (modelSelection && instanceId && model) {
    return isSponsored(instanceId) ? null : { ...modelSelection, instanceId, model };
  }
  if (!legacyEngineSeq81 || !legacyModelSeq81 || isSponsored(legacyEngineSeq81)) return null;
  return { instanceId: legacyEngineSeq81, model: legacyModelSeq81 };
}

export function modelChoicesFor(
  instanceId: string | undefined,
  instances: ProviderInstance[],
  botModel: ModelSelection | null,
): NamedModel[] {
  if (!instanceId) return [];
  const options = (findInstance(instances, instanceId)?.models.options ?? []).map(toNamedModel);
  // A bot can use a model that its account does not list. It is put first so that it stays
  // selectable: with `x/gpt-4o` on an account that lists `small` and `big`, the result is
  // `x/gpt-4o`, `small`, `big`. If the account is not found, the bot's model is the only choice.
  const isMissing =
    botModel?.instanceId === instanceId && !options.some(({ id }) => id === botModel.model);
  return isMissing
    ? [{ id: botModel.model, label: prettyModelId(botModel.model) }, ...options]
    : options;
}

/**
 * Returns the account that the bot itself uses, as an additional choice. Returns null if `listed`
 * already contains it, or if it is the free pool.
 */
export function ownAccountOption(
  botModel: ModelSelection | null,
  listed: ProviderInstance[],
  instances: ProviderInstance[],
): { instanceId: string; label: string } | null {
  if (!botModel || findInstance(listed, botModel.instanceId)) return null;
  const { instanceId } = botModel;
  if (isFreePoolInstance(instanceId, instances)) return null;
  return {
    instanceId,
    label: providerBrandName(instanceId, findInstance(instances, instanceId)?.displayName),
  };
}

/**
 * Returns false without an id, because having selected nothing is not the same as having selected
 * an unavailable account.
 */
export const isSelectionUnavailable = (
  instances: ProviderInstance[],
  instanceId: string | undefined,
): boolean => Boolean(instanceId) && !findInstance(shareableInstances(instances), instanceId);

function chooseModelId(
  { models, instanceId }: ProviderInstance,
  requested: Pick<ShareModelRequest, 'instanceId' | 'modelId'>,
  own: ModelSelection | null,
): string {
  const { options } = models;
  const hasModel = (id: string) => options.some((option) => option.id === id);
  const { modelId } = requested;
  // The requested model belongs to the requested account. If that account was not found and
  // another one took its place, the model id is ignored, even if the other account lists the same
  // id.
  const isRequestedInstance = !requested.instanceId || requested.instanceId === instanceId;
  // An account without a list can confirm only its default model.
  const isKnown = modelId && (options.length > 0 ? hasModel(modelId) : modelId === models.default);
  if (modelId && isRequestedInstance && isKnown) return modelId;
  // Unlike a requested model, the bot's own model is accepted unchecked if the account has no
  // list, since the bot is already set to it.
  if (own?.instanceId === instanceId && (options.length === 0 || hasModel(own.model))) {
    return own.model;
  }
  if (options.length === 0 || hasModel(models.default)) return models.default;
  return options[0]?.id ?? '';
}

function getEfforts({ models, capabilities }: ProviderInstance, option: ModelOption | undefined) {
  // A variant already defines the reasoning effort, and the invite contains the variant
  // separately.
  if (option?.variants?.some(({ id }) => id !== 'default')) return [];
  // Only a missing list passes on to the next source. An empty `efforts` array of the model is
  // final and hides the values of the account.
  const efforts = option?.efforts ?? models.efforts ?? capabilities?.effortLevels ?? [];
  return efforts.filter(Boolean).slice(0, 10);
}

/**
 * `first` need not be in `options`. If it is, it is removed there to avoid a duplicate: `big` with
 * the options `small` and `big` gives `big`, `small`.
 */
const listAllowedModels = (
  first: NamedModel,
  options: ModelOption[],
  allowAll = true,
): NamedModel[] =>
  allowAll ? [first, ...options.filter(({ id }) => id !== first.id).map(toNamedModel)] : [first];

export function pickSponsorModel(request: ShareModelRequest): SponsorModelChoice | null {
  const candidates = shareableInstances(request.instances);
  const own = ownModelSelection(request.bot);
  // Tries the requested account, then the bot's, then the first that is not a free fallback. The
  // last step is reached only if all candidates are free fallbacks or there are none. An id that
  // is not shareable is skipped without an error, so callers must compare the returned
  // `instanceId` if they need a certain account.
  const instance =
    findInstance(candidates, request.instanceId) ??
    findInstance(candidates, own?.instanceId) ??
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
      ? listAllowedModels({ id: modelId, label: modelLabel }, options, request.allowAll)
      : [],
    allowedEfforts: getEfforts(instance, option),
  };
}

/**
 * Shares the bot's own model. This also works if the account does not list the model or cannot be
 * checked.
 */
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
    allowedModels: listAllowedModels({ id: model, label }, options, allowAll),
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
  // The account's own models are already allowed at this point, so this can add only a model of
  // the bot that the account does not list. If the bot uses `x/gpt-4o` and the owner picks
  // `small`, guests get `small`, `big`, `x/gpt-4o`.
  if (isOwnAccount && request.allowAll !== false) {
    const known = new Set(choice.allowedModels.map(({ id }) => id));
    const choices = modelChoicesFor(choice.instanceId, request.instances, botModel);
    choice.allowedModels.push(...choices.filter(({ id }) => !known.has(id)));
  }
  // A variant is meaningful only for the bot's exact account and model. Both can still match here,
  // for example if the owner's pick is not listed and `chooseModelId` returned to the bot's model.
  const variant = isOwnAccount && choice.modelId === botModel?.model ? botModel.variant : undefined;
  return { choice, source: 'picked', botModel, variant };
}

/** Selects the requested account, else that of the bot, else any available one. */
export function resolveShareModel(request: ShareModelRequest): ShareModelResolution {
  const { bot, instanceId, modelId, allowAll } = request;
  const botModel = ownModelSelection(bot);
  const instances = withoutFreePool(request.instances);
  // A request for the bot's account without a model id also counts as the bot's own model. A model
  // id without an account id does not reach `resolvePicked` and has no effect.
  const isOwnModel =
    instanceId === botModel?.instanceId && (!modelId || modelId === botModel?.model);
  if (instanceId && !isOwnModel) return resolvePicked({ ...request, instances }, botModel);
  if (!botModel) {
    const choice = pickSponsorModel({ bot, instances, allowAll });
    // The source is null as well if no account was found.
    return { choice, source: choice && 'fallback', botModel };
  }
  // Needs the unfiltered accounts, because the pool has already been removed from `instances`.
  if (isFreePoolInstance(botModel.instanceId, request.instances)) {
    // Leaves out the bot, so its pool model has no influence on the choice, and returns no
    // variant. With the pool and `mine`, guests get the default model of `mine`.
    return { choice: pickSponsorModel({ instances, allowAll }), source: 'bot_pool', botModel };
  }

  const { variant } = botModel;
  const instance = findInstance(instances, botModel.instanceId);
  // Has to come before the normal selection, because `pickSponsorModel` would silently move on to
  // another account.
  if (isSelectionUnavailable(instances, botModel.instanceId)) {
    const label = providerBrandName(botModel.instanceId, instance?.displayName);
    const choice = chooseBotModel(botModel, instance, label, allowAll);
    return { choice, source: 'bot_unverified', botModel, variant };
  }
  const sponsorChoice = pickSponsorModel({
    bot,
    instances,
    instanceId: botModel.instanceId,
    modelId: botModel.model,
    allowAll,
  });
  // If the account lists models but not the bot's, `pickSponsorModel` returns another one, such as
  // the default `small` instead of `x/gpt-4o`. The bot's model is then restored, with the provider
  // label of the account that was found.
  const choice =
    sponsorChoice && sponsorChoice.modelId !== botModel.model
      ? chooseBotModel(botModel, instance, sponsorChoice.providerLabel, allowAll)
      : sponsorChoice;
  return { choice, source: 'bot', botModel, variant };
}
