/*
 * Lists, adds, changes and deletes the secrets and logins in the vault. The listing passes through
 * normalizers that decide which fields a caller sees. Deleting takes a stricter route than
 * changing: `vaultDeletePath` checks the id first, and only then is a request sent. Both deletions
 * return `keysOff`, so callers can treat them alike.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asRecord, collect, nonEmptyText } from '../records/coerce';
import type { VaultListing } from '../records/workspaceTypes';
import { normalizeVault, normalizeVaultLabels } from '../records/workspaceVault';

const secretPath = (id: string) => `/api/vault/secrets/${encodeURIComponent(id)}`;

const loginPath = (id: string) => `/api/logins/${encodeURIComponent(id)}`;

/**
 * Returns the path that deletes a vault item. Throws for an unusual id, because it could lead to
 * the deletion of something else.
 */
export function vaultDeletePath(kind: 'secret' | 'login', id: string): string {
  // Encoding alone would not be enough, because `encodeURIComponent` leaves dots unchanged and
  // '..' would point to the parent path. The pattern also rules out an empty id, which would
  // address the whole collection.
  if (!/^[A-Za-z0-9_-]{1,128}$/.test(id)) throw new Error('Not a deletable Vault item');
  return kind === 'secret' ? secretPath(id) : loginPath(id);
}

/** Returns the names of the MCP servers that used a deleted key and no longer have it. */
export const keysOffFrom = (response: unknown): string[] =>
  collect(asRecord(response).keysOff, nonEmptyText, 50);

export const getVault = (client: RequestCore): Promise<VaultListing> =>
  client.request('/api/vault', {}, normalizeVault);

/**
 * Uses the same request as `getVault`, but reduces the result to ids and labels.
 */
export const getVaultSecretsMetadata = (
  client: RequestCore,
): Promise<{ id: string; label: string }[]> =>
  client.request('/api/vault', {}, normalizeVaultLabels);

export const addVaultSecret = (client: RequestCore, fields: object): Promise<unknown> =>
  client.request('/api/vault/secrets', jsonInit('POST', fields));

/**
 * The id is only encoded here and not checked against the pattern for deletions.
 */
export const updateVaultSecret = (
  client: RequestCore,
  id: string,
  fields: object,
): Promise<unknown> => client.request(secretPath(id), jsonInit('PATCH', fields));

export const addVaultLogin = (client: RequestCore, fields: object): Promise<unknown> =>
  client.request('/api/logins', jsonInit('POST', fields));

export const updateVaultLogin = (
  client: RequestCore,
  id: string,
  fields: object,
): Promise<unknown> => client.request(loginPath(id), jsonInit('PATCH', fields));

export async function deleteVaultSecret(
  client: RequestCore,
  id: string,
): Promise<{ keysOff: string[] }> {
  // An unusual id throws before the request. As the function is async, the caller sees a rejected
  // promise.
  const path = vaultDeletePath('secret', id);
  return { keysOff: await client.request(path, { method: 'DELETE' }, keysOffFrom) };
}

export async function deleteVaultLogin(
  client: RequestCore,
  id: string,
): Promise<{ keysOff: string[] }> {
  // The response is not read, because no keys are reported for a login. The request is still
  // awaited, so a failure reaches the caller.
  await client.request(vaultDeletePath('login', id), { method: 'DELETE' });
  return { keysOff: [] };
}
