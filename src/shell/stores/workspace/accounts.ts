/*
 * Changes mail accounts and the GitHub sign-in on the engine and brings the store up to date
 * afterwards. Most actions send the change, wait for it, and then read the state again, so a
 * rejected change reaches the caller and nothing is read. Starting the GitHub sign-in differs,
 * because it stores the answer of the request itself.
 */
import type { EngineClient } from '../../../engine/client/EngineClient';
import {
  cancelGithub,
  getGithub,
  githubToken,
  signOutGithub,
  startGithub,
} from '../../../engine/endpoints/github';
import { addEmailAccount, getEmail, testEmail } from '../../../engine/endpoints/mail';
import type { DataStore } from '../dataStore';
import type { WorkspaceStore, WorkspaceValues } from '../types';

/** Creates the actions for the mail accounts and the GitHub sign-in that the bots use. */
export function createAccountActions(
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
  async function loadEmail(): Promise<boolean> {
    return Boolean(await store.load('emailError', async () => ({ email: await getEmail(api) })));
  }

  // `check` is passed on to the engine. It is true only after a token was entered; plain reloads
  // leave it false.
  async function loadGithub(check = false): Promise<boolean> {
    const read = async () => ({ github: await getGithub(api, check) });
    return Boolean(await store.load('githubError', read));
  }

  return {
    loadEmail,
    async addEmailAccount(...account) {
      await addEmailAccount(api, ...account);
      await loadEmail();
    },
    async testEmail(address) {
      await testEmail(api, address);
      await loadEmail();
    },
    loadGithub,
    async startGithub() {
      const write = store.beginWrite();
      const github = await startGithub(api);
      // Stored directly, without another read, so that a `userCode` in this answer is kept.
      write({ github, githubError: null });
    },
    async githubToken(token) {
      await githubToken(api, token);
      await loadGithub(true);
    },
    async cancelGithub() {
      await cancelGithub(api);
      await loadGithub();
    },
    async signOutGithub() {
      await signOutGithub(api);
      await loadGithub();
    },
  };
}
