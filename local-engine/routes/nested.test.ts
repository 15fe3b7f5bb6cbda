/*
 * Checks that JSON nested 1100 levels deep is refused on its way in, and that unreadable records
 * of one account do not break requests that read across accounts. Each test gets a fresh engine,
 * on which the engine's own account and the guest ada act side by side, and expects the same four
 * statuses from readAcross.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { NotesService } from '../reach/connectors/testing/notesService';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let ada: Guest;
beforeEach(async () => {
  tolva = await TestEngine.start();
  ada = new Guest(tolva, 'ada@example.test');
});
afterEach(() => tolva.remove());

/** More levels than SQL reads. */
const deep = JSON.parse(`${'{"a":'.repeat(1100)}1${'}'.repeat(1100)}`);
const servers = '/api/mcp/servers';

/** What reads the records of all accounts at once. */
async function readAcross() {
  const back = `${tolva.url}/api/mcp/sign-in-return?state=none&code=none`;
  // Not following the redirect keeps the 302 itself visible; otherwise fetch would report the
  // status of the page behind it.
  const calls = [
    fetch(back, { redirect: 'manual' }),
    tolva.call('GET', '/api/bots'),
    tolva.call('GET', '/api/access-requests?role=requester'),
    tolva.call('GET', '/api/inbox'),
  ];
  // Promise.all keeps the order of the calls, so the status of the redirect comes first, whichever
  // answer arrives first.
  return (await Promise.all(calls)).map(({ status }) => status);
}

test('what is nested too deeply is not stored, whoever sends it', async () => {
  const [bot] = await ada.bots();
  const change = { liveOverride: deep };
  expect(await ada.call('PATCH', `/api/bots/${bot?.id}`, change)).toMatchObject({
    status: 400,
    body: { code: 'nested_too_deeply' },
  });
  const service = await NotesService.start();
  // Here the depth comes from a schema that a connected service sends, not from a request body, so
  // a second way in is covered.
  service.notes.schema = { type: 'object', properties: deep };
  await tolva.call('POST', servers, { name: 'notes', type: 'http', url: service.url });
  const { body } = await tolva.call('POST', `${servers}/notes/test`, {});
  expect(body).toMatchObject({ ok: false, error: expect.stringContaining('more at once') });
  expect(await readAcross()).toEqual([302, 200, 200, 200]);
  await service.stop();
});

test('what an earlier version has stored harms its own account alone', async () => {
  const [bot] = await ada.bots();
  const entry = { source_bot_id: bot?.id, title: 'Garden', tagline: 'Plants' };
  await ada.call('POST', '/api/marketplace/listings', entry);
  const { body } = await tolva.call<{ items: { listing_id: string; title: string }[] }>(
    'GET',
    '/api/marketplace/listings',
  );
  const listing = body.items.find(({ title }) => title === 'Garden');
  // The wish ties the engine's own account to ada's listing, which names her bot as its source.
  const wish = { listing_id: listing?.listing_id, message: 'Please' };
  expect((await tolva.call('POST', '/api/access-requests', wish)).status).toBeLessThan(300);
  await ada.call('POST', servers, { name: 'notes', type: 'http', url: 'https://notes.test/' });
  // The records are written straight into the tables, past the checks of the API. The JSON holds
  // no single quote and so fits into the SQL literal.
  for (const table of ['mcpServers', 'bots']) {
    tolva.engine.db.exec(
      `UPDATE ${table} SET record = '${JSON.stringify(deep)}' WHERE accountId = '${ada.accountId}'`,
    );
  }
  expect(await readAcross()).toEqual([302, 200, 200, 200]);
});
