/*
 * Combines the action groups of the settings store and the workspace store into one object each.
 * The groups of a store are given the same data store, so a value that one of them writes is
 * visible to readers of the others. `createSettingsStore` calls the first function when its lazy
 * part is set up.
 */
import type { EngineClient } from '../../engine/client/EngineClient';
import type { EngineState } from '../engineState/types';
import type { DataStore } from './dataStore';
import { createConfigurationActions } from './settings/configuration';
import { createImportActions } from './settings/imports';
import { createNewBotActions } from './settings/newBots';
import { createUsageActions } from './settings/usage';
import type { SettingsValues, WorkspaceValues } from './types';
import { createAccountActions } from './workspace/accounts';
import { createBotContentActions } from './workspace/botContent';
import { createInboxActions } from './workspace/inbox';
import { createProfileActions } from './workspace/profile';
import { createVaultActions } from './workspace/vault';

/**
 * Action names must differ between the groups, since a later spread silently replaces an earlier
 * action. The bot actions get `engine` instead of `store`, because the bot list is not part of the
 * settings values.
 */
export const createSettingsStoreActions = (
  engine: EngineState,
  api: EngineClient,
  store: DataStore<SettingsValues>,
) => ({
  ...createConfigurationActions(api, store),
  ...createUsageActions(api, store),
  ...createImportActions(api, store),
  ...createNewBotActions(api, engine),
});

export const createWorkspaceStoreActions = (
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
) => ({
  ...createInboxActions(api, store),
  ...createVaultActions(api, store),
  ...createBotContentActions(api, store),
  ...createAccountActions(api, store),
  ...createProfileActions(api, store),
});
