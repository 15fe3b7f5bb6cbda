import { SharingApi } from '../../engine/endpoints/sharing';
import { omitUndefined } from '../../engine/records/copyFields';
import type { ModelSelection } from '../../engine/records/types';
import {
  guestInstanceOf,
  hasNoGrantModels,
  mayUseModel,
  sponsorModelErrorKey,
} from './grantModels';
import { keepShare } from './keepShare';
import { keepNewLabel } from './newLabels';
import type { ShareDetails } from './share';

export const notSaved = 'Сервер не сохранил модель. Повторите попытку.';

export class GrantModelRefusal extends Error {
  constructor(
    /** Of the text that says why. */
    readonly key: string,
  ) {
    super(key);
  }
}

/**
 * Has the sponsor's engine switch the model, and gives the choice that the thread has to store.
 * `find` reads the share anew: it may change meanwhile. Rejects with a `GrantModelRefusal`.
 */
export async function chooseGrantModel(
  botId: string,
  wanted: string,
  find: () => ShareDetails | null,
): Promise<ModelSelection> {
  const before = find();
  const instanceId = before && guestInstanceOf(before);
  if (!before || !instanceId) throw new GrantModelRefusal('seq73.grant_changed');
  const { grantId, account, provider, modelId, modelLabel, modelLabels } = before;
  let [model, label] = [wanted, modelLabels[wanted]];
  let newLabel: string | undefined;
  if (grantId) {
    try {
      const asked = { allowed_model_id: wanted, sponsor_instance_id: instanceId };
      const answer = await SharingApi.grantModel(grantId, asked);
      model = answer.model ?? wanted;
      newLabel = answer.label;
      label = newLabel || modelLabels[model];
    } catch (failure) {
      if (!hasNoGrantModels(failure))
        throw new GrantModelRefusal(sponsorModelErrorKey(failure) ?? notSaved);
    }
  }
  const now = find();
  const hasOther = account && now?.account && now.account !== account;
  if (now?.grantId !== grantId || hasOther) throw new GrantModelRefusal('seq73.grant_changed');
  if (!now || !mayUseModel(now, model)) throw new GrantModelRefusal('seq73.err_model_not_allowed');
  label ??= now.models?.find(({ id }) => id === model)?.label;
  if (newLabel) keepNewLabel(botId, now, model, newLabel);
  keepShare(botId, {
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
