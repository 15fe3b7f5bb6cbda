/*
 * Tests how models are grouped for selection, how the backup chain changes and which backup is
 * suggested. The chain tests work on plain arrays and compare account ids, so a wrong order or a
 * gap shows up directly in a short string.
 */
import { expect, it } from 'vitest';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { makeInstance as account } from '../testing/makeInstance';
import { addBackup, setBackup, suggestBackup } from './backupChain';
import { groupModelOptions } from './modelChoices';

const choice = (instanceId: string, model = 'sonnet'): ModelSelection => ({ instanceId, model });
const names = (chain: ModelSelection[]) => chain.map((one) => one.instanceId).join(' ');

it('groups models by family in a fixed order without duplicates', () => {
  // The same id twice must give one option, and the first label wins.
  const options = [
    { id: 'sonnet', label: 'Anthropic · Sonnet' },
    { id: 'sonnet', label: 'again' },
  ];
  // Claude comes before Other although its account is listed second. An account with only a
  // default model still offers it, and one with neither a default nor options yields no group.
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

it('keeps at most five backups without gaps', () => {
  const five = ['a', 'b', 'c', 'd', 'e'].map((id) => choice(id));
  const two = five.slice(0, 2);
  expect(names(setBackup(two, 0, null))).toBe('b');
  // Place 1 of an empty chain has nothing before it, so the backup lands at place 0.
  expect(names(setBackup([], 1, choice('x')))).toBe('x');
  expect(names(setBackup(five, 1, choice('x')))).toBe('a x c d e');
  expect(names(addBackup(five.slice(0, 3), choice('x')))).toBe('a b c x');
  // In a full chain the place is min(5, 4) = 4, so "x" replaces "e"; with three entries it is 3,
  // which appends.
  expect(names(addBackup(five, choice('x')))).toBe('a b c d x');
});

it('suggests another account of the same family that has the primary model', () => {
  const one = account('one', 'Claude One');
  const two = account('two', 'Claude Two');
  const other = { models: { default: 'opus', options: [] } };
  const suggested = (instances: ProviderInstance[], chain: ModelSelection[] = []) =>
    suggestBackup(instances, choice('one'), chain)?.instance.instanceId;
  // Account x is of the same family but offers only "opus", so the search goes on to two.
  expect(suggested([one, account('x', 'Claude X', other), two])).toBe('two');
  expect(suggested([one, two], [choice('two')])).toBeUndefined();
  expect(suggested([one, account('g', 'Gemini')])).toBeUndefined();
  // An unavailable main account yields no suggestion, even though two has the model.
  expect(suggested([{ ...one, available: false }, two])).toBeUndefined();
  expect(suggestBackup([one, two], undefined, [])).toBeNull();
});
