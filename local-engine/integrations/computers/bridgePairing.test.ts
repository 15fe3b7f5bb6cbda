/*
 * Plays both sides of linking a computer through the HTTP interface: the app that starts and
 * polls, and the user who approves or refuses the code. Every test gets its own engine, so the
 * list of computers starts out empty.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const call = (step: string, body: object) =>
  tolva.call('POST', `/api/cloud-auth/mac-bridge/device-${step}`, body);
const start = async () => (await call('start', { label: 'Study' })).body;
const macs = async () => {
  const path = '/api/tolva-devices/computers';
  return (await tolva.call<{ computers: { deviceId: string }[] }>('GET', path)).body.computers;
};

test('a confirmed code links the computer once, also if the response was lost', async () => {
  const { deviceCode, userCode } = await start();
  expect((await call('poll', { deviceCode })).status).toBe(202);
  // Users may type the code in lower case and without its hyphen, since it is normalized before it
  // is hashed.
  const typed = String(userCode).toLowerCase().replace('-', '');
  expect((await call('approve', { userCode: typed })).status).toBe(200);
  // A code can be decided only once: the update applies only to a pairing that has no account yet.
  expect((await call('approve', { userCode })).status).toBe(404);

  // The first poll already links a computer. As that one was never seen, the second poll unlinks
  // it and links another, hence a different token but still one computer.
  const lostResponse = (await call('poll', { deviceCode })).body;
  const { hostToken, deviceId } = (await call('poll', { deviceCode })).body;
  expect(hostToken).toMatch(/^tvh_.{20}/);
  expect(hostToken).not.toBe(lostResponse.hostToken);
  expect(await macs()).toMatchObject([{ deviceId, label: 'Study' }]);

  // Once the computer has reported, its credential counts as used and polling gives out no other.
  await tolva.call('POST', '/__control', { do: 'mac-says', deviceId, report: { online: true } });
  expect((await call('poll', { deviceCode })).body).toEqual({ error: 'expired_token' });
  expect(await macs()).toHaveLength(1);
});

test('a refused or expired code links no computer', async () => {
  const refused = await start();
  await call('approve', { userCode: refused.userCode, refuse: true });
  const { deviceCode } = refused;
  expect((await call('poll', { deviceCode })).body).toEqual({ error: 'access_denied' });

  const old = await start();
  // One second more than the 600 s for which a code is valid.
  tolva.engine.clock.advance(601_000);
  expect((await call('approve', { userCode: old.userCode })).status).toBe(404);
  expect((await call('poll', { deviceCode: old.deviceCode })).body).toEqual({
    error: 'expired_token',
  });
  expect(await macs()).toEqual([]);
});
