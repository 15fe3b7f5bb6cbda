/*
 * Asks the sponsor's engine to switch the model of a grant, checks the answer against the share as
 * it stands after the request, and stores the result. The share is read before and after the
 * await, so a grant or account that changed meanwhile is noticed before anything is written. A
 * share without a grant id skips the request and goes straight to the checks.
 */
import { SharingApi } from '../../engine/endpoints/sharing';
import { omitUndefined } from '../../engine/records/copyFields';
import type { ModelSelection } from '../../engine/records/types';
import {
  getGuestInstanceId,
  isGrantModelUnsupported,
  isModelAllowed,
  sponsorModelErrorKey,
} from './grantModels';
import { saveRecentLabel } from './recentModelLabels';
import { saveShare } from './saveShare';
import type { ShareDetails } from './shareDetails';

export const modelNotSavedText = 'Сервер не сохранил модель. Повторите попытку.';

export class GrantModelError extends Error {
  constructor(
    /** The translation key of the error message. */
    readonly key: string,
  ) {
    super(key);
  }
}

/**
 * Changes the model through the sponsor's engine. Resolves to the selection that the thread has
 * to store. `readShare` returns the current share, which may change during the request. Rejects
 * with a `GrantModelError`.
 */
export async function chooseGrantModel(
  botId: string,
  requestedModel: string,
  readShare: () => ShareDetails | null,
): Promise<ModelSelection> {
  const before = readShare();
  const instanceId = before && getGuestInstanceId(before);
  if (!before || !instanceId) throw new GrantModelError('seq73.grant_changed');
  const { grantId, account, provider, modelId, modelLabel, modelLabels } = before;
  let [model, label] = [requestedModel, modelLabels[requestedModel]];
  let newLabel: string | undefined;
  if (grantId) {
    try {
      const request = { allowed_model_id: requestedModel, sponsor_instance_id: instanceId };
      const response = await SharingApi.grantModel(grantId, request);
      model = response.model ?? requestedModel;
      newLabel = response.label;
      label = newLabel || modelLabels[model];
    } catch (failure) {
      // An engine that does not support the request is no failure: model and label keep their
      // requested values and the function goes on. Other errors end here, with nothing stored.
      if (!isGrantModelUnsupported(failure))
        throw new GrantModelError(sponsorModelErrorKey(failure) ?? modelNotSavedText);
    }
  }
  const now = readShare();
  // Accounts are compared only when both are known, so a missing one does not count as a change.
  const hasAccountChanged = account && now?.account && now.account !== account;
  if (now?.grantId !== grantId || hasAccountChanged)
    throw new GrantModelError('seq73.grant_changed');
  // The engine may answer with another model than the requested one, so the check is made on the
  // model that will be stored.
  if (!now || !isModelAllowed(now, model)) throw new GrantModelError('seq73.err_model_not_allowed');
  label ??= now.models?.find(({ id }) => id === model)?.label;
  if (newLabel) saveRecentLabel(botId, now, model, newLabel);
  // The label of the model being left is remembered too. The new label is spread last, so it wins
  // when both ids are the same.
  saveShare(botId, {
    ...omitUndefined({ grantId, physicalInstanceSeq73: account }),
    ...(provider && { provider }),
    allowedModelId: model,
    sponsorInstanceId: instanceId,
    ...(label && { modelLabel: label }),
    modelLabelsSeq73: {
      ...modelLabels,
      ...(modelId && modelLabel && { [modelId]: modelLabel }),
      ...(label && { [model]: label }),
    },
  });
  return { instanceId, model };
}
