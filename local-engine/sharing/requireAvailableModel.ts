import { ApiError } from '../base/http/apiError';
import type { Workspace } from '../context';
import { practiceInstance } from '../integrations/models/practice';
import { findModel, practiceInstances, unavailableReason } from '../integrations/models/providers';
import type { ModelSelection } from '../wire';
import { isLentModel } from '../workspaces/bots/lentModelId';
import { isModelLentTo } from './loan';

export function requireAvailableModel(w: Workspace, selection: ModelSelection): void {
  const { instanceId, model } = selection;
  const simulated =
    practiceInstances(w).find((one) => one.instanceId === instanceId) ??
    (w.simulatedAgents.isReady(instanceId) ? practiceInstance : undefined);
  const found = findModel(w, selection);
  const isAvailable = isLentModel(selection)
    ? isModelLentTo(w, selection)
    : simulated
      ? simulated.models.options.some(({ id }) => id === model)
      : found !== undefined && !unavailableReason(found.provider);
  if (isAvailable) return;
  throw new ApiError(409, 'model_unavailable', 'This model is not available right now.');
}
