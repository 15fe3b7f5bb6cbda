/*
 * Tests calls through the engine's HTTP API, with a local voice service in place of the real one.
 * The service keeps the engine's HTTP requests in `requests` and its WebSocket messages in
 * `received`, and sends events as a real call would. Each test starts with a new engine and a new
 * service, and most of them save a key first, because no call starts without a configured service.
 * Work that the engine does in the background is polled with `vi.waitFor`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestEngine } from '../../testEngine';
import { TestLiveService } from './testLiveService';

let tolva: TestEngine;
let service: TestLiveService;
let answer: string;

beforeEach(async () => {
  answer = 'v=0 answer';
  // The function reads `answer` at each request, so a test can change the reply while the service
  // runs.
  service = await TestLiveService.start(() => answer);
  tolva = await TestEngine.start({ testProviderUrl: service.url });
});
afterEach(async () => {
  await Promise.all([tolva.remove(), service.stop()]);
});

const change = (fields: object) => tolva.call('PUT', '/api/config', fields);
const running = async () => (await tolva.call('GET', '/api/live/call')).body;
const end = (callId: string) => tolva.call('POST', '/api/live/call/end', { callId });
async function call() {
  const { id: botId } = await tolva.mainBot();
  return tolva.call<{ call: { callId: string }; transport: object }>('POST', '/api/live/session', {
    botId,
    sdp: 'v=0 offer',
    client: 'web',
  });
}
/**
 * The WebSocket may connect after the page has its response, so a test that sends events or closes
 * the socket must wait for it.
 */
const waitForSocket = () => vi.waitFor(() => expect(service.socket).not.toBeNull());

test('a call requires a configured voice service and sends it the WebRTC offer of the page', async () => {
  expect(await call()).toMatchObject({ status: 409, body: { code: 'live_not_configured' } });
  expect(await running()).toEqual({ call: null, ready: false });
  const saved = await change({ live: { provider: 'openai', key: 'k-live-1' } });
  // The first OpenAI key is stored for all OpenAI services.
  expect(saved.body).toMatchObject({ live: { ready: true }, openai: { configured: true } });
  expect(JSON.stringify(saved.body)).not.toContain('k-live-1');
  // This is said before the call, so that the instructions of the voice can be checked for the
  // earlier chat.
  await tolva.ask('The password of the harbour is blue');

  const { body } = await call();
  expect(body.transport).toEqual({ type: 'webrtc', sdp: 'v=0 answer' });
  const { session, ...asked } = service.requests[0] ?? {};
  expect(asked).toMatchObject({
    path: '/realtime/calls',
    sdp: 'v=0 offer',
    headers: { authorization: 'Bearer k-live-1' },
  });
  expect(session?.audio.output.voice).toBe('marin');
  expect(session?.instructions).toContain('User: The password of the harbour is blue');
  const { botId } = (await running()).call as { botId: string };
  expect(botId).toBe((await tolva.mainBot()).id);

  await waitForSocket();
  const { callId } = body.call;
  // A page that still holds the id of another call must not end this one. Ending the same call
  // twice is allowed.
  await end('another');
  expect(await running()).toMatchObject({ call: { callId } });
  await end(callId);
  expect((await end(callId)).status).toBe(200);
  expect(await running()).toMatchObject({ call: null });
  await vi.waitFor(() =>
    expect(service.requests.at(-1)?.path).toBe('/realtime/calls/rtc_1/hangup'),
  );
});

test('sends each voice service only its own key, and only to the address it was saved for', async () => {
  await change({ live: { provider: 'openai', key: 'k-openai' } });
  const azure = { provider: 'azure', azureEndpoint: service.url, azureDeployment: 'voice' };
  // The OpenAI key saved above does not count for Azure, so the service stays unready until it has
  // a key of its own.
  expect((await change({ live: azure })).body.live).toMatchObject({ ready: false });
  expect((await change({ live: { ...azure, key: 'k-azure' } })).body).toMatchObject({
    live: { ready: true },
    savedKeys: { azureOpenAIKey: { configured: true } },
  });
  await call();
  // Azure takes two requests: the first sends the key and gets a pass, and the second sends the
  // offer with that pass instead of the key.
  const [pass, offer] = service.requests;
  expect(pass).toMatchObject({
    path: '/openai/v1/realtime/client_secrets',
    headers: { 'api-key': 'k-azure' },
    session: { model: 'voice' },
  });
  expect(offer).toMatchObject({ sdp: 'v=0 offer', headers: { authorization: 'Bearer pass-1' } });

  // The address ends with a slash, and the request must still go to `/own/calls` without a double
  // slash.
  const custom = { provider: 'custom', customEndpoint: `${service.url}/own/`, customModel: 'm1' };
  await change({ live: { ...custom, key: 'k-own' } });
  await call();
  const own = service.requests.find(({ path }) => path === '/own/calls');
  expect(own).toMatchObject({
    headers: { authorization: 'Bearer k-own' },
    session: { model: 'm1' },
  });

  // `localhost` reaches the same test server but is a different address from the one the key was
  // saved for. The call is still attempted, without the key.
  service.requests.length = 0;
  await change({
    live: { ...custom, customEndpoint: service.url.replace('127.0.0.1', 'localhost') },
  });
  await call();
  const moved = service.requests.find(({ path }) => path === '/calls');
  expect(moved?.headers).not.toHaveProperty('authorization');
  // Plain HTTP is accepted for this computer above, but not for another address in the network.
  const unsafe = await change({ live: { customEndpoint: 'http://192.168.1.2/v1/realtime' } });
  expect(unsafe.body.live).toMatchObject({ ready: false });
  expect(await call()).toMatchObject({ body: { code: 'live_not_configured' } });
});

