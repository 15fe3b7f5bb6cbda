/*
 * Checks that deeply nested JSON is turned away wherever it may come in: from a request, a
 * connected service or the arguments of a model's tool call. The tests start a fresh engine and
 * use a guest, `ada`, next to the engine's own account. `callSharedQueries` shows whether harm has
 * spread: its four requests must still succeed for the engine's own account after nested data was
 * offered, or even written, under the guest's account.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { NotesService } from '../integrations/connectors/testing/notesService';
import { TestModel } from '../integrations/models/testModel';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let ada: Guest;
beforeEach(async () => {
  tolva = await TestEngine.start();
  ada = new Guest(tolva, 'ada@example.test');
});
afterEach(() => tolva.remove());

/** More levels than the database can parse. */
const deeplyNested = JSON.parse(`${'{"a":'.repeat(1100)}1${'}'.repeat(1100)}`);
const servers = '/api/mcp/servers';

/** Calls routes that read records of all accounts in one query. */
async function callSharedQueries() {
  // The sign-in return is expected to redirect. `manual` keeps fetch from following it, so the 302
  // itself can be compared.
  const back = `${tolva.url}/api/mcp/sign-in-return?state=none&code=none`;
  const calls = [
    fetch(back, { redirect: 'manual' }),
    tolva.call('GET', '/api/bots'),
    tolva.call('GET', '/api/access-requests?role=requester'),
    tolva.call('GET', '/api/inbox'),
  ];
  // The statuses keep the order of `calls`, whichever request finishes first, so they can be
  // compared with a fixed list.
  return (await Promise.all(calls)).map(({ status }) => status);
}

test('stores no deeply nested JSON from requests or connected services', async () => {
  const [bot] = await ada.bots();
  const change = { liveOverride: deeplyNested };
  expect(await ada.call('PATCH', `/api/bots/${bot?.id}`, change)).toMatchObject({
    status: 400,
    body: { code: 'nested_too_deeply' },
  });
  const service = await NotesService.start();
  // The service now describes its tool with a nested schema. Testing the connection must report a
  // failure in the body, and the shared queries must work afterwards.
  service.notes.schema = { type: 'object', properties: deeplyNested };
  await tolva.call('POST', servers, { name: 'notes', type: 'http', url: service.url });
  const { body } = await tolva.call('POST', `${servers}/notes/test`, {});
  expect(body).toMatchObject({ ok: false, error: expect.stringContaining('more at once') });
  expect(await callSharedQueries()).toEqual([302, 200, 200, 200]);
  await service.stop();
});

test.each([1100, 200_000])('rejects a request with %i levels of nested JSON', async (levels) => {
  // The nesting is put together as text because `JSON.stringify` can run out of stack at 200,000
  // levels. Arrays are used here, while `deeplyNested` consists of objects, so both kinds are
  // covered.
  const nested = '['.repeat(levels) + ']'.repeat(levels);
  const [bot] = await ada.bots();
  for (const [path, field] of [
    [`/api/bots/${bot?.id}`, 'liveOverride'],
    ['/api/config', 'profile'],
  ] as const) {
    const answer = await tolva.fetch(path, {
      method: 'PATCH',
      headers: { 'content-type': 'application/json' },
      body: `{"${field}":{"a":${nested}}}`,
    });
    expect(answer.status, path).toBe(400);
    expect(await answer.json()).toMatchObject({ code: 'nested_too_deeply' });
  }
});

test('reports deeply nested tool arguments to the model, and the turn goes on', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model, 'large');
  const nested = JSON.stringify({ words: 'beans', more: deeplyNested });
  // The first reply calls a tool with nested arguments and the second ends the turn. The model's
  // last request must therefore contain the error that the tool call led to.
  model.replies = [{ calls: [{ name: 'session_search', arguments: nested }] }, { text: 'Sorry.' }];
  expect((await tolva.ask('Where are the beans?')).text).toBe('Sorry.');
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('nested too deeply');
  await model.stop();
});

test('deeply nested records of an earlier version affect only their own account', async () => {
  const [bot] = await ada.bots();
  const entry = { source_bot_id: bot?.id, title: 'Garden', tagline: 'Plants' };
  await ada.call('POST', '/api/marketplace/listings', entry);
  const { body } = await tolva.call<{ items: { listing_id: string; title: string }[] }>(
    'GET',
    '/api/marketplace/listings',
  );
  const listing = body.items.find(({ title }) => title === 'Garden');
  // The engine's own account asks for access to the guest's listing. This ties the two accounts
  // together, so the shared queries have a reason to touch the guest's data.
  const accessRequest = { listing_id: listing?.listing_id, message: 'Please' };
  expect((await tolva.call('POST', '/api/access-requests', accessRequest)).status).toBeLessThan(
    300,
  );
  await ada.call('POST', servers, { name: 'notes', type: 'http', url: 'https://notes.test/' });
  // The records are changed by SQL because the routes refuse such values, as the first test shows.
  for (const table of ['mcpServers', 'bots']) {
    tolva.engine.db.exec(
      `UPDATE ${table} SET record = '${JSON.stringify(deeplyNested)}' WHERE accountId = '${ada.accountId}'`,
    );
  }
  expect(await callSharedQueries()).toEqual([302, 200, 200, 200]);
});
