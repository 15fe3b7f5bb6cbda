/*
 * Runs a whole engine against a local HTTP server that plays GitHub, and covers the sign-in,
 * reading and approved changes by a bot, and refused addresses. Each test starts with a fresh
 * server and engine. Tests steer GitHub by replacing entries of `answers` before the call that
 * uses them, and check in `requests` what really arrived. Time limits are reached by advancing the
 * engine's clock, not by waiting.
 */
import { readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { TestModel, toolCall } from '../models/testModel';
import { buildGithubUrl, createGithubChange } from './githubApi';

const token = 'gho_lighthouse4711';

/**
 * The responses of the simulated GitHub, by method and path. Each request gets the next one in
 * the list.
 */
type Answers = Record<string, [status: number, body: object][]>;
let answers: Answers;
let requests: { call: string; sentToken?: string; body: string }[];
let github: Server;
let tolva: TestEngine;

const device = { device_code: 'd-1', user_code: 'AB-12', expires_in: 900, interval: 5 };
const verification_uri = 'https://github.com/login/device';

beforeEach(async () => {
  requests = [];
  answers = {
    'POST /login/device/code': [[200, { ...device, verification_uri }]],
    'GET /user': [[200, { login: 'anna', avatar_url: 'x' }]],
  };
  // Takes answers from the front of the list but keeps the last one, which then answers all
  // further requests of that call. With three answers, the fourth request gets the third again. A
  // call that is not listed gets 404.
  github = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    const call = `${request.method} ${request.url}`;
    requests.push({ call, sentToken: request.headers.authorization, body });
    const known = answers[call] ?? [];
    const [status, answer] = (known.length > 1 ? known.shift() : known[0]) ?? [404, {}];
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(answer));
  });
  // Port 0 lets the system choose a free port, so the address can be read only once the server
  // listens.
  await new Promise<void>((resolve) => github.listen(0, '127.0.0.1', resolve));
  const playedAt = `http://127.0.0.1:${(github.address() as AddressInfo).port}`;
  tolva = await TestEngine.start({ github: { clientId: 'tolva', testUrl: playedAt } });
});
afterEach(async () => {
  // `close` alone would wait for connections that the engine keeps alive.
  github.closeAllConnections();
  github.close();
  await tolva.remove();
});

const api = '/api/github/sign-in';
/**
 * Reading the status is also what makes the engine poll GitHub, so the tests below call it after
 * each step in time.
 */
const readStatus = async (query = '') => (await tolva.call('GET', api + query)).body;
const wait = (ms: number) => tolva.engine.clock.advance(ms);

test('signs in by a code, polls at the interval set by GitHub and keeps the token secret', async () => {
  answers['POST /login/oauth/access_token'] = [
    [200, { error: 'authorization_pending' }],
    [200, { error: 'slow_down' }],
    [200, { access_token: token }],
  ];
  const started = (await tolva.call('POST', `${api}/start`, {})).body;
  expect(started).toEqual({
    state: 'signing-in',
    userCode: 'AB-12',
    verificationUrl: verification_uri,
  });
  // Counts the polls that reached GitHub, as opposed to the status calls that the engine answered
  // from its record.
  const countPolls = () => requests.filter(({ call }) => call.endsWith('access_token')).length;
  await readStatus();
  expect(countPolls()).toBe(0);
  // The interval is 5 s. At 5 s the first poll finds the sign-in pending, and at 6 s none is due.
  // At 10 s the second one gets `slow_down`, which raises the interval to 10 s. So none is due at
  // 15 s, and the third follows at 20 s.
  for (const [ms, expected] of [
    [5000, 1],
    [1000, 1],
    [4000, 2],
    [5000, 2],
  ] as const) {
    wait(ms);
    expect(await readStatus()).toMatchObject({ state: 'signing-in' });
    expect(countPolls()).toBe(expected);
  }
  wait(5000);
  expect(await readStatus()).toEqual({ state: 'signed-in', login: 'anna' });
  // After GitHub has handed out the token, the engine uses it to ask for the user's name, and only
  // then saves it.
  expect(requests.at(-1)).toMatchObject({ call: 'GET /user', sentToken: `Bearer ${token}` });

  // Recent writes may still be only in the write-ahead log, so both files are searched. Latin-1
  // turns each byte into one character, which keeps the token findable within binary data.
  const files = ['tolva.db', 'tolva.db-wal'].map((name) => readFileSync(join(tolva.folder, name)));
  expect(Buffer.concat(files).toString('latin1')).not.toContain(token);
  // A completed sign-in is checked against GitHub only on request, here with `check=1`. The 401
  // then ends it.
  answers['GET /user'] = [[401, {}]];
  expect(await readStatus('?check=1')).toMatchObject({
    state: 'signed-out',
    error: expect.stringMatching(/no longer/),
  });
});

