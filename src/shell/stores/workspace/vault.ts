/*
 * Reads the vault and changes its secrets and logins. Each change waits for the engine and then
 * reads the whole vault again, so the store shows what the engine holds and not a local guess. If
 * the change is rejected, the error goes to the caller and the vault is not read.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import {
  addVaultLogin,
  addVaultSecret,
  deleteVaultLogin,
  deleteVaultSecret,
  getVault,
  updateVaultLogin,
  updateVaultSecret,
} from '../../../engine/endpoints/vault';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

export function createVaultActions(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<
  WorkspaceStore,
  | 'loadVault'
  | 'addVaultSecret'
  | 'updateVaultSecret'
  | 'addVaultLogin'
  | 'updateVaultLogin'
  | 'deleteVaultSecret'
  | 'deleteVaultLogin'
> {
  async function loadVault(): Promise<void> {
    await store.load('vaultError', async () => ({ vault: await getVault(api) }));
  }

  return {
    loadVault,
    async addVaultSecret(...secret) {
      await addVaultSecret(api, ...secret);
      await loadVault();
    },
    async updateVaultSecret(...change) {
      await updateVaultSecret(api, ...change);
      await loadVault();
    },
    async addVaultLogin(...login) {
      await addVaultLogin(api, ...login);
      await loadVault();
    },
    async updateVaultLogin(...change) {
      await updateVaultLogin(api, ...change);
      await loadVault();
    },
    async deleteVaultSecret(secretId) {
      // Held back until the vault was read again, so that a caller who gets the result already
      // finds the new vault in the store.
      const deleted = await deleteVaultSecret(api, secretId);
      await loadVault();
      return deleted;
    },
    async deleteVaultLogin(loginId) {
      const deleted = await deleteVaultLogin(api, loginId);
      await loadVault();
      return deleted;
    },
  };
}
