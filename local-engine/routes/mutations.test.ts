/*
 * Tests changes that a bot wants to make in an outside service and that a user must approve first.
 * A local HTTP server plays the service and records every request in `received`, so a test can
 * prove what was sent and what was not. `ask` creates a waiting change and returns its id,
 * `decide` approves or denies it, and `read` and `ended` follow its state. The last tests call the
 * connector functions directly to check how results are interpreted and which addresses are
 * blocked.
 */
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { isPrivateAddress } from '../integrations/connectors/localAddresses';
import { sendOnce } from '../integrations/connectors/outgoingRequest';
import { interpretResult } from '../integrations/connectors/sendMutation';
import { TestModel } from '../integrations/models/testModel';
import { TestEngine } from '../testEngine';

interface Received {
  method?: string;
  path?: string;
  headers: IncomingHttpHeaders;
  body: string;
}

let tolva: TestEngine;
let service: Server;
let received: Received[];
/**
 * The status code of the service's next answers. A test changes it before it approves.
 */
let status: number;
/** The service answers only after this promise resolves. */
let responseGate: Promise<void>;

beforeEach(async () => {
  // By default the service answers 201 at once, because the gate is already resolved.
  [received, status, responseGate] = [[], 201, Promise.resolve()];
  service = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    const { method, url: path, headers } = request;
    // Recorded after the whole body has arrived but before the gate, so a test can see a request
    // that has not been answered yet.
    received.push({ method, path, headers, body });
    await responseGate;
    response.writeHead(status, { 'content-type': 'application/json' }).end('{"id":7}');
  });
  // Port 0 lets the system pick a free port, which `ask` reads from `service.address()`.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  tolva = await TestEngine.start();
});
afterEach(async () => {
  // `close` alone stops new connections but waits for open ones, such as a request still held at
  // the gate.
  service.closeAllConnections();
  service.close();
  await tolva.remove();
});

interface Intent {
  intentId: string;
  status: string;
  remainingMs: number;
}

const api = '/api/tolva-connector-mint/mutations';
/**
 * A decision needs this header. The first test leaves it out and gets 403.
 */
const marked = { 'x-tolva-csrf': '1' };
const read = async (id: string) =>
  (await tolva.call<{ intent: Intent }>('GET', `${api}/${id}`)).body.intent;
const decide = (id: string, decision: string, headers = marked) =>
  tolva.call('POST', `${api}/${id}/${decision}`, {}, headers);

/**
 * Makes the bot ask for a change, waits until it is idle and returns the id from the approval link
 * in its last message, or an empty string if there is no link. The change names a public https
 * address, while `playedAt` brings the request to the local service. `fields` comes last, so it
 * overrides the defaults.
 */
async function ask(fields: object = {}): Promise<string> {
  const { port } = service.address() as AddressInfo;
  const { id: botId } = await tolva.mainBot();
  const request = {
    ...{
      serviceName: 'Notes',
      serviceId: 'notes',
      endpointId: 'create_page',
      params: { title: 'Hello' },
    },
    ...{ url: 'https://api.notes.example/pages', playedAt: `http://127.0.0.1:${port}/pages` },
  };
  await tolva.call('POST', '/__control', { do: 'ask-for-change', botId, ...request, ...fields });
  const { text } = (await tolva.waitUntilIdle()).at(-1) ?? {};
  // The id is "cmi_" and 32 hexadecimal digits. The closing bracket ends the link in the message
  // and is not part of the captured id.
  return /\/\?c9=(cmi_[0-9a-f]{32})\)/.exec(text ?? '')?.[1] ?? '';
}

async function ended(id: string): Promise<string> {
  const readState = async () => (await read(id)).status;
  // Waits only while the change is approved or in flight. `pending_approval` would end the wait at
  // once, so call this after an approval.
  await expect.poll(readState).not.toMatch(/^(approved|in_flight)$/);
  return readState();
}

