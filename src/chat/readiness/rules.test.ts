/*
 * Checks the rules that decide which model a bot can answer with: readiness, repair of a broken
 * selection, quota notices, practice-only use and the move to an own model. Most cases build a
 * plain state with stateWith, hand it to one rule and compare the result, so no engine is started.
 * The quota filter remembers earlier calls, so its cases create a fresh filter and depend on the
 * order of their calls.
 */
import { expect, it } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import type { ModelOption, ProviderInstance } from '../../engine/records/providerTypes';
import type { ModelSelection } from '../../engine/records/types';
import { makeInstance } from '../../models/testing/makeInstance';
import { makeBot, makeMessage, makeThread } from '../../shell/engineState/testEngine';
import { allBotsUsePractice } from './allBotsUsePractice';
import { isMoveToOwnModel } from './isMoveToOwnModel';
import { findModelRepair, getRepairKey } from './modelRepair';
import { createQuotaNoticeFilter, findQuotaNotice } from './quotaNotice';
import { getModelReadiness, type ModelSources } from './readModels';

/**
 * Made with the defaults of makeInstance. The cases below rely on these to mean a signed-in
 * account that counts as a subscription.
 */
const claude = makeInstance('claude', 'Claude');
const signedOut = makeInstance('codex', 'Codex', { authenticated: false });
/**
 * A free pool can answer, so the check is 'ready', but it is no account of the user: needsProvider
 * stays true and ownAccess stays null.
 */
const free = makeInstance('pool', 'Pool', { freeFallback: true });

interface State extends ModelSources {
  selection: { botId: string; threadId: string };
}

/**
 * The remaining values are spread last, so a case can replace any default. If it passes a whole
 * selectedBot, the bot argument has no effect.
 */
function stateWith(
  instances: ProviderInstance[],
  {
    bot,
    thread,
    ...values
  }: Partial<State> & { bot?: ModelSelection; thread?: ModelSelection } = {},
): State {
  // The open thread a-2 is not the main thread a-main, so the threadId of a repair shows which of
  // the two it is meant for.
  return {
    authPhase: 'connected',
    loading: false,
    instances,
    sectionErrors: {},
    selectedBot: makeBot('a', { modelSelection: bot }),
    selectedTask: makeThread('a-2', { modelSelection: thread }),
    selection: { botId: 'a', threadId: 'a-2' },
    ...values,
  };
}

// Each row gives a title, the accounts, the values that replace the defaults and the expected part
// of the result. A missing model is reported only if the account list is known: loading gives
// 'checking', and an offline engine or a failed list gives 'unknown', although the list is empty
// in all three.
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

it('detects from the bots alone that only the practice model is in use', () => {
  const practiceBot = makeBot('a', { modelSelection: { instanceId: 'practice', model: 'm' } });
  const other = makeBot('b', { modelSelection: { instanceId: 'claude', model: 'm' } });
  // Has the same claude selection as the other bot, so only the shared record can explain a
  // different result.
  const sharedBot = { ...other, shared: normalizeLease({}) };
  const isPracticeOnly = (
    selectedBot: typeof sharedBot | typeof other,
    ...bots: (typeof other)[]
  ) => allBotsUsePractice({ selectedBot, bots: [selectedBot, ...bots] });
  // The shared bot is disregarded, which leaves only the practice bot. With an ordinary bot on
  // claude the answer turns false.
  expect(isPracticeOnly(practiceBot, sharedBot)).toBe(true);
  expect(isPracticeOnly(practiceBot, other)).toBe(false);
  // A selected shared bot gives false, even though the remaining bot uses practice.
  expect(isPracticeOnly(sharedBot, practiceBot)).toBe(false);
});

it('reports "checking" instead of a missing model until the accounts are loaded', () => {
  // The second argument says that the accounts are not loaded yet. Without it, the same empty list
  // would count as having no model.
  expect(getModelReadiness(stateWith([]), false)).toMatchObject({
    check: 'checking',
    hasNoModel: false,
  });
  // An account that is ready settles the question even before loading has finished.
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
  // The selection of the thread wins over that of the bot. The model 'new' is not among the
  // options, so its id stands in for a label, and with two Claude accounts the composer label
  // needs the account name too.
  expect(labelsOf([one, two], { bot, thread: { instanceId: 'two', model: 'new' } })).toEqual([
    'Claude Work · new',
    'Claude Work · new',
  ]);
  expect(labelsOf([one])).toEqual(['No model selected', 'Choose model']);
  // Here the bot has a selection but no account is ready, which gives a different header from a
  // bot without a selection.
  expect(labelsOf([signedOut], { bot })).toEqual(['No model connected', 'Choose model']);
});

