/*
 * Tests how the engine judges the key of a model provider when it is added, checked or refused in
 * a conversation, and what remains after a sign-out. Each test starts with a new engine and a
 * model server that accepts the key `right`. Assigning `model.key` changes what the server
 * accepts, not what the engine has stored. `add` connects the server, `use` selects it for the
 * main bot, `act` runs an action on it, and `stateOf` reads the state that the tests compare.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import { TestModel } from './testModel';
import { TestServer } from './testServer';

interface Instance {
  instanceId: string;
  snapshot: { state: string; missing?: boolean; reason?: string };
}

let tolva: TestEngine;
let model: TestModel;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  model.key = 'right';
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const add = (key?: string, displayName = 'Mine') =>
  tolva.call<{ instanceId: string; code: string }>('POST', '/api/instances/openai-compat', {
    displayName,
    url: model.url,
    key,
  });
const act = (id: string, action: string) =>
  tolva.call('POST', `/api/instances/${id}/${action}`, {});
const stateOf = async (id: string) => {
  const { body } = await tolva.call<{ instances: Instance[] }>('GET', '/api/instances?fresh=1');
  // The result is undefined if no instance has this id, which the last test relies on.
  return body.instances.find(({ instanceId }) => instanceId === id)?.snapshot;
};
/** Makes the main bot use a model of this provider. */
async function use(instanceId: string): Promise<void> {
  const { id } = await tolva.mainBot();
  const modelSelection = { instanceId, model: 'small' };
  await tolva.call('PATCH', `/api/bots/${id}`, { modelSelection });
}

test('a server with a public list of models is added only with the right key', async () => {
  expect(await add('wrong')).toMatchObject({ status: 400, body: { code: 'key_refused' } });
  expect(await add()).toMatchObject({ status: 400, body: { code: 'key_missing' } });
  expect((await add('right')).status).toBe(201);
});

test('a key refused in a conversation is shown as invalid until it works or is replaced', async () => {
  const { instanceId } = (await add('right')).body;
  await use(instanceId);
  // The engine still has `right` stored, so the next turn is refused.
  model.key = 'changed';
  expect((await tolva.ask('Anybody?')).text).toMatch(/does not accept the key/);
  const refused = { state: 'unavailable', reason: expect.stringMatching(/enter the key again/) };
  expect(await stateOf(instanceId)).toMatchObject(refused);
  expect(await act(instanceId, 'check')).toMatchObject({ body: { code: 'key_refused' } });
  // A failed check must not clear the refusal.
  expect(await stateOf(instanceId)).toMatchObject(refused);

  const change = { apiKey: 'changed' };
  expect((await tolva.call('PATCH', `/api/instances/${instanceId}`, change)).status).toBe(200);
  expect(await stateOf(instanceId)).toMatchObject({ state: 'available' });

  // Here the stored key stays the same: the server refuses it for one turn and then accepts it
  // again. The successful answer alone must clear the refusal.
  model.key = 'away';
  await tolva.ask('Still there?');
  model.key = 'changed';
  model.replies = [{ text: 'Here again.' }];
  expect((await tolva.ask('And now?')).text).toBe('Here again.');
  expect(await stateOf(instanceId)).toMatchObject({ state: 'available' });
});

test('checks the key itself if a provider shows its models without one', async () => {
  let isValid = true;
  // The list at `/models` is available in any case, so only a request to another path can notice
  // that the key is invalid.
  const maker = await TestServer.start(({ path }) =>
    path === '/models' || isValid ? { data: [{ id: 'small' }] } : 401,
  );
  // The address for tests is passed when an engine starts, so the one from beforeEach is replaced.
  // The afterEach hook removes the new one.
  await tolva.remove();
  tolva = await TestEngine.start({ testProviderUrl: maker.url });
  await tolva.call('PUT', '/api/config', { openrouter: { key: 'k' } });
  expect((await act('openrouter', 'check')).status).toBe(200);
  isValid = false;
  expect(await act('openrouter', 'check')).toMatchObject({ body: { code: 'key_refused' } });
  expect(await stateOf('openrouter')).toMatchObject({ reason: expect.stringMatching(/a new one/) });
  isValid = true;
  await act('openrouter', 'check');
  expect(await stateOf('openrouter')).toMatchObject({ state: 'available' });
  await maker.stop();
});

test('a disconnected server keeps its place in the settings of its bots, but not its key', async () => {
  const { instanceId } = (await add('right')).body;
  await act(instanceId, 'auth/sign-out');
  // No bot uses the server yet, so it disappears completely. After `use` below, it stays in the
  // list as missing.
  expect(await stateOf(instanceId)).toBeUndefined();

  await add('right');
  // The old id still fits, because adding the same address again gives the same instance.
  await use(instanceId);
  await act(instanceId, 'auth/sign-out');
  expect(await stateOf(instanceId)).toMatchObject({ state: 'unavailable', missing: true });
  // Emptied so that the check further down proves that neither the turn nor the action sent a key
  // after the sign-out.
  model.keys.length = 0;
  expect((await tolva.ask('Anybody?')).text).toMatch(/“small” is not connected/);
  expect((await act(instanceId, 'check')).status).toBe(409);
  expect(model.keys).toEqual([]);

  // A server is recognized by its address, not by its name.
  expect((await add('right', 'Cellar')).body.instanceId).toBe(instanceId);
  model.replies = [{ text: 'Back again.' }];
  // The bot answers without another call of `use`, since its selection still names the same
  // instance.
  expect((await tolva.ask('And now?')).text).toBe('Back again.');
});
