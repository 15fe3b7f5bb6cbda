/*
 * Lets a call go on only if the selected model can be used now, and otherwise throws a 409
 * refusal, so callers need no return value.
 */
import { Refusal } from '../base/http/refusal';
import type { Workspace } from '../context';
import { isLentModel } from '../homes/bots/lentModel';
import { practiceInstance } from '../reach/models/practice';
import { findModel, practiceInstances, troubleOf } from '../reach/models/providers';
import type { ModelSelection } from '../wire';
import { isLentTo } from './loan';

export function needAvailableModel(w: Workspace, selection: ModelSelection): void {
  const { instanceId, model } = selection;
  // A listed practice instance wins; an id that is merely ready in `w.agents` borrows the options
  // of `practiceInstance`.
  const played =
    practiceInstances(w).find((one) => one.instanceId === instanceId) ??
    (w.agents.isReady(instanceId) ? practiceInstance : undefined);
  const found = findModel(w, selection);
  // The first kind that matches decides alone: a model missing from `played` is refused even if
  // `found` has no trouble.
  const isThere = isLentModel(selection)
    ? isLentTo(w, selection)
    : played
      ? played.models.options.some(({ id }) => id === model)
      : found !== undefined && !troubleOf(found.provider);
  if (isThere) return;
  throw new Refusal(409, 'model_unavailable', 'This model is not available right now.');
}
