/*
 * Checks how getAppTriggerEvents turns a raw response into labelled events, and where it cuts long
 * lists. Both tests go through one helper, which answers with the given body and also checks the
 * requested path.
 */
import { expect, it } from 'vitest';
import type { RawRecord } from '../records/coerce';
import { getAppTriggerEvents } from './appTriggerEvents';

/**
 * The slash in the bot ID shows that the ID is encoded: it must arrive as `%2F` in the query.
 */
async function read(body: RawRecord) {
  const requestedPaths: string[] = [];
  const send590 = async (path: string) => {
    requestedPaths.push(path);
    return { ok: true, status: 200, body };
  };
  const result = await getAppTriggerEvents({ send590 }, 'a/b');
  expect(requestedPaths).toEqual(['/api/app-triggers/events?botId=a%2Fb']);
  if (!result.ok) throw new Error(result.error);
  return result.value;
}

it('labels each event with its app and skips entries without an ID', async () => {
  const mail = { app: 'mail', name: 'Email', events: [{ event: 'new', name: 'New email' }, {}] };
  const bare = { app: 'x', events: [{ event: 'y' }] };
  // An app without an ID loses its events too, and an app without an event list adds nothing.
  const apps = [mail, bare, { name: 'No id', events: [{ event: 'z' }] }, { app: 'empty' }];
  const notConnected = [{ name: 'GitHub' }, {}, { name: '' }];
  expect(await read({ apps, notConnected })).toEqual({
    events: [
      { app: 'mail', event: 'new', label: 'Email · New email' },
      { app: 'x', event: 'y', label: 'x · y' },
    ],
    unavailable: '',
    notConnected: ['GitHub'],
  });
});

it('returns at most 200 events and 12 apps that are not connected', async () => {
  // Three apps with 100 events each give 300, so the cut at 200 falls exactly after `e99` of app
  // `b`.
  const events = Array.from({ length: 100 }, (_, number) => ({ event: `e${number}` }));
  const apps = ['a', 'b', 'c'].map((app) => ({ app, events }));
  const notConnected = Array.from({ length: 20 }, (_, number) => ({ name: `n${number}` }));
  const catalogue = await read({ apps, notConnected });
  expect(catalogue.events).toHaveLength(200);
  expect(catalogue.events.at(-1)).toMatchObject({ app: 'b', event: 'e99' });
  expect(catalogue.notConnected).toHaveLength(12);
});
