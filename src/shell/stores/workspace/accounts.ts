import type { EngineClient } from '../../../engine/client/EngineClient';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

/** The mail accounts and the GitHub sign-in that the bots use. */
export function createAccountVerbs(
  api: EngineClient,
  store: DataStore<WorkspaceValues>,
): Pick<
  WorkspaceStore,
  | 'loadEmail'
  | 'addEmailAccount'
  | 'testEmail'
  | 'loadGithub'
  | 'startGithub'
  | 'githubToken'
  | 'cancelGithub'
  | 'signOutGithub'
> {
  async function loadEmail(): Promise<void> {
    await store.load('emailError', async () => ({ email: await api.getEmail() }));
  }

  async function loadGithub(check = false): Promise<void> {
    await store.load('githubError', async () => ({ github: await api.getGithub(check) }));
  }

  return {
    loadEmail,
    async addEmailAccount(...account) {
      await api.addEmailAccount(...account);
      await loadEmail();
    },
    async testEmail(address) {
      await api.testEmail(address);
      await loadEmail();
    },
    loadGithub,
    async startGithub() {
      const write = store.begin();
      const github = await api.startGithub();
      write({ github, githubError: null });
    },
    async githubToken(token) {
      await api.githubToken(token);
      await loadGithub(true);
    },
    async cancelGithub() {
      await api.cancelGithub();
      await loadGithub();
    },
    async signOutGithub() {
      await api.signOutGithub();
      await loadGithub();
    },
  };
}
