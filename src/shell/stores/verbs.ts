/*
 * Joins groups of functions into one flat object for the settings and one for the workspace. The
 * groups share the `api` and `store` passed in here, so they send requests through the same client
 * and keep their results in the same place. The new bots are the exception: they get the engine
 * state instead of the store.
 */
import type { EngineClient } from '../../engine/client/EngineClient';
import type { EngineState } from '../engineState/types';
import type { DataStore } from './dataStore';
import { createConfigurationVerbs } from './settings/configuration';
import { createImportVerbs } from './settings/imports';
import { createNewBotVerbs } from './settings/newBots';
import { createUsageVerbs } from './settings/usage';
import type { SettingsValues, WorkspaceValues } from './types';
import { createAccountVerbs } from './workspace/accounts';
import { createBotContentVerbs } from './workspace/botContent';
import { createInboxVerbs } from './workspace/inbox';
import { createProfileVerbs } from './workspace/profile';
import { createVaultVerbs } from './workspace/vault';

/**
 * Names must be unique across the groups, because a later spread silently replaces an earlier
 * function of the same name.
 */
export const createSettingsVerbs = (
  engine: EngineState,
  api: EngineClient,
  store: DataStore<SettingsValues>,
) => ({
  ...createConfigurationVerbs(api, store),
  ...createUsageVerbs(api, store),
  ...createImportVerbs(api, store),
  ...createNewBotVerbs(api, engine),
});

export const createWorkspaceVerbs = (api: EngineClient, store: DataStore<WorkspaceValues>) => ({
  ...createInboxVerbs(api, store),
  ...createVaultVerbs(api, store),
  ...createBotContentVerbs(api, store),
  ...createAccountVerbs(api, store),
  ...createProfileVerbs(api, store),
});
