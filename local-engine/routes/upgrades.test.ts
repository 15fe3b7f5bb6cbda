/*
 * Calls the upgrade routes over HTTP on a test engine, first without a receiver address in its
 * settings and then with one. The receiver is a local HTTP server that records each body and
 * answers from a prepared list, so an expected status depends on the position of the call.
 */
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterEach, expect, test } from 'vitest';
import { TestListener } from '../base/http/testListener';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
afterEach(() => tolva.remove());

const path = '/api/tolva-upgrades';
const upgradeRequest = {
  email: 'ada@example.test',
  planId: 'tolva_cloud_24_7',
  source: 'settings_plan',
};

test('rejects upgrade requests if no receiver is configured', async () => {
  tolva = await TestEngine.start();
  const { body } = await tolva.call('GET', `${path}/catalog`);
  expect(body).toMatchObject({ takesRequests: false });
  expect((await tolva.call('POST', `${path}/waitlist`, upgradeRequest)).status).toBe(404);
});

test('reports an upgrade request as sent only if the receiver accepts it', async () => {
  const seen: unknown[] = [];
  // Used up one per request: 200 becomes "sent", 429 is passed on as 429, and 500 becomes 502.
  const answers = [200, 429, 500];
  const receiver = await new TestListener(
    createServer(async (request, response) => {
      seen.push(JSON.parse(await text(request)));
      response.writeHead(answers.shift() ?? 200).end();
    }),
  ).listen();
  tolva = await TestEngine.start({ waitlistUrl: receiver.url });
  const send = async (change = {}) =>
    tolva.call('POST', `${path}/waitlist`, { ...upgradeRequest, ...change });
  expect((await send()).body).toEqual({ notified: true, delivery_status: 'sent' });
  expect((await send()).status).toBe(429);
  expect((await send()).status).toBe(502);
  expect((await send({ email: 'ada' })).status).toBe(400);
  await receiver.stop();
  expect((await send()).status).toBe(502);
  // Five calls leave three entries: "ada" fails the email check before anything is sent, and the
  // last call finds the receiver stopped.
  expect(seen).toEqual([upgradeRequest, upgradeRequest, upgradeRequest]);
});