test('tells the page of a call when it ends, also after a restart', async () => {
  await change({ openai: { key: 'k-general' } });
  const startCall = async () => {
    await call();
    return (await running()).call as { callId: string };
  };
  // The response arrives only when the call has ended, so the tests start this request and await
  // it later.
  const waitForEnd = async (fields: object) =>
    (await tolva.call('POST', '/api/live/call/wait', fields)).body;
  const replaced = waitForEnd(await startCall());
  // The user calls from another window.
  const known = await startCall();
  expect(await replaced).toEqual({ ended: true });

  tolva = await tolva.restart();
  expect(await running()).toMatchObject({ call: null });
  // The restarted engine has no running call. The page's request carries the whole record of the
  // call, and from this the engine takes the call up again.
  const waiting = waitForEnd(known);
  await vi.waitFor(async () => expect(await running()).toMatchObject({ call: known }));
  await end(known.callId);
  expect(await waiting).toEqual({ ended: true });
  // Waiting for a call that has already ended returns at once and does not bring the call back.
  expect(await waitForEnd(known)).toEqual({ ended: true });
});

test('ends a call when the service disconnects, and starts none after an invalid response', async () => {
  await change({ openai: { key: 'k-general' } });
  answer = '<html>';
  expect(await call()).toMatchObject({ status: 400, body: { code: 'server_failed' } });
  expect(await running()).toMatchObject({ call: null });
  answer = 'v=0 answer';
  await call();
  await waitForSocket();
  // The socket has opened and is closed properly, so the code is not 1006 and `LiveCallSocket`
  // reports the end of the call.
  service.socket?.close();
  await vi.waitFor(async () => expect(await running()).toMatchObject({ call: null }));
});

test('reads the answer to a typed message aloud once the voice is free, and ends an idle call', async () => {
  await change({ openai: { key: 'k-general' } });
  await tolva.call('PATCH', '/api/live/settings', { readTypedReplies: true, idleMinutes: 1 });
  await call();
  await waitForSocket();
  // The voice counts as busy from here until `response.done`, so the reply has to wait in the
  // queue.
  service.sendEvent('response.created');
  const reply = await tolva.ask('Hello');
  expect(service.received).toEqual([]);
  service.sendEvent('response.done');
  await vi.waitFor(() => expect(service.received).toHaveLength(1));
  expect(service.received[0]).toMatchObject({ type: 'response.create' });
  expect(JSON.stringify(service.received[0])).toContain(reply.text.slice(0, 20));

  const waitAfter = async (event: string) => {
    // The timers are replaced before the event is sent, so that the silence timer which the event
    // restarts is a fake one. Advancing it by 60,000 ms covers the one idle minute set above.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    service.sendEvent(event);
    await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0));
    vi.advanceTimersByTime(60_000);
    vi.useRealTimers();
    return (await running()).call;
  };
  // The sound of a long answer plays on after the service has sent it.
  expect(await waitAfter('output_audio_buffer.started')).not.toBeNull();
  // The service has finished generating, but the sound is still playing, so the silence timer
  // starts again instead of ending the call. Only after `output_audio_buffer.stopped` does a
  // silent minute end it.
  expect(await waitAfter('response.done')).not.toBeNull();
  expect(await waitAfter('output_audio_buffer.stopped')).toBeNull();
});

test('counts the tokens of a call, which a reached cap does not end', async () => {
  tolva.awayFromMidnight();
  await change({ openai: { key: 'k-general' } });
  // The response uses 140 tokens and the transcription 60. Neither reaches 150 alone, so the cap
  // takes effect only if both are counted.
  const caps = { stops: 'everything', server: { dailyTokens: 150 }, bots: {} };
  await tolva.call('PUT', '/api/usage/caps', caps);
  const { callId } = (await call()).body.call;
  await waitForSocket();
  const usage = {
    input_tokens: 100,
    output_tokens: 40,
    input_token_details: { cached_tokens: 30 },
  };
  // An event without usage adds up to zero tokens and must not add a row.
  service.sendEvent('response.created', { response: { usage: null } });
  service.sendEvent('response.done', { response: { usage } });
  // A transcription has its usage at the top level of the event, not under `response`, and is
  // counted for the transcription model.
  service.sendEvent('conversation.item.input_audio_transcription.completed', {
    usage: { type: 'tokens', input_tokens: 50, output_tokens: 10 },
  });
  const rows = () =>
    tolva.engine.db.all(
      'SELECT turnId, model, input, cachedInput, output, costUsd, isBilled FROM usage',
    );
  const shared = { turnId: callId, costUsd: null, isBilled: 1 };
  await vi.waitFor(() =>
    expect(rows()).toEqual([
      { ...shared, model: 'gpt-realtime', input: 100, cachedInput: 30, output: 40 },
      { ...shared, model: 'gpt-4o-mini-transcribe', input: 50, cachedInput: 0, output: 10 },
    ]),
  );
  // The refused call must not replace the running one, as a successful second call would.
  expect(await call()).toMatchObject({ status: 402, body: { code: 'spend_cap_reached' } });
  expect(await running()).toMatchObject({ call: { callId } });
});
