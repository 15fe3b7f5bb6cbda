/*
 * Tests how spending caps affect dictation, reading aloud and both ways to start a call. Each test
 * configures services through the engine's API, pushes the recorded usage over a cap with
 * `reachCap`, and then looks at the status of new requests. The `TestServer` stands in for the
 * outside services and logs what reaches it, so a test can also tell that a refused request was
 * never passed on.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { recordUsage } from '../models/modelUsage';
import { TestServer } from '../models/testServer';

let tolva: TestEngine;
let services: TestServer;
let botId: string;

beforeEach(async () => {
  // Answers by request path. An OpenAI call asks for `/realtime/calls`, while a custom endpoint is
  // used as it is and gets `/calls`. The SDP answers start with `v=` because `joinCall` refuses
  // anything else.
  const answers: Record<string, object | string> = {
    '/audio/transcriptions': { text: 'Hello' },
    '/audio/speech': 'ID3 sound',
    '/v1/audio/speech': 'ID3 sound',
    '/realtime/calls': 'v=0 answer',
    '/calls': 'v=0 answer',
    '/auth_tokens': { name: 'auth_tokens/pass-1' },
    '/models': { data: [{ id: 'whisper-small' }] },
  };
  services = await TestServer.start(({ path }) => answers[path]);
  tolva = await TestEngine.start({ testProviderUrl: services.url });
  tolva.awayFromMidnight();
  ({ id: botId } = await tolva.mainBot());
});
afterEach(() => Promise.all([tolva.remove(), services.stop()]));

const change = (fields: object) => tolva.call('PATCH', '/api/config', fields);

/** Uses up a cap of 100 tokens. */
async function reachCap(stops: string, { server = {}, bots = {} }) {
  await tolva.call('PUT', '/api/usage/caps', { stops, server, bots });
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const choice = { instanceId: 'own', model: 'small' };
  // Adds 90 + 20 = 110 tokens, which is over the cap of 100.
  recordUsage({ id: 't1', w, botId, threadId: '' }, choice, { inputTokens: 90, outputTokens: 20 });
}

const dictate = () =>
  tolva.call('POST', '/api/tolva-stt/transcribe', {
    audioBase64: Buffer.from('sound').toString('base64'),
    mimeType: 'audio/webm',
  });
const readAloud = () => tolva.call('POST', '/api/tts/speak', { text: 'Hello' });
const call = () => tolva.call('POST', '/api/live/session', { botId, sdp: 'v=0 offer' });
const callAgent = () => tolva.call('POST', '/api/live/session', { botId });

const openai = { openai: { key: 'k-1234567' }, tts: { provider: 'openai' } };
const gemini = { tts: { geminiKey: 'k-1234567' }, live: { provider: 'gemini' } };

test.each([
  ['dictation', openai, dictate, false],
  ['reading aloud', openai, readAloud, false],
  ['a call', openai, call, true],
  ['a call with a voice agent', gemini, callAgent, true],
])('a cap that stops all new requests also stops %s', async (_, config, ask, belongsToBot) => {
  await change(config);
  const cap = { dailyTokens: 100 };
  await reachCap('everything', { server: cap });
  // Forgets requests made during the setup, so that the check below sees only those caused by
  // `ask`.
  services.requests.length = 0;
  expect(await ask()).toMatchObject({ status: 402, body: { code: 'spend_cap_reached' } });
  expect(services.requests).toEqual([]);

  await reachCap('everything', { bots: { [botId]: cap } });
  // Dictation and reading aloud name no bot in their requests, so a cap on one bot leaves them
  // alone. Calls carry `botId` and are refused.
  expect((await ask()).status).toBe(belongsToBot ? 402 : 200);
  // The cap is still exceeded, but with `unattended` it lets these requests of the user through.
  await reachCap('unattended', { server: cap });
  expect((await ask()).status).toBe(200);
});

test('a reached cap does not stop speech services without an API key', async () => {
  const server = { displayName: 'Mine', url: services.url };
  await tolva.call('POST', '/api/instances/openai-compat', server);
  // No key is set for any of these services, so they count as free and the cap check is skipped.
  await change({
    tts: { provider: 'chatterbox', baseUrl: services.url },
    live: { provider: 'custom', customEndpoint: services.url },
  });
  await reachCap('everything', { server: { dailyTokens: 100 } });
  const answers = await Promise.all([dictate(), readAloud(), call()]);
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200]);
});
