import { PRACTICE_ID } from '../../../src/engine/records/practiceId';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';

const option = (id: string, label: string) => ({ id, label, contextWindow: 200_000 });

/** The model that is built in: it needs no account and reaches no outside service. */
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

/** The same in the language in which the page is read. */
export function describePractice(w: Workspace): typeof practiceInstance {
  const { displayName, models } = practiceInstance;
  const options = models.options.map((one) => ({ ...one, label: phrase(w, one.label) }));
  return {
    ...practiceInstance,
    displayName: phrase(w, displayName),
    models: { ...models, options },
  };
}

export const defaultModel: ModelSelection = {
  instanceId: practiceInstance.instanceId,
  model: practiceInstance.models.default,
};
