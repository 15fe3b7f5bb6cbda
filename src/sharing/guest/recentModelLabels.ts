import type { SharedModel } from '../../engine/records/share';
import { FRESH_MS } from '../sharedBots';
import type { ShareDetails } from './shareDetails';

interface RecentLabel {
  grantId: string | undefined;
  account: string | undefined;
  model: string;
  label: string;
  /** The label that the engine's model list contained before the change. */
  oldLabel: string | undefined;
  at: number;
}

/** The latest changed label of each bot, by the id of the bot. */
const recentLabels = new Map<string, RecentLabel>();

const findLabel = (models: SharedModel[] | undefined, id: string) =>
  models?.find((model) => model.id === id)?.label;

/**
 * Remembers the label that the sponsor's engine has just returned, because its model list may be
 * outdated for a while.
 */
export function saveRecentLabel(
  botId: string,
  { grantId, account, models }: ShareDetails,
  model: string,
  label: string,
): void {
  const oldLabel = findLabel(models, model);
  recentLabels.set(botId, { grantId, account, model, label, oldLabel, at: Date.now() });
}

/** Replaces the old label of the model until the engine's list contains a new one. */
export function applyRecentLabel(
  botId: string,
  reportedModels: SharedModel[] | undefined,
  share: ShareDetails,
): ShareDetails {
  const recent = recentLabels.get(botId);
  if (!recent) return share;
  const { model, label, oldLabel } = recent;
  const reportedLabel = findLabel(reportedModels, model);
  const isOtherShare =
    recent.grantId !== share.grantId ||
    (recent.account && share.account && recent.account !== share.account);
  const isReplaced = reportedLabel && reportedLabel !== oldLabel && reportedLabel !== label;
  if (isOtherShare || isReplaced || Date.now() - recent.at > FRESH_MS) {
    recentLabels.delete(botId);
    return share;
  }
  const isOutdated = !share.modelLabel || [oldLabel, reportedLabel].includes(share.modelLabel);
  return {
    ...share,
    models: share.models?.map((one) => (one.id === model ? { ...one, label } : one)),
    modelLabel: share.modelId === model && isOutdated ? label : share.modelLabel,
  };
}
