import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, collect, nonEmptyText } from '../records/coerce';
import type { VaultListing } from '../records/workspaceTypes';
import { normalizeVault, normalizeVaultLabels } from '../records/workspaceVault';

const secretPath = (id: string) => `/api/vault/secrets/${encodeURIComponent(id)}`;
const loginPath = (id: string) => `/api/logins/${encodeURIComponent(id)}`;

/** Throws for an id that could lead the deletion to another path. */
export function vaultDeletePath(kind: 'secret' | 'login', id: string): string {
  if (!/^[A-Za-z0-9_-]{1,128}$/.test(id)) throw new Error('Not a deletable Vault item');
  return kind === 'secret' ? secretPath(id) : loginPath(id);
}

/** What the engine switched off because its key is gone. */
export const keysOffFrom = (answer: unknown): string[] =>
  collect(asRecord(answer).keysOff, nonEmptyText, 50);

export const vaultEndpoints = {
  getVault: (core: RequestCore): Promise<VaultListing> =>
    core.request('/api/vault', {}, normalizeVault),

  getVaultSecretsMetadata: (core: RequestCore): Promise<{ id: string; label: string }[]> =>
    core.request('/api/vault', {}, normalizeVaultLabels),

  addVaultSecret: (core: RequestCore, fields: object): Promise<unknown> =>
    core.request('/api/vault/secrets', jsonInit('POST', fields)),

  updateVaultSecret: (core: RequestCore, id: string, fields: object): Promise<unknown> =>
    core.request(secretPath(id), jsonInit('PATCH', fields)),

  addVaultLogin: (core: RequestCore, fields: object): Promise<unknown> =>
    core.request('/api/logins', jsonInit('POST', fields)),

  updateVaultLogin: (core: RequestCore, id: string, fields: object): Promise<unknown> =>
    core.request(loginPath(id), jsonInit('PATCH', fields)),

  async deleteVaultSecret(core: RequestCore, id: string): Promise<{ keysOff: string[] }> {
    const path = vaultDeletePath('secret', id);
    return { keysOff: await core.request(path, { method: 'DELETE' }, keysOffFrom) };
  },

  async deleteVaultLogin(core: RequestCore, id: string): Promise<{ keysOff: string[] }> {
    await core.request(vaultDeletePath('login', id), { method: 'DELETE' });
    return { keysOff: [] };
  },
};
