/*
 * Checks which computer receives a binding when the place is changed elsewhere, and when a cloud
 * computer is offered, by looking at the requests sent to a stubbed engine.
 */
import { expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { findBest, mirrorSurfaceToBinding } from './computerBinding';

it('saves the chosen place at the matching computer', async () => {
  const computers = [
    { computerId: 'old', type: 'cloud_computer', status: 'quarantined' },
    { computerId: 'own', type: 'byo_vps', status: 'online' },
  ];
  // No computer is bound yet, so the target is picked by mode: `old` is quarantined and `own` is
  // taken. The access level has to survive the change.
  const activeBinding = { mode: 'auto', computerId: null, accessLevel: 'full_access' };
  const sent = stubFetch({ body: { computers, activeBinding } });
  await mirrorSurfaceToBinding('cloud', 'bot');
  const body = { mode: 'cloud_computer', accessLevel: 'full_access', botId: 'bot' };
  expect(sent.at(-1)).toMatchObject({ path: '/api/computers/own/binding', body });
  // No computer fits the local place, so the first in the list is used, even though it is
  // quarantined.
  await mirrorSurfaceToBinding('local', 'bot');
  expect(sent.at(-1)?.path).toBe('/api/computers/old/binding');

  // The single request is the one for the list; with no computer there is nothing to bind.
  const unused = stubFetch({ body: { computers: [] } });
  await mirrorSurfaceToBinding('cloud', 'bot');
  expect(unused).toHaveLength(1);
});

it.each([
  [{ computers: [], offers: [] }, false],
  [{ computers: [], offers: ['byo_vps', 'cloud_computer'] }, true],
  [{ computers: [] }, true],
])('offers a cloud computer unless the engine reports that it has none: %o', async (body, is) => {
  stubFetch({ body });
  expect(await findBest('bot')).toMatchObject({ isCloudOffered: is });
});
