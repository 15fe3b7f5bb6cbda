/*
 * Feeds findModelRepair with small lists of accounts and checks which selection it proposes, when
 * it leaves the old one alone, which thread it repairs and how the lease check holds it back.
 */
import { expect, it } from 'vitest';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { findModelRepair, getRepairKey } from './modelRepair';
import { choice, free, mine, own, practice, signedOut, stateWith } from './testStates';

// A row gives the case, the bot's selection and the expected one, where null means no repair. The
// free account comes first in the list, yet own is chosen, because connected providers go before
// other ready accounts.
it.each<[string, ModelSelection | undefined, ModelSelection | null]>([
  ['a valid selection stays', choice('own', 'm', { effort: 'low' }), null],
  ['a missing model is replaced', choice('own', 'old', { effort: 'low' }), choice('own', 'm')],
  ['a missing effort level is removed', choice('own', 'm', { effort: 'high' }), choice('own', 'm')],
  ['a signed-out account is replaced', choice('codex', 'x'), choice('own', 'm')],
  ['a missing account is replaced', choice('nowhere', 'm', { effort: 'low' }), choice('own', 'm')],
  ['a missing selection is filled', undefined, choice('own', 'm')],
])('repairs the selected model: %s', (_, bot, expected) => {
  const repair = findModelRepair(stateWith([free, signedOut, own], { bot }), 'ok');
  expect(repair?.selection ?? null).toEqual(expected);
});

it('keeps the model of a server that is switched off, and never falls back to practice', () => {
  const repairOf = (instances: ProviderInstance[], bot: ModelSelection) =>
    findModelRepair(stateWith(instances, { bot }), 'ok');
  // A custom account that is not ready blocks the repair, although own could answer.
  expect(repairOf([mine, own], choice('mine', 'm'))).toBeNull();
  // An old selection exists, so practice is filtered out here and in the next case, and no target
  // is left.
  expect(repairOf([signedOut, practice], choice('codex', 'm'))).toBeNull();
  expect(repairOf([practice], choice('gone', 'm'))).toBeNull();
});

it('prefers a real model to practice for a bot without a selected model', () => {
  // Without an old selection practice stays among the candidates, but own wins as a connected
  // provider.
  expect(findModelRepair(stateWith([practice, own]), 'ok')?.selection).toEqual(choice('own', 'm'));
});

it('repairs the model of the thread if it has its own, otherwise of the main thread', () => {
  const broken = choice('own', 'old');
  const repairOf = (values: Parameters<typeof stateWith>[1]) =>
    findModelRepair(stateWith([own], values), 'ok');
  expect(repairOf({ bot: broken })?.threadId).toBe('a-main');
  const ofThread = repairOf({ bot: choice('own', 'm'), thread: broken });
  expect(ofThread?.threadId).toBe('a-2');
  // The key ends in two empty parts, because the proposal has neither effort nor variant.
  expect(ofThread && getRepairKey(ofThread)).toBe('a:a-2:own:m::');
});

it('replaces an unknown account only after the leases were loaded', () => {
  // The account is not in the list. Until the leases are loaded it may still turn up, so just 'ok'
  // permits a replacement.
  const state = stateWith([own], { bot: choice('sponsor:x', 'm') });
  const isRepaired = (leases: Parameters<typeof findModelRepair>[1]) =>
    findModelRepair(state, leases) !== null;
  expect([isRepaired('unknown'), isRepaired('pending'), isRepaired('failed')]).toEqual([
    false,
    false,
    false,
  ]);
  expect(isRepaired('ok')).toBe(true);
});