test('an expired or refused code ends the sign-in with a reason', async () => {
  await tolva.call('POST', `${api}/start`, {});
  // 16 minutes are more than the 900 seconds for which the code is valid.
  wait(16 * 60_000);
  expect(await readStatus()).toMatchObject({ state: 'signed-out', error: expect.any(String) });
  answers['POST /login/oauth/access_token'] = [[200, { error: 'access_denied' }]];
  await tolva.call('POST', `${api}/start`, {});
  wait(5000);
  expect(await readStatus()).toMatchObject({ error: 'GitHub has refused the sign-in.' });
  // A refused sign-in does not block a new one, which can then be cancelled.
  await tolva.call('POST', `${api}/start`, {});
  expect((await tolva.call('POST', `${api}/cancel`, {})).body).toEqual({ state: 'signed-out' });
});

test('without a client id: asks for a token, and checks it with GitHub', async () => {
  tolva.engine.settings.github.clientId = '';
  expect((await tolva.call('POST', `${api}/start`, {})).body.code).toBe('github_needs_token');
  // The first attempt gets the 401 and must leave nothing saved, the second one succeeds.
  answers['GET /user'] = [
    [401, {}],
    [200, { login: 'anna' }],
  ];
  expect((await tolva.call('POST', `${api}/token`, { token })).body.code).toBe('key_refused');
  expect(await readStatus()).toEqual({ state: 'signed-out' });
  // A token pasted with spaces around it has to work too.
  await tolva.call('POST', `${api}/token`, { token: ` ${token} ` });
  expect(await readStatus()).toEqual({ state: 'signed-in', login: 'anna' });
});

test('a bot reads at once, and changes something only after the user has approved the call', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model);
  // The messages of the last request to the model include the results of its tools, so this shows
  // what the bot got to read.
  const getLastRequest = () => JSON.stringify(model.requests.at(-1)?.messages);
  const call = (name: string, input: object) => ({
    calls: [toolCall(name, input)],
  });

  const read = call('github_read', { path: '/repos/anna/garden/issues' });
  await tolva.ask('What is open?');
  // As long as GitHub is not connected, the model is not even offered the tool.
  expect(model.requests[0]?.tools?.map((tool) => tool.function.name)).not.toContain('github_read');

  await tolva.call('POST', `${api}/token`, { token });
  const user = { login: 'otto', avatar_url: 'x' };
  // Contains one example of each case in `compactResponse`: the user shrinks to the login `otto`,
  // `url` and the empty `body` disappear, and `html_url` stays.
  const issue = { title: 'Beans', user, url: 'https://api', html_url: 'https://page', body: null };
  answers['GET /repos/anna/garden/issues'] = [[200, [issue]]];
  // The answer repeats the token, so that the end of this test can prove that it does not reach
  // the model.
  answers['POST /repos/anna/garden/issues'] = [[201, { number: 8, echo: token }]];
  const body = { title: 'Peas' };
  const change = { what: 'create issue', method: 'POST', path: '/repos/anna/garden/issues', body };
  model.replies = [read, call('github_change', change)];
  const { text } = await tolva.ask('Add one for the peas');
  expect(getLastRequest()).toContain('Beans');
  expect(getLastRequest()).toMatch(/otto.*https:\/\/page/);
  expect(getLastRequest()).not.toMatch(/avatar|https:\/\/api/);
  // The proposed change has not been sent: GitHub's last request is still the one for reading.
  expect(requests.at(-1)?.call).toMatch(/^GET/);

  // The bot's message carries the id of the pending change after `c9=`.
  const intentId = /c9=(\w+)/.exec(text)?.[1];
  const intents = `/api/tolva-connector-mint/mutations/${intentId}`;
  // The user is shown GitHub's own address, although the request will arrive at the simulated
  // server.
  expect((await tolva.call('GET', intents)).body.intent).toMatchObject({
    ...{ serviceId: 'github', endpointId: 'create issue', previewParams: body },
    normalizedUrl: 'https://api.github.com/repos/anna/garden/issues',
  });
  // Opened before the approval, because the turn could otherwise complete before anyone listens.
  const stream = await tolva.stream();
  model.replies = [{ text: 'It has the number 8.' }];
  await tolva.call('POST', `${intents}/approve`, {}, { 'x-tolva-csrf': '1' });
  await stream.next(({ event }) => event?.type === 'turn.completed');
  stream.close();
  expect(requests.at(-1)).toEqual({
    ...{ call: 'POST /repos/anna/garden/issues', sentToken: `Bearer ${token}` },
    body: JSON.stringify(body),
  });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It has the number 8.');
  expect(getLastRequest()).toContain('the service did it');
  expect(getLastRequest()).not.toContain(token);
  await model.stop();
});

