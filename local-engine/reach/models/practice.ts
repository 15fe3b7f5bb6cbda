import { PRACTICE_ID } from '../../../src/engine/records/practiceId';
import type { ModelSelection } from '../../wire';

const option = (id: string, label: string) => ({ id, label, contextWindow: 200_000 });

/** The model that is built in: it needs no account and reaches no outside service. */
export const practiceInstance = {
  instanceId: PRACTICE_ID,
  displayName: 'Practice',
  driverKind: 'practice',
  access: 'custom',
  readOnly: true,
  // Pages then offer to connect a real one.
  snapshot: { state: 'available', authenticated: true, version: '1', freeFallback: true },
  capabilities: { browserMcp: true, localComputerMcp: true },
  authentication: null,
  models: {
    default: 'practice-1',
    options: [option('practice-1', 'Practice'), option('practice-quick', 'Practice Quick')],
  },
};

export const defaultModel: ModelSelection = {
  instanceId: practiceInstance.instanceId,
  model: practiceInstance.models.default,
};
