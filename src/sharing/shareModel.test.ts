/*
 * Checks which account and model are offered to the guests of a shared bot, and with what limits.
 * The fixtures are accounts that share one list of two models, `small` (the default) and `big`, so
 * the expected results differ only by account state and by what the bot or the owner selects. The
 * table covers `resolveShareModel` without a pick by the owner, and the later tests cover picks,
 * allowed models and reasoning efforts.
 */
import { expect, it } from 'vitest';
import type { ModelOption, ProviderInstance } from '../engine/records/providerTypes';
import { makeInstance } from '../models/testing/makeInstance';
import { pickSponsorModel, resolveShareModel } from './shareModel';

const options: ModelOption[] = [
  { id: 'small', label: 'Small', efforts: ['low', 'high'] },
  { id: 'big', label: 'Big', variants: [{ id: 'thinking', label: 'Thinking' }] },
];
const account = (id: string, values: Partial<ProviderInstance> = {}) =>
  makeInstance(id, id, { models: { default: 'small', options }, ...values });
const pool = account('free', { freeFallback: true });
const [mine, other] = [account('mine'), account('other')];
/**
 * Has the same id as `mine`, so a bot on `mine` still finds its account, but one that is signed
 * out.
 */
const signedOut = account('mine', { authenticated: false });
const botOn = (instanceId: string, model = 'big', variant?: string) => ({
  modelSelection: { instanceId, model, ...(variant && { variant }) },
});

// The columns are the title, the bot, the accounts, and the expected source, account id and model
// id. Several rows list another account first, to show that the position does not decide.
it.each([
  ["its owner's account", botOn('mine'), [pool, other, mine], 'bot', 'mine', 'big'],
  [
    'the free pool, which cannot be shared',
    botOn('free'),
    [pool, mine],
    'bot_pool',
    'mine',
    'small',
  ],
  [
    'an account that is signed out',
    botOn('mine'),
    [other, signedOut],
    'bot_unverified',
    'mine',
    'big',
  ],
  [
    'a model that is missing in the list of its account',
    botOn('mine', 'x/gpt-4o'),
    [mine],
    'bot',
    'mine',
    'x/gpt-4o',
  ],
  [
    'an account shared by another user',
    botOn('sponsor:ada'),
    [pool, other],
    'fallback',
    'other',
    'small',
  ],
  ['no selected model', null, [mine], 'fallback', 'mine', 'small'],
])(
  'selects the model to share for a bot with %s',
  (_, bot, instances, source, instanceId, modelId) => {
    const found = resolveShareModel({ bot, instances });
    expect(found).toMatchObject({ source, choice: { instanceId, modelId } });
    // The account cannot be checked here, so no reasoning efforts may be promised to guests.
    if (found.source === 'bot_unverified') expect(found.choice?.allowedEfforts).toEqual([]);
  },
);

it('offers no model to share without a usable account', () => {
  // The pool is filtered out and the other account is signed out, so no candidate remains.
  expect(resolveShareModel({ bot: null, instances: [pool, signedOut] })).toMatchObject({
    choice: null,
    source: null,
  });
});

it('uses the model the owner picks, and keeps the variant only for the model of the bot', () => {
  const bot = botOn('mine', 'big', 'thinking');
  const pick = (instanceId: string, modelId: string) =>
    resolveShareModel({ bot, instances: [mine, other], instanceId, modelId });
  // Both accounts list `big`, so this shows that the same model on another account does not keep
  // the variant.
  expect(pick('other', 'big')).toMatchObject({ source: 'picked', choice: { instanceId: 'other' } });
  expect(pick('other', 'big').variant).toBeUndefined();
  // Picking exactly what the bot uses counts as `bot`, not as `picked`.
  expect(pick('mine', 'big')).toMatchObject({ source: 'bot', variant: 'thinking' });
});

it('lets guests change the model only if the owner allows it', () => {
  const allowed = (allowAll?: boolean) =>
    pickSponsorModel({ instances: [mine], modelId: 'big', allowAll })?.allowedModels.map(
      ({ id }) => id,
    );
  // The selected model moves to the front, although the account lists `small` first.
  expect(allowed()).toEqual(['big', 'small']);
  expect(allowed(false)).toEqual(['big']);
});

it('includes reasoning efforts for a plain model, but not for one with variants', () => {
  const efforts = (modelId: string) =>
    pickSponsorModel({ instances: [mine], modelId })?.allowedEfforts;
  expect(efforts('small')).toEqual(['low', 'high']);
  expect(efforts('big')).toEqual([]);
});