it('offers to switch only to another connected account of the user', () => {
  const bot = { instanceId: 'claude', model: 'sonnet' };
  const targetOf = (...instances: ProviderInstance[]) =>
    getModelReadiness(stateWith(instances, { bot })).switchTarget?.instanceId;
  // The account in use, the signed-out one and the free pool are passed over, so only the last one
  // is left to offer.
  expect(targetOf(claude, signedOut, free, makeInstance('spare'))).toBe('spare');
  expect(targetOf(claude, signedOut, free)).toBeUndefined();
});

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
  // Replaces the default bot through the spread in stateWith. The empty account list would
  // normally mean that a provider is needed, but the shared record takes precedence.
  const selectedBot = makeBot('a', { shared: normalizeLease({ provider_label: 'Claude' }) });
  expect(getModelReadiness(stateWith([], { selectedBot }))).toMatchObject({
    isSponsored: true,
    hasNoModel: false,
    needsProvider: false,
    headerLabel: "Sponsor's model",
    sponsorProvider: 'Provider by Claude',
  });
});

const option = (values: Partial<ModelOption>) => ({ id: 'm', label: 'M', ...values });
/**
 * The default 'gone' is not among the options, so a repair cannot use it and has to take the first
 * option, 'm'.
 */
const own = makeInstance('own', 'Own', {
  models: { default: 'gone', options: [option({ efforts: ['low'] }), option({ id: 'n' })] },
});
const choice = (instanceId: string, model: string, values: Partial<ModelSelection> = {}) => ({
  instanceId,
  model,
  ...values,
});

// An expected null means that no repair is needed. A replaced model loses its effort level: 'old'
// with 'low' becomes plain 'm', although 'm' supports 'low'.
it.each<[string, ModelSelection | undefined, ModelSelection | null]>([
  ['a valid selection stays', choice('own', 'm', { effort: 'low' }), null],
  ['a missing model is replaced', choice('own', 'old', { effort: 'low' }), choice('own', 'm')],
  ['a missing effort level is removed', choice('own', 'm', { effort: 'high' }), choice('own', 'm')],
  ['a signed-out account is replaced', choice('codex', 'x'), choice('own', 'm')],
  ['a missing account is replaced', choice('nowhere', 'm', { effort: 'low' }), choice('own', 'm')],
  ['a missing selection is filled', undefined, choice('own', 'm')],
])('repairs the selected model: %s', (_, bot, expected) => {
  // The free pool and the signed-out account come before the own one, so a repair that simply took
  // the first account would fail here.
  const repair = findModelRepair(stateWith([free, signedOut, own], { bot }), 'ok');
  // toEqual ignores properties that are undefined, so a repair with an undefined effort would
  // match as well.
  expect(repair?.selection ?? null).toEqual(expected);
});

/**
 * This account exists but cannot answer, which is a different case from one that is signed out or
 * not in the list.
 */
const mine = makeInstance('mine', 'Mine', { access: 'custom', available: false, reason: 'Off.' });
const practice = makeInstance('practice', 'Practice', { driverKind: 'practice' });

it('keeps the model of a server that is switched off, and never falls back to practice', () => {
  const repairOf = (instances: ProviderInstance[], bot: ModelSelection) =>
    findModelRepair(stateWith(instances, { bot }), 'ok');
  // The selection is kept although another account is ready.
  expect(repairOf([mine, own], choice('mine', 'm'))).toBeNull();
  // Practice is the only account left that could answer, so no repair is offered, whether the
  // selected account is signed out or unknown.
  expect(repairOf([signedOut, practice], choice('codex', 'm'))).toBeNull();
  expect(repairOf([practice], choice('gone', 'm'))).toBeNull();
});

it('reports practice only without an own model, and asks for a provider only without practice', () => {
  const getPracticeHints = (instances: ProviderInstance[], bot: ModelSelection) => {
    const { needsProvider, usesOnlyPractice } = getModelReadiness(stateWith(instances, { bot }));
    return { needsProvider, usesOnlyPractice };
  };
  const practiceModel = choice('practice', 'm');
  const noHints = { needsProvider: false, usesOnlyPractice: false };
  // The signed-out account does not count as an own model, so the practice hint appears.
  expect(getPracticeHints([practice, signedOut], practiceModel)).toEqual({
    ...noHints,
    usesOnlyPractice: true,
  });
  // One ready account is enough to drop the practice hint, even while the bot still selects
  // practice.
  expect(getPracticeHints([practice, own], practiceModel)).toEqual(noHints);
  expect(getPracticeHints([practice, mine], choice('mine', 'm'))).toEqual(noHints);
  // The bot selects practice, but no practice account is in the list, so the hint asks for a
  // provider instead.
  expect(getPracticeHints([signedOut], practiceModel)).toEqual({ ...noHints, needsProvider: true });
});

it('prefers a real model to practice for a bot without a selected model', () => {
  // Practice comes first in the list, so the result shows that the order does not decide between
  // it and a real account.
  expect(findModelRepair(stateWith([practice, own]), 'ok')?.selection).toEqual(choice('own', 'm'));
});

it('names the missing model, with its account and the reason if known', () => {
  const missingOf = (instances: ProviderInstance[], bot: ModelSelection) =>
    getModelReadiness(stateWith(instances, { bot })).missing;
  expect(missingOf([mine, practice], choice('mine', 'm'))).toEqual({
    name: 'm',
    account: { instanceId: 'mine', name: 'Mine', reason: 'Off.' },
  });
  // The account 'gone' is not in the list, so there is no name or reason to report, only the model
  // id.
  expect(missingOf([practice], choice('gone', 'm'))).toEqual({ name: 'm' });
  expect(missingOf([own], choice('own', 'm'))).toBeNull();
});

