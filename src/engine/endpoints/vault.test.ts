// @vitest-environment jsdom

import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { deleteVaultLogin, deleteVaultSecret, getVault, vaultDeletePath } from './vault';

const api = new EngineClient();

describe('the vault', () => {
  it('lists secrets, logins and password managers without any secret value', async () => {
    // The value 'TOP' marks each field that must not get through: a secret's value, a login's
    // password and a manager's token.
    stubFetch({
      body: {
        secrets: [
          { id: '1', name: 'COMPOSIO_KEY', bots: 'all', value: 'TOP', createdAt: 5 },
          { id: '2', bots: ['a', { id: 'b' }, {}, 3] },
          { name: 'without id' },
        ],
        logins: [{ id: '3', host: 'app.composio.dev', botIds: ['a'], password: 'TOP' }],
        bitwarden: { connected: true, token: 'TOP' },
      },
    });
    const vault = await getVault(api);
    // The secret without an id is dropped, and the one without a name gets a default. In its list
    // of bots, an object with an id counts, while an empty object and a number do not. All three
    // managers are listed even though the response mentions one.
    expect(vault).toMatchObject({
      secrets: [
        { id: '1', name: 'COMPOSIO_KEY', bots: 'all', createdAt: 5 },
        { id: '2', name: 'Secret', bots: ['a', 'b'] },
      ],
      logins: [{ id: '3', site: 'app.composio.dev', bots: ['a'] }],
      managers: [
        { id: 'onePassword', connected: false },
        { id: 'bitwarden', connected: true },
        { id: 'bitwardenSecrets', connected: false },
      ],
    });
    // `toMatchObject` would overlook an extra field, so the whole result is searched for the
    // marker.
    expect(JSON.stringify(vault)).not.toContain('TOP');
  });

  it('rejects IDs that would change the path of a delete request', async () => {
    // The id is padded to exactly 128 characters, the longest that is allowed. With one more 'x'
    // it has to fail below.
    const id = 'aZ_9-'.padEnd(128, 'x');
    expect(vaultDeletePath('secret', id)).toBe(`/api/vault/secrets/${id}`);
    const sent = stubFetch({ body: { keysOff: ['openai', '', 4] } });
    expect(await deleteVaultSecret(api, 's-1')).toEqual({ keysOff: ['openai'] });
    // The stub still sends `keysOff`, but deleting a login always reports an empty list.
    expect(await deleteVaultLogin(api, 'l-1')).toEqual({ keysOff: [] });
    for (const bad of ['', '..', 'a/b', `${id}x`, 'a\n']) {
      await expect(deleteVaultLogin(api, bad)).rejects.toThrow('Not a deletable Vault item');
    }
    // None of the bad ids may have caused a request, so only the two valid deletions are recorded.
    expect(sent.map(({ path }) => path)).toEqual(['/api/vault/secrets/s-1', '/api/logins/l-1']);
  });
});
