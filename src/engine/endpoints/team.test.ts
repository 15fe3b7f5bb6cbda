/*
 * Checks the fallback ids and labels of queued team work, and the filter on the addresses of
 * published apps.
 */
import { expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getPublishedApps, getTeamMap } from './team';

const api = new EngineClient();

it('labels queued team work, and drops published apps without a web address', async () => {
  stubFetch({ body: { queued: [{ id: 'a', title: 'A' }, { label: 'B' }, { botId: 'b' }] } });
  // Fallback ids use the position in the list, counted from 0, so the second entry becomes
  // 'queued:1'.
  expect((await getTeamMap(api)).queued).toMatchObject([
    { id: 'a', label: 'A' },
    { id: 'queued:1', label: 'B' },
    { id: 'queued:2', label: 'Queued', botId: 'b' },
  ]);
  // Only the https address may survive. It comes back with a trailing slash.
  const apps = ['https://a.example', 'file:///etc/passwd'].map((url) => ({ id: 'a', url }));
  stubFetch({ body: { apps } });
  expect(await getPublishedApps(api)).toMatchObject([
    { id: 'a', url: 'https://a.example/', name: 'Published app' },
  ]);
});
