import { describe, expect, it } from 'vitest';
import { normalizeVaultPreview, type VaultTransferPreview } from './vaultRecords';
import {
  buildVaultTransferRequest,
  vaultEmptyState,
  vaultItemBadge,
  vaultPresetSelection,
} from './vaultSelection';

describe('the vault transfer', () => {
  const login = (id: string, more = {}) => ({
    id,
    site: `${id}.example`,
    needed_by_migrated_bots: true,
    mapped_tolva_bots: ['bot'],
    password: 'horse',
    ...more,
  });
  const read = (more: object) =>
    normalizeVaultPreview({ ok: true, preview_token: 't', ...more }) as VaultTransferPreview;
  const preview = read({
    logins: [
      login('new'),
      login('old', { conflict_status: 'same_older_in_target' }),
      login('same', { conflict_status: 'same_newer_in_target' }),
      login('free', { needed_by_migrated_bots: false, mapped_tolva_bots: [] }),
    ],
    providers: [
      { provider: 'bitwarden', server_host: 'Vault.Example' },
      { provider: 'bitwarden', server_host: 'other' },
      { provider: 'keepass' },
      { provider: '1password', server_host: 'a b', already_connected_in_target: true },
    ],
  });

  it('drops passwords from the preview and excludes items with ambiguous IDs', () => {
    expect(JSON.stringify(preview)).not.toContain('horse');
    expect(preview.providers).toMatchObject([
      { provider: 'bitwarden', server_host: 'vault.example' },
      { provider: '1password', server_host: undefined },
    ]);
    const duplicates = read({ logins: [login('x')], secrets: [{ id: 'x', name: 'X' }] });
    expect([duplicates.ambiguous, vaultEmptyState(duplicates)]).toEqual([2, 'ambiguous']);
    expect(normalizeVaultPreview({ ok: true })).toBeNull();
  });

  it('selects what moved bots need, and sends only choices that are still valid', () => {
    expect(preview.logins.map(vaultItemBadge)).toEqual([
      ...['new', 'newer_in_kova', 'already', 'pick_bot'],
    ]);
    const needed = vaultPresetSelection(preview, 'needed');
    expect([...needed.logins]).toEqual(['new', 'old']);
    const chosen = {
      ...needed,
      logins: new Set([...needed.logins, 'gone']),
      providers: new Set(['bitwarden', '1password'] as const),
      fallback: { free: 'all' as const, new: ['x'] },
    };
    expect(buildVaultTransferRequest(preview, chosen, ' ')).toEqual({
      preview_token: 't',
      confirmed_blind_transfer: true,
      login_ids: ['new', 'old'],
      secret_ids: [],
      include_providers: ['bitwarden'],
      overwrite_ids: ['old'],
      merge_bot_grants: true,
    });
    const all = vaultPresetSelection(preview, 'all', chosen);
    expect(buildVaultTransferRequest(preview, all, '/kova')).toMatchObject({
      source_dir: '/kova',
      include_providers: ['bitwarden'],
      fallback_bots_for_unmapped: { free: 'all' },
    });
    expect(vaultPresetSelection(preview, 'none', chosen).providers.size).toBe(0);
  });
});
