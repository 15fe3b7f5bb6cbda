/*
 * Runs the engine through its HTTP API against small model servers and checks how providers are
 * added, changed, removed and used by bots. Each test starts with a fresh engine, and `afterEach`
 * stops the servers collected in `servers`. A test that needs other start options removes or stops
 * that engine and assigns a new one to `tolva`. The helpers read `tolva` at the time of each call,
 * so they and the cleanup follow the replacement. What was sent to a provider is read from the
 * requests its server has recorded.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import { type RecordedRequest, TestServer } from './testServer';

interface Instance {
  instanceId: string;
  url?: string;
  snapshot: { state: string; reason?: string };
  models: { default: string; options: { id: string; contextWindow?: number }[] };
  customHeaders?: { headers: object[] };
}

let tolva: TestEngine;
let servers: TestServer[] = [];

beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(async () => {
  await Promise.all([tolva.remove(), ...servers.map((server) => server.stop())]);
  servers = [];
});

/** Starts a server with two models. With `key`, it accepts only requests with this key. */
async function serve(key?: string): Promise<TestServer> {
  // Only the model list checks the key. Its first entry, `small`, is what the tests below expect
  // as the default model.
  const answer = ({ path, headers }: RecordedRequest) => {
    if (!path.endsWith('/models')) return undefined;
    const isKnown = !key || headers.authorization === `Bearer ${key}`;
    return isKnown ? { data: [{ id: 'small' }, { id: 'large' }] } : 401;
  };
  const server = await TestServer.start(answer);
  servers.push(server);
  return server;
}

/**
 * Adds a server through the API and returns the ID that the engine chose. The key is also sent to
 * servers that check none, so tests can look for `k-1` where it must not appear.
 */
async function add(server: TestServer, key = 'k-1'): Promise<string> {
  const body = { displayName: 'Mine', url: `${server.url}/v1`, key };
  const { body: added } = await tolva.call('POST', '/api/instances/openai-compat', body);
  return String(added.instanceId);
}

const change = (id: string, fields: object) =>
  tolva.call<{ instances: Instance[] }>('PATCH', `/api/instances/${id}`, fields);
const list = async (query = '') =>
  (await tolva.call<{ instances: Instance[] }>('GET', `/api/instances${query}`)).body.instances;
/**
 * The cast hides a missing instance: `find` then returns undefined, and the test fails where it
 * reads the result.
 */
const find = async (id: string) =>
  (await list()).find(({ instanceId }) => instanceId === id) as Instance;
const header = (name: string, more: object) => ({ name, required: true, secret: true, ...more });

test('an API key and secret headers are not sent after the server address changes', async () => {
  const [first, second] = await Promise.all([serve('k-1'), serve()]);
  const id = await add(first);
  const headers = [
    header('X-Token', { value: 'h-1' }),
    { name: 'X-Team', value: 'a', secret: false },
  ];
  await change(id, { customHeaders: { enabled: true, headers } });
  // The two servers differ in origin, so the stored key and the secret `X-Token` are left out
  // before the new address is even tried. `X-Team` is not secret and moves along. `second` accepts
  // requests without a key, so the change succeeds.
  await change(id, { url: `${second.url}/v1` });
  // Sends requests from the stored state too, so the loop below covers both the trial before
  // saving and the use after it.
  await tolva.call('POST', `/api/instances/${id}/check`, {});
  expect(second.requests.length).toBeGreaterThan(0);
  for (const { headers: sent } of second.requests) {
    expect(sent).toMatchObject({ 'x-team': 'a' });
    expect(JSON.stringify(sent)).not.toMatch(/k-1|h-1/);
  }
  // The key was deleted with the change of the address, so going back needs it again. A wrong key
  // changes nothing.
  const wrong = await change(id, { url: `${first.url}/v1`, apiKey: 'k-2' });
  expect(wrong).toMatchObject({ status: 400, body: { code: 'key_refused' } });
  expect((await find(id)).url).toBe(`${second.url}/v1`);
  // Only the right key lets the server move back, since `first` answers 401 to anything else.
  expect((await change(id, { url: `${first.url}/v1`, apiKey: 'k-1' })).status).toBe(200);
});

// A header cannot contain these letters, so the key is percent-encoded first: `нет` is sent as
// `Bearer %D0%BD%D0%B5%D1%82`.
test('a server without a key accepts any word as its key, in any language', async () => {
  const server = await serve();
  const { snapshot, models } = await find(await add(server, 'нет'));
  expect([snapshot.state, models.options.length]).toEqual(['available', 2]);
});

