/*
 * Supplies the accounts, selections and states that tests pass to the readiness rules. stateWith
 * describes a connected engine with bot a and its thread a-2 open, then applies the values of the
 * case over these defaults. The accounts are shared objects, so a test that needs another variant
 * should create its own.
 */
import type { ModelOption, ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { makeInstance } from '../../models/testing/makeInstance';
import { makeBot, makeThread } from '../../shell/engineState/testEngine';
import type { ModelSources } from './readModels';

export const claude = makeInstance('claude', 'Claude');
export const signedOut = makeInstance('codex', 'Codex', { authenticated: false });
export const free = makeInstance('pool', 'Pool', { freeFallback: true });

export interface State extends ModelSources {
  selection: { botId: string; threadId: string };
}

export function stateWith(
  instances: ProviderInstance[],
  {
    bot,
    thread,
    ...values
  }: Partial<State> & { bot?: ModelSelection; thread?: ModelSelection } = {},
): State {
  // The bot and thread selections stay undefined unless given, which stands for a bot without a
  // selected model.
  return {
    authPhase: 'connected',
    loading: false,
    instances,
    sectionErrors: {},
    selectedBot: makeBot('a', { modelSelection: bot }),
    selectedTask: makeThread('a-2', { modelSelection: thread }),
    selection: { botId: 'a', threadId: 'a-2' },
    ...values,
  };
}

const option = (values: Partial<ModelOption>) => ({ id: 'm', label: 'M', ...values });
/**
 * The default is deliberately absent from the options, so a rule has to fall back to 'm'.
 */
export const own = makeInstance('own', 'Own', {
  models: { default: 'gone', options: [option({ efforts: ['low'] }), option({ id: 'n' })] },
});
export const choice = (
  instanceId: string,
  model: string,
  values: Partial<ModelSelection> = {},
) => ({
  instanceId,
  model,
  ...values,
});

export const mine = makeInstance('mine', 'Mine', {
  access: 'custom',
  available: false,
  reason: 'Off.',
});
export const practice = makeInstance('practice', 'Practice', { driverKind: 'practice' });
