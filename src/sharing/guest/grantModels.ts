import { EngineError } from '../../engine/errors';
import type { SharedModel } from '../../engine/records/share';
import type { ModelSelection } from '../../engine/records/types';
import type { ShareDetails } from './shareDetails';

/** Returns the id that the guest's model selection contains for the sponsor's account. */
export const getGuestInstanceId = ({
  grantId,
  sponsorInstanceId,
}: ShareDetails): string | undefined =>
  grantId ? `sponsor:${grantId}` : (sponsorInstanceId ?? undefined);

/** Returns the selection that switches the bot back to the sponsor's model. */
export function getSponsorSelection(share: ShareDetails): ModelSelection | null {
  const instanceId = getGuestInstanceId(share);
  const model = share.modelId ?? share.models?.[0]?.id;
  return instanceId && model ? { instanceId, model } : null;
}

function withLabel(share: ShareDetails, id: string): SharedModel {
  const { models, modelId, modelLabel, modelLabels } = share;
  const label =
    (id === modelId && modelLabel) ||
    models?.find((one) => one.id === id)?.label ||
    modelLabels[id];
  return { id, ...(label && { label }) };
}

/** Returns the sponsor's model that the bot uses. */
export function currentSponsoredModel(
  share: ShareDetails,
  selection: ModelSelection | undefined,
): SharedModel | null {
  const { models, modelId } = share;
  const isSponsorAccount =
    !selection?.instanceId || selection.instanceId === getGuestInstanceId(share);
  const chosen = isSponsorAccount ? selection?.model : undefined;
  const isAllowed = chosen === modelId || models?.some(({ id }) => id === chosen);
  const id = (isAllowed && chosen) || modelId || models?.[0]?.id || chosen;
  return id ? withLabel(share, id) : null;
}

export function sponsoredModelLabel(
  share: ShareDetails,
  selection: ModelSelection | undefined,
): string | null {
  const model = currentSponsoredModel(share, selection);
  return model && (model.label ?? model.id);
}

/** Returns the models that the guest can choose from. */
export function grantModelOptions(share: ShareDetails, current: string | undefined): SharedModel[] {
  const { models, modelId } = share;
  if (models && models.length > 0) return models.map(({ id }) => withLabel(share, id));
  const only = models ? current : (modelId ?? current);
  return only ? [withLabel(share, only)] : [];
}

export const isModelAllowed = ({ models, modelId }: ShareDetails, id: string): boolean =>
  models?.length !== 0 && (id === modelId || models?.some((model) => model.id === id) === true);

/** Returns the translation key for a permanent error, or null if the guest can try again. */
export function sponsorModelErrorKey(failure: unknown): string | null {
  const code = failure instanceof EngineError ? (failure.code ?? '') : '';
  if (code === 'ERR_PROVIDER_LOCKED') return 'seq73.err_provider_locked';
  if (code === 'ERR_MODEL_NOT_ALLOWED') return 'seq73.err_model_not_allowed';
  return code.startsWith('ERR_GRANT_') ? 'seq73.err_grant_off' : null;
}

/**
 * Whether the engine is too old to change the model of a grant. The model selection of the thread
 * is then enough.
 */
export const isGrantModelUnsupported = (failure: unknown): boolean =>
  failure instanceof EngineError &&
  (failure.status === 404 || failure.status === 405) &&
  !failure.code?.startsWith('ERR_');
