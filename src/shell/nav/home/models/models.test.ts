/*
 * Checks how accounts are filtered, named and grouped, and how the backup chain, the twin
 * suggestion and the sponsor rule behave. Small factories build accounts and selections that are
 * usable by default, so each case states only what differs. Only the sponsor rule depends on
 * stored data, which is why local storage is emptied before each test.
 */
import { beforeEach, expect, it } from 'vitest';
import type { ProviderInstance } from '../../../../engine/records/providerTypes';
import type { ModelSelection } from '../../../../engine/records/types';
import { sharedBotsKey } from '../../../../engine/sharedBots';
import { makeBot } from '../../../engineState/testEngine';
import {
  instanceFamily,
  providerAccountLabel,
  shareableInstances,
  shortModelLabel,
} from './accounts';
import { addBackup, groupModelOptions, isSponsored, setBackup, suggestTwin } from './modelChoices';

/**
 * The defaults describe an account that can answer with `sonnet`. Its id doubles as its name, and
 * `values` is spread last, so it can override any field.
 */
const account = (
  instanceId: string,
  displayName = instanceId,
  values: Partial<ProviderInstance> = {},
) =>
  ({
    instanceId,
    displayName,
    driverKind: '',
    access: 'subscription',
    available: true,
    models: { default: 'sonnet', options: [] },
    ...values,
  }) as ProviderInstance;

const choice = (instanceId: string, model = 'sonnet'): ModelSelection => ({ instanceId, model });
const names = (chain: ModelSelection[]) => chain.map((one) => one.instanceId).join(' ');

beforeEach(() => localStorage.clear());

it('offers only accounts of the user that can answer', () => {
  // A plain account passes without an `authenticated` field, but a `clineAgent` needs it to be
  // true. Being signed out does not exclude an account with `custom` access. An id that starts
  // with `sponsor:` belongs to somebody else and is left out.
  const ready = shareableInstances([
    account('plain'),
    account('off', 'off', { available: false }),
    account('signed out', 'x', { authenticated: false }),
    account('own server', 'x', { authenticated: false, access: 'custom' }),
    account('agent', 'x', { driverKind: 'clineAgent' }),
    account('signed-in agent', 'x', { driverKind: 'clineAgent', authenticated: true }),
    account('unchecked', 'x', { unverified: true }),
    account('gone', 'x', { missing: true }),
    account('sponsor:friend'),
  ]);
  expect(names(ready.map((one) => choice(one.instanceId)))).toBe(
    'plain own server signed-in agent',
  );
});

it.each([
  ['Google Antigravity', '', 'gemini', 'Gemini'],
  ['ChatGPT Plus', '', 'codex', 'Codex'],
  ['OpenAI Team / Codex', '', 'codex', 'OpenAI Team / Codex'],
  ['OpenAI / Codex', '', 'codex', 'Codex'],
  ['Claude (subscription)', '', 'claude', 'Claude'],
  ['Claude Anna (api key)', '', 'claude', 'Claude Anna'],
  ['Work', 'claudeAgent', 'claude', 'Work'],
  ['Claudette', '', 'other', 'Claudette'],
])('knows the family of "%s" (%s) and names it', (displayName, driverKind, family, label) => {
  // `Work` is recognized by its driver alone, while `Claudette` shows that a family name must be a
  // whole word.
  const one = account('id-1', displayName, { driverKind });
  expect(instanceFamily(one)).toBe(family);
  // The account is the only one in the list, so its label needs no number.
  expect(providerAccountLabel(one, [one])).toBe(label);
});

it('numbers accounts only where their names do not tell them apart', () => {
  // The first two both shorten to `Codex` and get numbers. `Codex Home` is distinct already, and
  // the two `Server` accounts stay unnumbered although their names are equal.
  const shown = [
    account('codex', 'Codex'),
    account('c2', 'OpenAI Codex'),
    account('c3', 'Codex Home'),
    account('s1', 'Server'),
    account('s2', 'Server'),
  ];
  expect(shown.map((one) => providerAccountLabel(one, shown))).toEqual([
    'Codex #1',
    'Codex #2',
    'Codex Home',
    'Server',
    'Server',
  ]);
});