test('a change that a copy of the chat has sent since the question asks once more', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model);
  await tolva.call('POST', `${api}/token`, { token });
  answers['POST /repos/anna/garden/issues'] = [[201, { number: 8 }]];
  const input = { what: 'create issue', method: 'POST', path: '/repos/anna/garden/issues' };
  const change = { calls: [toolCall('github_change', input)] };
  // One reply is for the question in the main chat, one for that in the copy, and one for each of
  // the two changes sent. The number of replies left therefore tells how far the test has come: 1
  // after the first change, 0 after the second.
  model.replies = [change, change, { text: 'It has the number 8.' }, { text: 'It has 9.' }];
  const pathOf = (text = '') => `/api/tolva-connector-mint/mutations/${/c9=(\w+)/.exec(text)?.[1]}`;
  const approve = (text = '') =>
    tolva.call('POST', `${pathOf(text)}/approve`, {}, { 'x-tolva-csrf': '1' });
  const countSent = () => requests.filter(({ call }) => call.startsWith('POST /repos')).length;
  const question = await tolva.ask('Add one');
  const { id, threadId } = await tolva.mainBot();
  const path = `/api/bots/${id}/tasks/${threadId}/forks`;
  const body = { messageId: question.id };
  const copy = (await tolva.call<{ task: { threadId: string } }>('POST', path, body)).body.task;
  await tolva.send('Add it here', copy);
  // The older one comes first. Both may be approved at the same moment.
  const second = (await tolva.waitUntilIdle(copy.threadId)).at(-1);
  // Both approvals are for the same change. Only one may reach GitHub, and the other is answered
  // with the id of a new question.
  const [, again] = await Promise.all([approve(question.text), approve(second?.text)]);
  await expect.poll(() => model.replies.length).toBe(1);
  expect(countSent()).toBe(1);
  // The new question replaces that of the copy, whose old id is no longer valid.
  expect((await approve(second?.text)).status).toBe(404);

  const { text } = (await tolva.messages(copy.threadId)).at(-1) ?? {};
  expect(text).toContain(String(again.body.intentId));
  expect((await tolva.call('GET', pathOf(text))).body.intent).toMatchObject({
    status: 'pending_approval',
    note: expect.stringMatching(/done on .* in the main chat\. Once more\?$/),
  });
  // Approving the new question sends the change a second time, now on purpose.
  await approve(text);
  await expect.poll(() => model.replies.length).toBe(0);
  expect(countSent()).toBe(2);
  await model.stop();
});

test('the bot reads that nobody has approved a change in time', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model);
  await tolva.call('POST', `${api}/token`, { token });
  const input = { what: 'create issue', method: 'POST', path: '/repos/anna/garden/issues' };
  model.replies = [{ calls: [toolCall('github_change', input)] }];
  await tolva.ask('Add one');
  // After 11 minutes the time for an approval is over.
  wait(11 * 60_000);
  const readState = async () => (await tolva.messages()).at(-1)?.mutation?.state;
  await expect.poll(readState).toBe('expired');
  // The model learns of this with the next question, and the pattern also checks the order:
  // change, outcome, question.
  await tolva.ask('Is it there?');
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toMatch(
    /create issue.*Nobody confirmed this in time.*Is it there/,
  );
  await model.stop();
});

// Each one resolves to another origin than that of GitHub's API: two slashes begin a new host, and
// the last one differs only in its scheme.
test.each(['//evil.example/x', 'https://evil.example/', 'javascript:1', 'http://api.github.com/'])(
  'refuses the address %s',
  (path) => {
    expect(() => buildGithubUrl(path)).toThrow();
  },
);

// The third path becomes `/graphql` once the URL is parsed, so comparing the raw text would miss
// it.
test.each([
  { method: 'DELETE', path: '/repos/a/b' },
  { method: 'POST', path: '/graphql' },
  { method: 'POST', path: '/x/../graphql' },
])('refuses a bot the request %o', async (change) => {
  // Without a token, `createGithubChange` would already fail with another error, which the pattern
  // does not accept.
  await tolva.call('POST', `${api}/token`, { token });
  const w = workspaceOf(tolva.engine, 'local');
  expect(() => createGithubChange(w, { what: 'x', body: {}, ...change })).toThrow(/REST|Only/);
});
