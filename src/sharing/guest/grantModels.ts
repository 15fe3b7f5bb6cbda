import { EngineError } from '../../engine/errors';
import type { SharedModel } from '../../engine/records/share';
import type { ModelSelection } from '../../engine/records/types';
import type { ShareDetails } from './share';

/** The account by which the guest's choice of a model names the share. */
export const guestInstanceOf = ({
  grantId,
  sponsorInstanceId,
}: ShareDetails): string | undefined =>
  grantId ? `sponsor:${grantId}` : (sponsorInstanceId ?? undefined);

/** The choice that brings a bot back to its sponsor's model. */
export function lentSelection(share: ShareDetails): ModelSelection | null {
  const instanceId = guestInstanceOf(share);
  const model = share.modelId ?? share.models?.[0]?.id;
  return instanceId && model ? { instanceId, model } : null;
}

function named(share: ShareDetails, id: string): SharedModel {
  const { models, modelId, modelLabel, modelLabels } = share;
  const label =
    (id === modelId && modelLabel) ||
    models?.find((one) => one.id === id)?.label ||
    modelLabels[id];
  return { id, ...(label && { label }) };
}

/** The model on which the bot answers for its sponsor. */
export function currentSponsoredModel(
  share: ShareDetails,
  selection: ModelSelection | undefined,
): SharedModel | null {
  const { models, modelId } = share;
  const isOfShare = !selection?.instanceId || selection.instanceId === guestInstanceOf(share);
  const chosen = isOfShare ? selection?.model : undefined;
  const isAllowed = chosen === modelId || models?.some(({ id }) => id === chosen);
  const id = (isAllowed && chosen) || modelId || models?.[0]?.id || chosen;
  return id ? named(share, id) : null;
}

export function sponsoredModelLabel(
  share: ShareDetails,
  selection: ModelSelection | undefined,
): string | null {
  const model = currentSponsoredModel(share, selection);
  return model && (model.label ?? model.id);
}

/** Between which models the guest may switch. */
export function grantModelOptions(share: ShareDetails, current: string | undefined): SharedModel[] {
  const { models, modelId } = share;
  if (models && models.length > 0) return models.map(({ id }) => named(share, id));
  const only = models ? current : (modelId ?? current);
  return only ? [named(share, only)] : [];
}

export const mayUseModel = ({ models, modelId }: ShareDetails, id: string): boolean =>
  models?.length !== 0 && (id === modelId || models?.some((model) => model.id === id) === true);

/** Why a choice was refused; null where it may be tried again. */
export function sponsorModelErrorKey(failure: unknown): string | null {
  const code = failure instanceof EngineError ? (failure.code ?? '') : '';
  if (code === 'ERR_PROVIDER_LOCKED') return 'seq73.err_provider_locked';
  if (code === 'ERR_MODEL_NOT_ALLOWED') return 'seq73.err_model_not_allowed';
  return code.startsWith('ERR_GRANT_') ? 'seq73.err_grant_off' : null;
}

/** Older engines know no choice within a grant; the thread's own choice serves there. */
export const hasNoGrantModels = (failure: unknown): boolean =>
  failure instanceof EngineError &&
  (failure.status === 404 || failure.status === 405) &&
  !failure.code?.startsWith('ERR_');
