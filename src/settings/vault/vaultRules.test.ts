/*
 * Checks the vault rules as plain functions, without rendering anything. The cases cover request
 * bodies and patches, the choice of bots, deletable records, filtering, and the steps of a
 * deletion. The last group feeds lists of actions through the reducer, so it tests whole sequences
 * and not just single transitions.
 */
import { expect, test } from 'vitest';
import type { VaultListing } from '../../engine/records/workspaceTypes';
import {
  filterVault,
  isDeletableVaultItem,
  loginPatch,
  secretPatch,
  toggleVaultBot,
  VAULT_DELETE_IDLE,
  type VaultDeleteAction,
  vaultBotsSummary,
  vaultDeleteReducer,
  vaultLoginBody,
  vaultSecretBody,
} from './vaultRules';

/**
 * The spaces are deliberate: site and username must lose them, while the password must keep them.
 */
const login = {
  site: ' a.example ',
  username: ' ada ',
  password: ' p ',
  totp: '',
  exactHost: true,
};

test('builds a new record from the typed values, and requires at least one bot', () => {
  expect(vaultSecretBody(' Key ', ' v ', ['a'])).toEqual({
    name: 'Key',
    value: ' v ',
    bots: ['a'],
  });
  expect(vaultLoginBody(login, 'all')).toEqual({
    site: 'a.example',
    username: 'ada',
    password: ' p ',
    bots: 'all',
    exactHost: true,
  });
  // An empty list and null are both refused, each with an error that is thrown before any body is
  // returned.
  expect(() => vaultSecretBody('Key', 'v', [])).toThrow('Choose which bots');
  expect(() => vaultLoginBody(login, null)).toThrow('Choose which bots');
});

test('updates only the fields that were filled in', () => {
  expect(secretPatch(' New ', '')).toEqual({ name: 'New' });
  expect(secretPatch('', 'v')).toEqual({ value: 'v' });
  // The username is a single space, which trims to nothing and is left out, whereas exactHost
  // false must survive.
  const nothing = { site: '', username: ' ', password: '', totp: '1', exactHost: false };
  expect(loginPatch(nothing)).toEqual({ totp: '1', exactHost: false });
});

test('adds and removes single bots, and lists the names of the chosen bots', () => {
  // Choosing a single bot replaces 'all' instead of adding to it, and choosing the same bot twice
  // in the next line leaves one entry.
  expect(toggleVaultBot('all', 'a', true)).toEqual(['a']);
  expect(toggleVaultBot(['a'], 'a', true)).toEqual(['a']);
  expect(toggleVaultBot(['a'], 'a', false)).toBeNull();
  const bots = [{ id: 'a', name: 'Ada' }];
  expect(vaultBotsSummary('all', bots)).toEqual({ all: true, names: ['Ada'] });
  // The id 'gone' belongs to no bot in the list, so the summary falls back to the id itself.
  expect(vaultBotsSummary(['a', 'gone'], bots)).toEqual({ all: false, names: ['Ada', 'gone'] });
});

// The rows cover a missing source, one of the vault's own sources, a foreign source, and two ids
// with characters that are not allowed.
test.each([
  ['secret', { id: 'a1' }, true],
  ['secret', { id: 'a1', source: 'card' }, true],
  ['secret', { id: 'a1', source: 'env' }, false],
  ['secret', { id: '../a' }, false],
  ['login', { id: 'bitwarden%3a1' }, false],
] as const)('a vault %s %j can be deleted: %s', (kind, record, isDeletable) => {
  expect(isDeletableVaultItem(kind, record)).toBe(isDeletable);
});

test('filters vault records by type and by source', () => {
  const listing = {
    secrets: [{ id: '1', name: 'Mail key', bots: 'all', source: 'settings' }],
    logins: [{ id: '2', site: 'bank.example', bots: [] }],
    managers: [],
  } as VaultListing;
  // Reduces a result to its ids, secrets first, so '1,2' means that both records were found.
  const found = (filter: 'all' | 'logins', search: string) => {
    const { secrets, logins } = filterVault(listing, filter, search);
    return [...secrets, ...logins].map(({ id }) => id).join();
  };
  // The last search finds the secret by its source, not its name, and shows that neither upper
  // case nor the leading space matters.
  expect([found('all', ''), found('logins', ''), found('all', ' SETTINGS')]).toEqual([
    '1,2',
    '2',
    '1',
  ]);
});

test('ignores changes while a deletion is running, and allows a retry after a failure', () => {
  // Plays the actions in order from the idle state and returns the final state.
  const run = (...actions: VaultDeleteAction[]) =>
    actions.reduce(vaultDeleteReducer, VAULT_DELETE_IDLE);
  const tap = { type: 'tap', kind: 'secret', id: 'a' } as const;
  const confirm = { type: 'confirm' } as const;
  expect(run(confirm)).toEqual(VAULT_DELETE_IDLE);
  // The tap on 'b' and the cancel both arrive while 'a' is being deleted, so the state must still
  // be busy with 'a'.
  expect(run(tap, confirm, { ...tap, id: 'b' }, { type: 'cancel' })).toMatchObject({
    step: 'busy',
    id: 'a',
  });
  const failed = run(tap, confirm, { type: 'fail', message: 'Full' });
  expect(failed).toMatchObject({ step: 'error', message: 'Full' });
  // Confirms straight from the error state, without another tap, as the card's button does on a
  // retry.
  expect(vaultDeleteReducer(failed, confirm).step).toBe('busy');
  expect(run(tap, confirm, { type: 'done' })).toEqual(VAULT_DELETE_IDLE);
});
