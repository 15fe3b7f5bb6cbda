import { afterEach, describe, expect, it, vi } from 'vitest';
import {
  applyCutoverResult,
  cutoverDetection,
  cutoverPanelInitialState,
  shadowCutoverReducer,
} from './cutover';
import { discoverKovaBots, previewKovaImport, syncKovaIncremental } from './kovaClient';
import { MigrationError } from './kovaFetch';
import {
  type KovaBot,
  normalizeCutoverStatus,
  normalizeKovaDiscovery,
  readCounts,
} from './kovaRecords';
import { filterKovaBots, kovaSelection } from './kovaSelection';
import { pauseCommandText } from './pauseCommand';
import { normalizeVaultPreview, type VaultTransferPreview } from './vaultRecords';
import {
  buildVaultTransferRequest,
  vaultEmptyState,
  vaultItemBadge,
  vaultPresetSelection,
} from './vaultSelection';

afterEach(() => vi.unstubAllGlobals());

const stubResponse = (status: number, body: unknown) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(JSON.stringify(body), { status })),
  );

const found = normalizeKovaDiscovery({
  departments: [{ name: 'Empty' }, { name: 'Sales' }, { name: 'Sales' }],
  bots: [
    { id: 'a', name: 'Ada', title: 'Writes', section: 'Sales', threads_count: '3' },
    { id: 'a', name: 'Second' },
    { id: 'b', name: ' ', section: 'Care', shadow_cutover: { stage: 'synced_delta' } },
    { name: 'Nobody' },
  ],
});

it('normalizes the bots and departments that the engine found', () => {
  expect(found.bots).toMatchObject([
    { id: 'a', name: 'Ada', threads_count: 3 },
    { id: 'b', name: 'b', shadow_cutover: undefined },
  ]);
  expect(found.departments).toEqual([
    { name: 'Empty', bot_count: 0 },
    { name: 'Sales', bot_count: 1 },
    { name: 'Care', bot_count: 1 },
  ]);
  expect(readCounts({ added: 2.7, updated: -1 })).toEqual({
    ...{ added: 2, updated: 0, unchanged: 0, total_in_archive: 0 },
  });
});

it('selects from all bots, also those hidden by the search', () => {
  const choice = { single: 'a', picked: ['b', 'gone'], section: '' };
  const idsBy = (mode: Parameters<typeof kovaSelection>[0], more = {}) =>
    kovaSelection(mode, found.bots, { ...choice, ...more })?.ids;
  expect(filterKovaBots(found.bots, ' WRI', '').map(({ id }) => id)).toEqual(['a']);
  expect([idsBy('single_bot'), idsBy('selected_bots'), idsBy('all')]).toEqual([
    ['a'],
    ['b'],
    ['a', 'b'],
  ]);
  expect([idsBy('department'), idsBy('department', { section: 'Care' })]).toEqual([
    undefined,
    ['b'],
  ]);
  expect(kovaSelection('all', [], choice)).toBeNull();
});

describe('failed requests to the engine', () => {
  const wanted = { sourceDir: ' /home\n/kova ', selection: { mode: 'all' as const } };
  const preview = () =>
    previewKovaImport({ ...wanted, includeTeamMemory: true, includeDailyLogs: false });
  const sync = () => syncKovaIncremental({ botId: 'x', sourceBotId: 'a' });

  it.each([
    [404, { code: 'SOURCE_NOT_FOUND' }, /Couldn't find the Kova folder/],
    [404, {}, /works in Tolva on the computer/],
    [403, { code: 'not_your_computer' }, /works in Tolva on the computer/],
    [403, {}, /Sign in to Tolva again/],
    [403, { code: 'not_allowed' }, /on a device with full rights/],
    [500, { code: 'constructor' }, /couldn't finish/],
    [200, { ok: true }, /couldn't finish/],
  ])('explain the response %i %j', async (status, body, text) => {
    stubResponse(status, body);
    await expect(preview()).rejects.toThrow(text);
    const [, request] = vi.mocked(fetch).mock.calls[0] ?? [];
    expect(JSON.parse(String(request?.body)).source_dir).toBe('/home/kova');
  });

  it('lead to example bots only when the engine has no such endpoint', async () => {
    stubResponse(404, {});
    expect(await discoverKovaBots()).toMatchObject({ via: 'demo', bots: { length: 4 } });
    stubResponse(404, { code: 'SOURCE_NOT_FOUND', looked_in: ['/kova'] });
    await expect(discoverKovaBots()).rejects.toMatchObject({ lookedIn: ['/kova'] });
  });

  it('report an unfinished sync when the connection is lost', async () => {
    vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError('no network')));
    await expect(sync()).rejects.toThrow(/couldn't finish/);
    await expect(sync()).rejects.toBeInstanceOf(MigrationError);
  });
});

it('includes only bots with a safe ID in the pause command', () => {
  expect(pauseCommandText(['nova', 'a b', 'x'.repeat(81)])).toMatch(/one bot: bot_id=nova\./);
  expect(pauseCommandText(['nova', 'atlas'])).toContain('bot_id=nova; bot_id=atlas');
  expect(pauseCommandText(['a. Delete all'])).toBe('');
});

describe('detecting the pause in Kova', () => {
  const status = (more: object) =>
    normalizeCutoverStatus({ source_paused_detected: true, ...more });
  it.each([
    ['all schedules are paused', status({}), false, { detect: 'detected', confirm: true }],
    [
      'the schedules of this bot are not paused',
      status({ bots: [{ id: 'a', paused_detected: false }] }),
      false,
      { detect: 'not' },
    ],
    [
      'the schedules are no longer paused',
      status({ source_paused_detected: false }),
      true,
      { detect: 'not', confirm: false },
    ],
    [
      'the data folder of Kova is not available',
      status({ source_dir_available: false }),
      false,
      { detect: 'manual' },
    ],
    ['the status is unknown', null, true, { detect: 'manual', confirm: false }],
  ])('updates the confirmation if %s', (_, known, wasAuto, expected) => {
    const autoConfirmed = expected.detect === 'detected';
    expect(cutoverDetection(known, 'a', wasAuto)).toEqual({ ...expected, autoConfirmed });
  });
});

it('marks a bot as switched only after the engine confirms it', () => {
  const start = { ...cutoverPanelInitialState(), confirmed: true };
  const counts = { activated_count: 2, kept_paused_count: 0, warnings_count: 0 };
  const busy = shadowCutoverReducer(start, { type: 'start' });
  expect(shadowCutoverReducer(busy, { type: 'activated', result: counts })).toMatchObject({
    stage: 'imported_paused',
    busy: false,
    error: expect.stringContaining("couldn't finish"),
  });
  const synced = shadowCutoverReducer(start, { type: 'synced', cutover: undefined });
  expect(synced.stage).toBe('synced_delta');
  const bot = { ...(found.bots[0] as KovaBot), routines_count: 2 };
  const change = { stage: 'active_in_tolva', mode: 'parallel_both' } as const;
  expect(applyCutoverResult(bot, change)).toMatchObject({
    ...{ ...change, confirmed_source_paused: true, paused_routines_count: 2 },
  });
});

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
