/*
 * Checks through the HTTP endpoints that a linked Mac has the same state in several lists, that
 * revoking it also empties a bot's gate, and that linking is refused outside test mode. A new
 * engine is started before each test and removed after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

interface ResponseBody {
  deviceId: string;
  computers: object[];
  rows: { botId: string; state: string; name: string | null }[];
  gate: object;
  bots: { id: string }[];
}
const get = async (path: string) => (await tolva.call<ResponseBody>('GET', path)).body;
const post = (path: string, body: object) => tolva.call<ResponseBody>('POST', path, body);
const link = async (label: string) =>
  (await post('/api/cloud-auth/mac-bridge/enroll', { label, appVersion: null })).body.deviceId;

test('all lists show the same state of a Mac until it is disconnected', async () => {
  const deviceId = await link('Study');
  const report = { online: true, paused: false, viewEnabled: true };
  // `linkMac` starts a Mac as offline and without viewing, so `online` and `viewEnabled` can be
  // true only through this report.
  await post('/__control', { do: 'mac-says', deviceId, report });
  for (const path of ['/api/tolva-devices/computers', '/api/cloud-auth/mac-bridge/devices']) {
    expect((await get(path)).computers).toMatchObject([{ deviceId, label: 'Study', ...report }]);
  }
  expect(await get('/api/computers')).toMatchObject({
    computers: [{ computerId: deviceId, type: 'personal_bridge', status: 'online' }],
    thisComputer: { connected: true },
  });
  const botId = (await get('/api/bots')).bots[0]?.id ?? '';
  await post('/api/computers/auto/binding', {
    botId,
    mode: 'personal_bridge',
    accessLevel: 'ask',
  });
  // `describeBotMac` turns the status `online` into the state `ready`.
  expect((await get('/api/computers/bots')).rows[0]).toMatchObject({
    state: 'ready',
    name: 'Study',
  });

  const gatePath = '/api/tolva-devices/surface-gate';
  await post(gatePath, { botId, surface: 'mac', deviceId });
  expect((await get(`${gatePath}?botId=${botId}`)).gate).toEqual({ surface: 'mac', deviceId });
  await post(`/api/cloud-auth/mac-bridge/devices/${deviceId}/revoke`, {});
  expect((await get('/api/computers')).computers).toEqual([]);
  // The gate named the revoked Mac, so both of its fields must be null again.
  expect((await get(`${gatePath}?botId=${botId}`)).gate).toEqual({ surface: null, deviceId: null });
  // A gate cannot be saved for a Mac that is no longer linked. The status is the one that
  // `findMac` uses.
  expect((await post(gatePath, { botId, surface: 'mac', deviceId })).status).toBe(410);
});

test('a Mac cannot be linked outside tests', async () => {
  // `afterEach` removes only `tolva`, so this second engine is removed at the end of the test.
  const plain = await TestEngine.start({ isTest: false });
  const enroll = await plain.call('POST', '/api/cloud-auth/mac-bridge/enroll', { label: 'Mac' });
  expect(enroll).toMatchObject({ status: 501, body: { code: 'not_enabled' } });
  expect((await plain.call('GET', '/api/tolva-devices/computers')).status).toBe(501);
  expect((await plain.call('GET', '/api/computers')).body.offers).toEqual([]);
  await plain.remove();
});