test('a secret header can be kept, replaced and deleted, and is never returned', async () => {
  const server = await serve();
  const id = await add(server);
  // Each save replaces the whole list of headers. A secret header that is not in the list loses
  // its stored value.
  const save = (...headers: object[]) => change(id, { customHeaders: { enabled: true, headers } });
  const sent = async () => {
    await tolva.call('POST', `/api/instances/${id}/check`, {});
    // Earlier requests carry older headers, so only the latest one shows the current state.
    return server.requests.findLast(({ path }) => path.endsWith('/models'))?.headers;
  };
  await save(header('X-One', { value: 'one-1' }), header('X-Two', { value: 'two-1' }));
  await save(header('X-One', { keepExisting: true }), header('X-Two', { value: 'two-2' }));
  expect(await sent()).toMatchObject({ 'x-one': 'one-1', 'x-two': 'two-2' });
  expect(JSON.stringify(await list())).not.toMatch(/one-1|two-2|k-1/);

  // A header with a new name has no stored value that could be kept.
  expect(await save(header('X-Three', { keepExisting: true }))).toMatchObject({
    status: 400,
    body: { code: 'header_without_value' },
  });
  // The rejected save threw before any secret was deleted, so `X-One` still has its value.
  expect(await sent()).toMatchObject({ 'x-one': 'one-1' });
  // This list leaves out `X-One`, which deletes its value. Keeping it in the next line therefore
  // fails, just as for a header that never existed.
  await save(header('X-Two', { keepExisting: true }));
  expect((await save(header('X-One', { keepExisting: true }))).status).toBe(400);
  await change(id, { customHeaders: null });
  expect(await sent()).not.toHaveProperty('x-two');
});

// Each row holds the instance ID, the configuration group, the listed models and the expected
// default. Versions count as numbers, so `gpt-10` is newer than `gpt-5.5`, although it sorts
// before it as text. The family comes before the version: `claude-sonnet-5` wins over
// `claude-opus-5-5`.
test.each([
  ['openai', 'openai', ['gpt-5.5', 'gpt-6-astra', 'gpt-6.1-sol', 'gpt-6-sol'], 'gpt-6.1-sol'],
  ['openai', 'openai', ['gpt-5-mini', 'gpt-5.5', 'gpt-10'], 'gpt-10'],
  [
    'claudeApi',
    'anthropic',
    ['claude-opus-5-5', 'claude-sonnet-4-6', 'claude-sonnet-5'],
    'claude-sonnet-5',
  ],
  ['deepseek', 'deepseek', ['deepseek-v4-pro', 'deepseek-v4-flash'], 'deepseek-v4-flash'],
])(
  'uses the newest model of the standard family of %s as the default',
  async (id, group, names, usual) => {
    const maker = await TestServer.start(() => ({ data: names.map((name) => ({ id: name })) }));
    servers.push(maker);
    await tolva.remove();
    // `testProviderUrl` takes the place of the provider's real address when a key is checked, and
    // it can only be given at the start.
    tolva = await TestEngine.start({ testProviderUrl: maker.url });
    await tolva.call('PUT', '/api/config', { [group]: { key: 'good' } });
    expect((await find(id)).models.default).toBe(usual);
  },
);

test('a server can be renamed and its models chosen, but the default model cannot be removed', async () => {
  const id = await add(await serve());
  await change(id, { displayName: 'Cellar' });
  // `small` is the default here, so a selection without it is refused.
  expect(await change(id, { models: ['large'] })).toMatchObject({ status: 409 });
  // The order matters. This selection still contains `small`, so it is accepted, and `other` comes
  // first and becomes the default. Only then can `small` be dropped. The server does not list
  // `other`, which shows that names can be chosen freely.
  await change(id, { models: ['other', 'small'] });
  await change(id, { models: ['other'] });
  expect(await find(id)).toMatchObject({
    displayName: 'Cellar',
    models: { default: 'other', options: [{ id: 'other' }] },
  });
});