it.each([
  ['Google Gemini 2.5 Pro', 'Gemini 2.5 Pro'],
  ['Anthropic · Claude Sonnet', 'Claude Sonnet'],
  ['My host · llama', 'My host · llama'],
  ['Antigravity / Fast', 'Fast'],
  ['Antigravity', 'Antigravity'],
])('shortens the model "%s"', (label, short) => {
  // A known maker's name is cut only if something remains after it, so `Antigravity` alone stays
  // whole. An unknown prefix such as `My host` is kept.
  expect(shortModelLabel(label)).toBe(short);
});

it('groups models by family in a fixed order, each once', () => {
  const options = [
    { id: 'sonnet', label: 'Anthropic · Sonnet' },
    { id: 'sonnet', label: 'again' },
  ];
  // `Server` comes first here but last in the result, since the order of families decides. It
  // lists no options and still offers its default model, while the `Gemini` account has neither
  // and forms no group.
  const groups = groupModelOptions([
    account('local', 'Server', { models: { default: 'llama', options: [] } }),
    account('claude', 'Claude', { models: { default: '', options } }),
    account('empty', 'Gemini', { models: { default: '', options: [] } }),
  ]);
  expect(groups.map((group) => [group.label, ...group.options.map(({ label }) => label)])).toEqual([
    ['Claude', 'Claude · Sonnet'],
    ['Other', 'Server · llama'],
  ]);
});

it('keeps the backups in line', () => {
  const five = ['a', 'b', 'c', 'd', 'e'].map((id) => choice(id));
  const two = five.slice(0, 2);
  expect(names(setBackup(two, 0, null))).toBe('b');
  // A place beyond the end adds the backup directly after the last one.
  expect(names(setBackup([], 1, choice('x')))).toBe('x');
  // Replacing at place 1 swaps `b` for `x` and keeps the length at five.
  expect(names(setBackup(five, 1, choice('x')))).toBe('a x c d e');
  expect(names(addBackup(five.slice(0, 3), choice('x')))).toBe('a b c x');
  // The chain is full, so the new backup takes the place of `e`.
  expect(names(addBackup(five, choice('x')))).toBe('a b c d x');
});

it('suggests another account of the same family that has the main model', () => {
  const one = account('one', 'Claude One');
  const two = account('two', 'Claude Two');
  const other = { models: { default: 'opus', options: [] } };
  const suggested = (instances: ProviderInstance[], chain: ModelSelection[] = []) =>
    suggestTwin(instances, choice('one'), chain)?.instance.instanceId;
  // `Claude X` comes first but offers only `opus`, so the search goes on to the next account.
  expect(suggested([one, account('x', 'Claude X', other), two])).toBe('two');
  expect(suggested([one, two], [choice('two')])).toBeUndefined();
  // The `Gemini` account offers the same model id, but its family differs.
  expect(suggested([one, account('g', 'Gemini')])).toBeUndefined();
  // The account of the main model is itself unavailable, so there is nothing to find a twin for.
  expect(suggested([{ ...one, available: false }, two])).toBeUndefined();
  expect(suggestTwin([one, two], undefined, [])).toBeNull();
});

it('leaves the models of a sponsored bot to its sponsor, until it runs on the user’s own', () => {
  const bot = makeBot('a', { modelSelection: choice('mine') });
  // Nothing is stored about this bot yet, so it is not shared and has no sponsor, even without
  // accounts.
  expect(isSponsored(bot, [])).toBe(false);
  localStorage.setItem(sharedBotsKey, '{"a":{"ownInstanceId":"mine"}}');
  expect(isSponsored(bot, [account('mine')])).toBe(false);
  // The recorded id still matches the selection, but the account is no longer in the list.
  expect(isSponsored(bot, [])).toBe(true);
  // The own account exists, but the bot is set to run on another one.
  expect(isSponsored({ ...bot, modelSelection: choice('sponsor:x') }, [account('mine')])).toBe(
    true,
  );
});
