/*
 * Calls getModelReadiness on made-up states and compares parts of the result: the check, the
 * labels, the switch target, the kind of access, the hints about practice and providers, and the
 * missing model. The accounts come mostly from the shared test states, and a test usually varies
 * just the list or the selection.
 */
import { expect, it } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { makeInstance } from '../../models/testing/makeInstance';
import { makeBot } from '../../shell/engineState/testEngine';
import { getModelReadiness } from './readModels';
import {
  choice,
  claude,
  free,
  mine,
  own,
  practice,
  type State,
  signedOut,
  stateWith,
} from './testStates';

// A row gives the case, the accounts, the changed engine values and the expected part of the
// result. An empty list alone does not mean that there is no model: while loading, offline or
// after an error, hasNoModel has to stay false.
it.each<[string, ProviderInstance[], Partial<State>, object]>([
  ['one account is ready', [signedOut, claude], {}, { check: 'ready', hasNoModel: false }],
  [
    'no account is ready',
    [signedOut],
    {},
    { check: 'none', hasNoModel: true, needsProvider: true },
  ],
  [
    'only the free pool is ready',
    [free],
    {},
    { check: 'ready', hasNoModel: false, needsProvider: true },
  ],
  [
    'the accounts are still loading',
    [],
    { loading: true },
    { check: 'checking', hasNoModel: false },
  ],
  ['the engine is offline', [], { authPhase: 'offline' }, { check: 'unknown', hasNoModel: false }],
  [
    'the accounts cannot be loaded',
    [],
    { sectionErrors: { instances: 'no' } },
    { check: 'unknown', hasNoModel: false },
  ],
])('reports whether a model is ready when %s', (_, instances, values, expected) => {
  expect(getModelReadiness(stateWith(instances, values))).toMatchObject(expected);
});

it('reports "checking" instead of a missing model until the accounts are loaded', () => {
  // The second argument says that the list has not been loaded, so its emptiness proves nothing.
  expect(getModelReadiness(stateWith([]), false)).toMatchObject({
    check: 'checking',
    hasNoModel: false,
  });
  // A ready account is proof enough, even before the list counts as loaded.
  expect(getModelReadiness(stateWith([claude]), false).check).toBe('ready');
});

it('shows the model, and also the account if there are two of the same provider', () => {
  const labelled = { default: 'm', options: [{ id: 'm', label: 'Sonnet' }] };
  const one = makeInstance('one', 'Claude', { models: labelled });
  const two = makeInstance('two', 'Claude Work', { models: labelled });
  const bot = { instanceId: 'one', model: 'm' };
  const labelsOf = (...args: Parameters<typeof stateWith>) => {
    const { headerLabel, composerLabel } = getModelReadiness(stateWith(...args));
    return [headerLabel, composerLabel];
  };
  expect(labelsOf([one], { bot })).toEqual(['Claude · Sonnet', 'Sonnet']);
  // The selection of the thread goes before that of the bot. Account two has no option called new,
  // so the id itself stands in the label.
  expect(labelsOf([one, two], { bot, thread: { instanceId: 'two', model: 'new' } })).toEqual([
    'Claude Work · new',
    'Claude Work · new',
  ]);
  // The account is ready but nothing is selected, which gives a different header from the next
  // case, where no account is ready.
  expect(labelsOf([one])).toEqual(['No model selected', 'Choose model']);
  expect(labelsOf([signedOut], { bot })).toEqual(['No model connected', 'Choose model']);
});

it('offers to switch only to another connected account of the user', () => {
  const bot = { instanceId: 'claude', model: 'sonnet' };
  const targetOf = (...instances: ProviderInstance[]) =>
    getModelReadiness(stateWith(instances, { bot })).switchTarget?.instanceId;
  // The current account, the signed-out one and the free pool are passed over, which leaves spare.
  expect(targetOf(claude, signedOut, free, makeInstance('spare'))).toBe('spare');
  expect(targetOf(claude, signedOut, free)).toBeUndefined();
});

// The third column is the expected ownAccess. The practice bot gives null although it can answer,
// because practice does not count as access of the user's own.
it.each([
  ['a subscription', claude, 'subscription'],
  ['an own server', makeInstance('mine', 'Mine', { access: 'custom' }), 'custom'],
  ['only the free pool', free, null],
  ['only the practice bot', makeInstance('p', 'P', { driverKind: 'practice' }), null],
  ['an account that is signed out', signedOut, null],
])('reports the kind of access the user has with %s', (_, instance, ownAccess) => {
  const bot = { instanceId: instance.instanceId, model: 'sonnet' };
  expect(getModelReadiness(stateWith([instance], { bot })).ownAccess).toBe(ownAccess);
});

it('uses the model of the sponsor for a shared bot', () => {
  const selectedBot = makeBot('a', { shared: normalizeLease({ provider_label: 'Claude' }) });
  // With no accounts the check gives 'none', yet hasNoModel stays false because the bot is shared.
  // The lease names a provider but no model, so the header falls back to the general sponsor
  // label.
  expect(getModelReadiness(stateWith([], { selectedBot }))).toMatchObject({
    isSponsored: true,
    hasNoModel: false,
    needsProvider: false,
    headerLabel: "Sponsor's model",
    sponsorProvider: 'Provider by Claude',
  });
});

it('reports practice only without an own model, and asks for a provider only without practice', () => {
  const getPracticeHints = (instances: ProviderInstance[], bot: ModelSelection) => {
    const { needsProvider, usesOnlyPractice } = getModelReadiness(stateWith(instances, { bot }));
    return { needsProvider, usesOnlyPractice };
  };
  const practiceModel = choice('practice', 'm');
  const noHints = { needsProvider: false, usesOnlyPractice: false };
  // Practice counts as an account that can answer, so no provider is asked for although the other
  // account is signed out.
  expect(getPracticeHints([practice, signedOut], practiceModel)).toEqual({
    ...noHints,
    usesOnlyPractice: true,
  });
  // Practice is still selected, but own is connected, so practice is no longer all there is.
  expect(getPracticeHints([practice, own], practiceModel)).toEqual(noHints);
  // The selected server is off and practice is not selected, so neither hint applies.
  expect(getPracticeHints([practice, mine], choice('mine', 'm'))).toEqual(noHints);
  expect(getPracticeHints([signedOut], practiceModel)).toEqual({ ...noHints, needsProvider: true });
});

it('names the missing model, with its account and the reason if known', () => {
  const missingOf = (instances: ProviderInstance[], bot: ModelSelection) =>
    getModelReadiness(stateWith(instances, { bot })).missing;
  // Practice is in the list to make the check 'ready'; without a ready account, missing would be
  // null whatever the selection.
  expect(missingOf([mine, practice], choice('mine', 'm'))).toEqual({
    name: 'm',
    account: { instanceId: 'mine', name: 'Mine', reason: 'Off.' },
  });
  // The account is not in the list, so there is neither an account nor a reason to report.
  expect(missingOf([practice], choice('gone', 'm'))).toEqual({ name: 'm' });
  expect(missingOf([own], choice('own', 'm'))).toBeNull();
});