test('a change to a service waits in the inbox for approval and is sent exactly once', async () => {
  const id = await ask();
  expect(await read(id)).toMatchObject({ status: 'pending_approval', method: 'POST' });
  const inbox = () => tolva.call<{ rows: { text: string; tab: string }[] }>('GET', '/api/inbox');
  expect((await inbox()).body.rows[0]).toMatchObject({ tab: 'inbox' });
  expect((await inbox()).body.rows[0]?.text).toContain(id);
  // The refused decision leaves the change waiting, which is why it can still be approved below.
  expect((await decide(id, 'approve', {} as typeof marked)).status).toBe(403);
  expect(received).toHaveLength(0);

  // Three approvals arrive at the same time and only one may win. The others get 409, and
  // `received` later holds a single request.
  const presses = await Promise.all([1, 2, 3].map(() => decide(id, 'approve')));
  expect(presses.map((answer) => answer.status).toSorted()).toEqual([200, 409, 409]);
  expect(await ended(id)).toBe('succeeded');
  expect((await decide(id, 'deny')).status).toBe(409);
  expect(received).toMatchObject([{ method: 'POST', path: '/pages', body: '{"title":"Hello"}' }]);
  // The key has 36 letters, digits or hyphens, the length of a UUID.
  expect(received[0]?.headers['idempotency-key']).toMatch(/^[\w-]{36}$/);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Done. The service accepted it.');
  expect((await inbox()).body.rows[0]).toMatchObject({ tab: 'done' });
  const { decisions } = (await tolva.call<{ decisions: object[] }>('GET', '/api/decisions')).body;
  expect(decisions[0]).toMatchObject({ decision: 'user-approved', requestId: id });
});

test('sends no change that was denied, has expired or is not supported', async () => {
  const denied = await ask();
  expect((await decide(denied, 'deny')).status).toBe(200);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toMatch(/leave it as it is/);
  expect((await decide(denied, 'approve')).status).toBe(409);

  const late = await ask();
  // Ten minutes are 600,000 ms, enough for the waiting change to expire. After that both decisions
  // give 410, unlike the 409 for a change already decided.
  tolva.engine.clock.advance(10 * 60_000);
  expect(await read(late)).toMatchObject({ status: 'expired', remainingMs: 0 });
  expect((await decide(late, 'approve')).status).toBe(410);
  expect((await decide(late, 'deny')).status).toBe(410);

  // These changes still get an id and wait like others, and only the approval fails. Denying then
  // succeeds, so the failed approval did not close them. The last case differs from the default
  // address only in using http.
  for (const [fields, code] of [
    [{ riskTier: 'financial' }, 'financial_mutations_blocked_separate_uid_required'],
    [{ method: 'DELETE' }, 'mutation_not_supported'],
    [{ url: 'http://api.notes.example/pages' }, 'mutation_not_supported'],
  ] as const) {
    const id = await ask(fields);
    expect((await decide(id, 'approve')).body.code).toBe(code);
    expect((await decide(id, 'deny')).status).toBe(200);
    await tolva.waitUntilIdle();
  }
  // The id has the right form but belongs to no change.
  expect((await decide(`cmi_${'0'.repeat(32)}`, 'approve')).status).toBe(404);
  expect(received).toHaveLength(0);
});

