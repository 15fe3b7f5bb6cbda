import type { EngineClient } from '../../../engine/client/EngineClient';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

export function createVaultVerbs(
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
    await store.load('vaultError', async () => ({ vault: await api.getVault() }));
  }

  return {
    loadVault,
    async addVaultSecret(...secret) {
      await api.addVaultSecret(...secret);
      await loadVault();
    },
    async updateVaultSecret(...change) {
      await api.updateVaultSecret(...change);
      await loadVault();
    },
    async addVaultLogin(...login) {
      await api.addVaultLogin(...login);
      await loadVault();
    },
    async updateVaultLogin(...change) {
      await api.updateVaultLogin(...change);
      await loadVault();
    },
    async deleteVaultSecret(secretId) {
      const deleted = await api.deleteVaultSecret(secretId);
      await loadVault();
      return deleted;
    },
    async deleteVaultLogin(loginId) {
      const deleted = await api.deleteVaultLogin(loginId);
      await loadVault();
      return deleted;
    },
  };
}