test('a bot can only be switched to an available model', async () => {
  const server = await serve();
  const instanceId = await add(server);
  const { id } = await tolva.mainBot();
  const move = async (modelSelection: object) => {
    const body = { modelSelection, requireAvailableModel: true };
    return (await tolva.call('PATCH', `/api/bots/${id}`, body)).status;
  };
  expect(await move({ instanceId, model: 'small' })).toBe(200);
  expect(await move({ instanceId, model: 'gone' })).toBe(409);
  // No key was stored for `openai` in this engine, so none of its models is available.
  expect(await move({ instanceId: 'openai', model: 'small' })).toBe(409);
  await server.stop();
  await list('?fresh=1');
  // The same selection was accepted above. It is refused now because the refreshed list has found
  // the server stopped.
  expect(await move({ instanceId, model: 'small' })).toBe(409);
});

test('a rejected API key does not replace a working one', async () => {
  const maker = await serve('good');
  await tolva.remove();
  tolva = await TestEngine.start({ testProviderUrl: maker.url });
  const save = (key: string) => tolva.call('PUT', '/api/config', { openai: { key } });
  // Returns what the configuration reveals about the key, along with the state of the provider.
  const state = async () => {
    const { openai } = (await tolva.call('GET', '/api/config')).body as Record<string, unknown>;
    return [openai, (await find('openai')).snapshot.state];
  };
  expect(await state()).toEqual([undefined, 'unavailable']);
  await save('good');
  expect(await state()).toEqual([{ configured: true }, 'available']);
  expect((await find('openai')).models.default).toBe('small');
  expect(await save('bad')).toMatchObject({ status: 400, body: { code: 'key_refused' } });
  expect(await state()).toEqual([{ configured: true }, 'available']);
  // Trying a key reports the rejection in the body, with a reason for the user, and stores
  // nothing.
  const tried = await tolva.call('POST', '/api/keys/test', { provider: 'openai', key: 'bad' });
  expect(tried.body).toEqual({ ok: false, reason: 'The server does not accept this key.' });
  // An empty key removes the stored one. It is not sent to the provider for a check.
  await save('');
  expect((await state())[1]).toBe('unavailable');
});

test('keeps an API key while the provider is unreachable, and uses it once it responds', async () => {
  const check = await tolva.call('POST', '/api/instances/groq/check', {});
  expect(check.body).toMatchObject({ code: 'key_missing' });
  // Only a refused key stops the change from being saved. When nothing answers, the key is stored
  // together with the problem, which becomes the `reason` below.
  await tolva.call('PUT', '/api/config', { groq: { key: 'later' } });
  expect((await find('groq')).snapshot).toMatchObject({
    state: 'unavailable',
    reason: 'Nothing answers at this address. Is the server running?',
  });
  const maker = await serve('later');
  // `stop` is used instead of `remove` because the next engine opens the same data folder. The
  // server accepts only `later`, so the provider can become available only with the key stored
  // earlier.
  await tolva.stop();
  tolva = await TestEngine.start({ dataFolder: tolva.folder, testProviderUrl: maker.url });
  await list('?fresh=1');
  expect((await find('groq')).snapshot.state).toBe('available');
});

test('a detected local server can be edited, and stays removed after it was removed', async () => {
  const server = await serve();
  await tolva.remove();
  const place = { id: 'ollama', name: 'Ollama', url: `${server.url}/v1` };
  tolva = await TestEngine.start({ localServers: [place] });
  expect(await find('ollama')).toMatchObject({ models: { default: 'small' } });
  await change('ollama', { displayName: 'Kitchen' });
  // Filtering by address shows that the edit did not leave a second entry beside the detected one.
  expect((await list()).filter(({ url }) => url === place.url)).toMatchObject([
    { instanceId: 'ollama', displayName: 'Kitchen' },
  ]);
  await tolva.call('POST', '/api/instances/ollama/auth/sign-out', {});
  // The server is still running, so a fresh search could find it again. It must not come back as
  // available.
  const left = (await list('?fresh=1')).filter(({ url }) => url === place.url);
  // The server stays in the list for the bots that have used it.
  expect(left.map(({ snapshot }) => snapshot.state)).toEqual(['unavailable']);
  await add(server);
  // An address that was disconnected gets its former ID back, so there is one entry and not a new
  // one beside the old.
  expect((await list()).filter(({ url }) => url === place.url)).toHaveLength(1);
});