test('a restart during the request leaves the result uncertain and sends nothing again', async () => {
  // The promise runs its function immediately, so `open` is replaced before it can be called.
  // Until then the service holds back its answer.
  let open = () => {};
  responseGate = new Promise((resolve) => {
    open = resolve;
  });
  const id = await ask();
  // This returns although the service has not answered, so an approval does not wait for the
  // result.
  await decide(id, 'approve');
  // The request must have arrived before the restart, or the test would not show an interrupted
  // request.
  await expect.poll(() => received.length).toBe(1);
  expect(await read(id)).toMatchObject({ status: 'in_flight' });
  tolva = await tolva.restart();
  // The gate opens only after the restart, so the engine that sent the request never got the
  // answer. The change may or may not have been made, hence `uncertain` and no second request.
  open();
  expect(await read(id)).toMatchObject({ status: 'uncertain' });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toMatch(/can't tell whether/);
  expect((await decide(id, 'approve')).status).toBe(409);
  expect(received).toHaveLength(1);
});

test('editing the question cancels the change that waits for approval', async () => {
  await tolva.send('Make a page');
  // Found before `ask` runs, so the edit goes to the message that precedes the change.
  const question = (await tolva.waitUntilIdle()).findLast(({ role }) => role === 'user');
  const id = await ask();
  const { id: botId, threadId } = await tolva.mainBot();
  const edit = { text: 'Leave it', threadId, sendId: 'edit' };
  const path = `/api/bots/${botId}/messages/${question?.id}/edit`;
  expect((await tolva.call('POST', path, edit)).status).toBe(200);
  await tolva.waitUntilIdle();
  // A cancelled change answers like an expired one, with 410.
  expect((await decide(id, 'approve')).status).toBe(410);
  expect(received).toHaveLength(0);
});

test('the model receives the result of a change, but not the approval link', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model);
  // The service will refuse the change, and the model should learn this from its next request.
  status = 422;
  model.replies = [{ text: 'It was refused.' }];
  const id = await ask();
  await decide(id, 'approve');
  expect(await ended(id)).toBe('rejected_remote');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It was refused.');
  const lastRequest = JSON.stringify(model.requests.at(-1)?.messages);
  expect(lastRequest).toContain('The service refused it (422)');
  // `c9=` is part of the approval link, so its absence shows that the link was kept from the
  // model.
  expect(lastRequest).not.toContain('c9=');
  await model.stop();
});

// A 2xx answer means success and a 4xx means that the service refused. A redirect, a 5xx or a
// connection lost while waiting leaves open whether the change was made. Without a connection
// nothing was sent, so that case counts as rejected and not as uncertain.
test.each([
  [{ got: 'answer', status: 204, text: '' }, 'succeeded'],
  [{ got: 'answer', status: 404, text: '' }, 'rejected_remote'],
  [{ got: 'answer', status: 302, text: '' }, 'uncertain'],
  [{ got: 'answer', status: 502, text: '' }, 'uncertain'],
  [{ got: 'silence', reason: 'reset' }, 'uncertain'],
  [{ got: 'no connection', reason: 'unknown host' }, 'rejected_remote'],
] as const)('interprets the result %o as %s', (answer, state) => {
  expect(interpretResult(answer).state).toBe(state);
});

test('removes the API key from an error message of the service', () => {
  // The service repeats the key in its error text. The second argument tells `interpretResult`
  // which key to remove.
  const answer = { got: 'answer', status: 400, text: 'Bad key: Bearer abc' } as const;
  expect(interpretResult(answer, 'abc').outcome).not.toContain('abc');
});

test('sends no request to this computer or to a private network', async () => {
  // The last two IPv6 addresses carry a private IPv4 address inside: `a00:1` is hexadecimal for
  // 10, 0, 0, 1. A check of the IPv6 prefix alone would miss them.
  for (const address of [
    ...['127.0.0.1', '10.1.2.3', '172.20.0.1', '192.168.1.1', '169.254.169.254', '0.0.0.0'],
    ...['::1', '::', 'fd00::1', 'fe80::1', '::ffff:10.0.0.1', '64:ff9b::a00:1'],
  ]) {
    expect(isPrivateAddress(address), address).toBe(true);
  }
  // The second address lies just outside the private range, which ends at 172.31. In the last one
  // `808:808` stands for four eights, a public IPv4 address.
  for (const address of ['93.184.216.34', '172.32.0.1', '2606:4700::1111', '64:ff9b::808:808']) {
    expect(isPrivateAddress(address), address).toBe(false);
  }
  const { port } = service.address() as AddressInfo;
  // The number is 127 × 16,777,216 + 1, which is the IPv4 loopback address written as one integer.
  // The port belongs to the running service, so a request that got through would show up in
  // `received`.
  for (const host of ['127.0.0.1', 'localhost', '[::1]', '2130706433']) {
    const answer = await sendOnce({
      ...{
        method: 'POST',
        url: `http://${host}:${port}/`,
        headers: {},
        allowsPrivateNetwork: false,
      },
      signal: AbortSignal.timeout(5000),
    });
    expect(answer, host).toMatchObject({ got: 'no connection' });
  }
  expect(received).toHaveLength(0);
});
