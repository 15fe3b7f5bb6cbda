import type { SharedModel } from '../../engine/records/share';
import { FRESH_MS } from '../sharedBots';
import type { ShareDetails } from './share';

interface NewLabel {
  grantId: string | undefined;
  account: string | undefined;
  model: string;
  label: string;
  /** What the list called the model until then. */
  oldLabel: string | undefined;
  at: number;
}

/** By the ids of their bots. */
const newLabels = new Map<string, NewLabel>();

const labelIn = (models: SharedModel[] | undefined, id: string) =>
  models?.find((model) => model.id === id)?.label;

/** Keeps what the sponsor's engine has just called a model: its list may be older for a while. */
export function keepNewLabel(
  botId: string,
  { grantId, account, models }: ShareDetails,
  model: string,
  label: string,
): void {
  const oldLabel = labelIn(models, model);
  newLabels.set(botId, { grantId, account, model, label, oldLabel, at: Date.now() });
}

/** Lays the new label over the old one, until the engine's list has one of its own. */
export function relabel(
  botId: string,
  toldModels: SharedModel[] | undefined,
  share: ShareDetails,
): ShareDetails {
  const kept = newLabels.get(botId);
  if (!kept) return share;
  const { model, label, oldLabel } = kept;
  const told = labelIn(toldModels, model);
  const isOfOther =
    kept.grantId !== share.grantId ||
    (kept.account && share.account && kept.account !== share.account);
  const isReplaced = told && told !== oldLabel && told !== label;
  if (isOfOther || isReplaced || Date.now() - kept.at > FRESH_MS) {
    newLabels.delete(botId);
    return share;
  }
  const isOld = !share.modelLabel || [oldLabel, told].includes(share.modelLabel);
  return {
    ...share,
    models: share.models?.map((one) => (one.id === model ? { ...one, label } : one)),
    modelLabel: share.modelId === model && isOld ? label : share.modelLabel,
  };
}