test('the first own model replaces practice for all bots; practice can still be chosen later', async () => {
  type Bots = { bots: { id: string; modelSelection: { instanceId: string } }[] };
  const chosen = async () => {
    const { bots } = (await tolva.call<Bots>('GET', '/api/bots')).body;
    return bots.map(({ modelSelection }) => modelSelection.instanceId);
  };
  expect(await chosen()).toEqual(['practice', 'practice', 'practice']);
  const id = await add(await serve());
  await list();
  await tolva.call('POST', '/api/bots', { name: 'Ada' });
  // The three bots from the start have moved to the new server, and the new bot uses it as well.
  expect(await chosen()).toEqual([id, id, id, id]);

  const modelSelection = { instanceId: 'practice', model: 'practice-1' };
  const main = await tolva.mainBot();
  await tolva.call('PATCH', `/api/bots/${main.id}`, { modelSelection });
  // A second server changes nothing for existing bots: the main bot keeps practice because it was
  // chosen, and the others stay with the first server.
  await add(await serve());
  await list();
  await tolva.call('POST', '/api/bots', { name: 'Bo' });
  expect(await chosen()).toEqual(['practice', id, id, id, id]);
});

test('the tour mentions the practice bot only while no model is connected or practice is chosen', async () => {
  const readSecondMessage = async () => (await tolva.messages())[1]?.text;
  expect(await readSecondMessage()).toContain('practice bot');
  // Opened before the server is added, so that the event about the changed message cannot be
  // missed.
  const stream = await tolva.stream();
  await add(await serve());
  await list();
  const answerEvent = await stream.next(
    (one) => one.message?.text?.includes('now answers here') ?? false,
  );
  stream.close();
  // The event and the message list must agree, or an open window would show another text than a
  // reloaded one.
  expect(answerEvent.message?.text).toBe(await readSecondMessage());

  const main = await tolva.mainBot();
  const modelSelection = { instanceId: 'practice', model: 'practice-1' };
  await tolva.call('PATCH', `/api/bots/${main.id}`, { modelSelection });
  expect(await readSecondMessage()).toContain('practice bot');
  const message = { text: 'What is the weather?', threadId: main.threadId, sendId: 'weather' };
  await tolva.call('POST', `/api/bots/${main.id}/messages`, message);
  // `small` is the default model of the server added above, so the practice bot points to a model
  // that really is connected.
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toContain('Choose **small** above the chat');
});

test('stores several API keys in one field encrypted and returns only their names', async () => {
  const keys = { ONE_KEY: 'secret-1', TWO_KEY: 'secret-2' };
  await tolva.call('PUT', '/api/config', { opencodeGo: { providerKeys: keys } });
  // An empty value deletes that key alone. `TWO_KEY` is not mentioned and stays.
  const { body } = await tolva.call('PUT', '/api/config', {
    opencodeGo: { providerKeys: { ONE_KEY: '' } },
  });
  expect(body.opencodeGo).toEqual({ providerKeys: ['TWO_KEY'] });
  // Reads the column directly, because the API would hide the values in any case. Both keys begin
  // with `secret-`, so one search covers them.
  const stored = tolva.engine.db.all('SELECT config FROM accounts');
  expect(JSON.stringify([stored, body])).not.toContain('secret-');
});

test('refreshes the model list of a provider after a day, when the models are requested', async () => {
  // The server reads this array and `isDown` at each request, so changing them later changes its
  // answers.
  const models = [{ id: 'gpt-6' }];
  let isDown = false;
  const maker = await TestServer.start(() => (isDown ? 503 : { data: models }));
  servers.push(maker);
  await tolva.remove();
  tolva = await TestEngine.start({ testProviderUrl: maker.url });
  await tolva.call('PUT', '/api/config', { openai: { key: 'good' } });
  await list('?fresh=1');
  models.push({ id: 'gpt-7' });
  // Less than a day has passed on the engine's clock, so even `fresh=1` does not fetch the list
  // again and `gpt-7` stays unknown.
  await list('?fresh=1');
  expect((await find('openai')).models.default).toBe('gpt-6');
  tolva.engine.clock.advance(25 * 3600_000);
  await list('?fresh=1');
  expect((await find('openai')).models.default).toBe('gpt-7');
  // A single failed request does not make a provider unavailable.
  isDown = true;
  // The list was just renewed, so the clock must pass another day. Otherwise no request would be
  // made that could fail.
  tolva.engine.clock.advance(25 * 3600_000);
  await list('?fresh=1');
  expect((await find('openai')).snapshot.state).toBe('available');
});
