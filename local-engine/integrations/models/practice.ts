import { PRACTICE_ID } from '../../../src/engine/records/practiceId';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';

const option = (id: string, label: string) => ({ id, label, contextWindow: 200_000 });

/**
 * The practice model, which answers from a script. It needs no account and connects to no
 * external service.
 */
export const practiceInstance = {
  instanceId: PRACTICE_ID,
  displayName: 'Practice',
  driverKind: 'practice',
  access: 'custom',
  readOnly: true,
  snapshot: { state: 'available', authenticated: true, version: '1' },
  capabilities: { browserMcp: true, localComputerMcp: true },
  authentication: null,
  models: {
    default: 'practice-1',
    options: [option('practice-1', 'Practice'), option('practice-quick', 'Practice Quick')],
  },
};

/** Returns the practice model with its names in the user's language. */
export function describePractice(w: Workspace): typeof practiceInstance {
  const { displayName, models } = practiceInstance;
  const options = models.options.map((one) => ({ ...one, label: translate(w, one.label) }));
  return {
    ...practiceInstance,
    displayName: translate(w, displayName),
    models: { ...models, options },
  };
}

export const practiceSelection: ModelSelection = {
  instanceId: practiceInstance.instanceId,
  model: practiceInstance.models.default,
};
