// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';
import { leasesCheck } from '../../sharing/leasesCheck';
import { makeBot } from '../../shell/engineState/testEngine';
import type { EngineState } from '../../shell/engineState/types';
import { makeInstance } from '../testing/makeInstance';
import { applyConnectedProvider } from './applyConnectedProvider';

// The lease state is shared by the tests, and one of them sets it to "unknown". Without this
// reset, a bot whose provider is not in the list would no longer be moved in later tests.
beforeEach(() => leasesCheck.set({ state: 'ok' }));

/**
 * Only the instanceId affects whether a bot is moved; the model name is filler.
 */
const on = (instanceId: string) => ({ modelSelection: { instanceId, model: 'm' } });
const ready = makeInstance('new', 'New');
const broken = makeInstance('old', 'Old', { available: false });

/** Connects the provider "New" while the first of these bots is open. */
async function connect(
  bots: Bot[],
  instances: ProviderInstance[] = [ready, broken],
  { saves = true, isNew = true } = {},
) {
  const saveModel = vi.fn(async () => saves);
  const setNotice = vi.fn();
  // The fake has just the members that applyConnectedProvider uses, hence the cast. The first bot
  // passed in counts as the open one.
  const engine = {
    get: () => ({ bots, selection: { botId: bots[0]?.id } }),
    refreshInstances: async () => instances,
    saveModel,
    setNotice,
  } as unknown as EngineState;
  // "Label" differs from the display name "New", so the expected texts show which of the two a
  // notice used.
  await applyConnectedProvider(engine, 'new', 'Label', isNew);
  return {
    moved: saveModel.mock.calls.map(([id]: unknown[]) => id),
    said: setNotice.mock.lastCall?.[0],
  };
}

it('switches the open and the default bot to the new provider, each once', async () => {
  // Bot a is open and on a provider that is not ready. Bot b has the same problem but is neither
  // open nor the default, so it stays. Bot c is the default, and its provider is missing from the
  // list, which counts as unavailable because the leases are known.
  const bots = [
    makeBot('a', on('old')),
    makeBot('b', on('old')),
    makeBot('c', { ...on('gone'), isDefault: true }),
  ];
  expect(await connect(bots)).toEqual({
    moved: ['a', 'c'],
    said: 'New connected · bots switched to sonnet',
  });
  // The same bot is both open and the default. The candidates form a set, so it is saved once and
  // the notice uses the singular.
  const one = makeBot('a', { ...on('old'), isDefault: true });
  expect(await connect([one])).toEqual({
    moved: ['a'],
    said: 'New connected · bot switched to sonnet',
  });
});

it('switches a practice bot only to a newly connected provider', async () => {
  const practice = makeInstance('practice', 'Practice', { driverKind: 'practice' });
  const bots = [makeBot('a', on('practice'))];
  expect((await connect(bots, [ready, practice])).moved).toEqual(['a']);
  // `isNew` is false if the provider was already available before. The bot then stays on the
  // practice model.
  expect((await connect(bots, [ready, practice], { isNew: false })).moved).toEqual([]);
});

it.each([
  ['whose current model works', makeBot('a', on('new'))],
  ['that uses the default model', makeBot('a')],
  ['that is shared by another user', makeBot('a', { ...on('old'), shared: normalizeLease({}) })],
])('does not switch a bot %s', async (_, bot) => {
  // No switch is even attempted in these cases, so the notice only confirms the connection and
  // does not ask for a manual choice.
  expect(await connect([bot])).toEqual({ moved: [], said: 'New connected' });
});

it('does not switch a bot on a possibly shared account before the leases are known', async () => {
  leasesCheck.set({ state: 'unknown' });
  // The provider "sponsor:1" is not in the list, so it could belong to a lent bot, and the unknown
  // lease state forbids the move.
  expect((await connect([makeBot('a', on('sponsor:1')), makeBot('b')])).moved).toEqual([]);
  // The provider "old" is in the list, so its own readiness settles the matter and the leases are
  // not consulted.
  expect((await connect([makeBot('a', on('old'))])).moved).toEqual(['a']);
});

// The rows stop at successive stages: the new provider is absent from the list, its default model
// is blank after trimming, and the save returns false after one attempt.
it.each([
  [[broken], true, /^Label: sign-in finished, but the engine has not confirmed/],
  [
    [makeInstance('new', 'New', { models: { default: ' ', options: [] } })],
    true,
    /no default model/,
  ],
  [[ready, broken], false, /the model was not switched/],
])('reports why the model was not switched', async (instances, saves, text) => {
  expect((await connect([makeBot('a', on('old'))], instances, { saves })).said).toMatch(text);
});