it('repairs the model of the thread if it has its own, otherwise of the main thread', () => {
  const broken = choice('own', 'old');
  const repairOf = (values: Parameters<typeof stateWith>[1]) =>
    findModelRepair(stateWith([own], values), 'ok');
  // The thread a-2 is open but has no selection of its own, so the repair goes to the main thread.
  expect(repairOf({ bot: broken })?.threadId).toBe('a-main');
  const ofThread = repairOf({ bot: choice('own', 'm'), thread: broken });
  expect(ofThread?.threadId).toBe('a-2');
  // The key is made of the bot, the thread and the replacement: it contains 'm', not the broken
  // 'old'. The last two places are empty because the replacement sets only an account and a model.
  // The tracker uses this key to try a repair once.
  expect(ofThread && getRepairKey(ofThread)).toBe('a:a-2:own:m::');
});

it('replaces an unknown account only after the leases were loaded', () => {
  // This account is missing from the list, but a lease may still explain it, so only 'ok' allows a
  // replacement. Even 'failed' is not enough for an unknown account.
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

const quota = 'Error: usage limit reached, try again in 5 minutes';

it('finds the latest quota error since the last question', () => {
  const user = makeMessage('u', 1, { role: 'user', text: 'Hi' });
  const notice = makeMessage('n', 2, { text: quota });
  const step = makeMessage('s', 3, { kind: 'activity', activity: { name: quota, failed: true } });
  const keyOf = (...args: Parameters<typeof findQuotaNotice>) => findQuotaNotice(...args)?.key;
  expect(keyOf([user, notice], null)).toBe('msg:n');
  // A failed activity counts through its name, and the later of the two notices wins.
  expect(keyOf([user, notice, step], null)).toBe('msg:s');
  // A question asked after the error makes the error outdated.
  expect(keyOf([notice, user], null)).toBeUndefined();
  // The text only quotes the error after other words, so it is not taken for a notice.
  expect(keyOf([user, makeMessage('t', 2, { text: `On limits: ${quota}` })], null)).toBeUndefined();
  // A refused message has no id, so the key is built from the error text. The same error therefore
  // gives the same key again.
  expect(keyOf([], quota)).toBe(`send:${quota}`);
  expect(keyOf([], 'Error: you are signed out')).toBeUndefined();
});

it('shows a quota notice only for its model, and never again after it was dismissed', () => {
  const memory = createQuotaNoticeFilter();
  const isShown = (key: string, model: string) =>
    memory.filter({ key, text: quota }, model) !== null;
  // The first call ties the key to claude/opus. The notice is hidden for another model and returns
  // when that model is selected again.
  expect(isShown('a', 'claude/opus')).toBe(true);
  expect(isShown('a', 'codex/gpt')).toBe(false);
  expect(isShown('a', 'claude/opus')).toBe(true);
  memory.dismiss('a');
  expect(isShown('b', 'claude/opus')).toBe(true);
  memory.dismiss('b');
  // Dismissing the second notice must not bring the first one back.
  expect([isShown('a', 'claude/opus'), isShown('b', 'claude/opus')]).toEqual([false, false]);
});

it('shows a dismissed quota error again when another message is refused', () => {
  const memory = createQuotaNoticeFilter();
  const refusal = { key: `send:${quota}`, text: quota };
  memory.filter(refusal, 'claude/opus');
  memory.dismiss(refusal.key);
  expect(memory.filter(refusal, 'claude/opus')).toBeNull();
  // A null notice means that the error is gone, and the filter then forgets the dismissal. Without
  // this step a new refusal with the same text, and so the same key, would stay hidden.
  memory.filter(null, 'claude/opus');
  // The notice is now tied to the model in use at the second refusal, and the same object is
  // handed back.
  expect(memory.filter(refusal, 'codex/gpt')).toBe(refusal);
});

it.each([
  [{ from: 'sponsor:x', to: 'own', wantsOwnModel: true }, true],
  [{ from: 'sponsor:x', to: 'own', wantsOwnModel: false }, false],
  [{ from: 'claude', to: 'own', wantsOwnModel: false }, true],
  [{ from: 'claude', to: 'sponsor:x', wantsOwnModel: true }, false],
  [{ from: 'claude', to: 'unknown', wantsOwnModel: true }, false],
])('detects in %j a switch to an own model: %s', (move, expected) => {
  // Leaving the sponsor's account counts only with wantsOwnModel, while leaving 'claude', already
  // the own account, counts without it. Moving to the sponsor or to an account outside the list
  // never counts, even with the wish set.
  const shared = { sponsorInstanceId: 'sponsor:x', ownInstanceId: 'claude' };
  const record = { ...shared, sponsor: null, provider: null, modelLabel: null };
  expect(isMoveToOwnModel({ shared: record, instances: [claude, own], ...move })).toBe(expected);
});
