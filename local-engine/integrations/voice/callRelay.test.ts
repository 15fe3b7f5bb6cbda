/*
 * Plays the page's side of a voice call against a real engine and simulated voice services. A test
 * stores a provider and its key, starts a call, and then uses the relay: it posts numbered events,
 * such as heard speech or a delegated request, and receives numbered commands to speak. Both
 * directions repeat what was not confirmed, so many tests send or request something twice and
 * expect it to take effect once. The others cover what is sent to the providers and how a call
 * ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { TestModel } from '../models/testModel';
import { TestVoiceAgents } from './testVoiceAgents';

let tolva: TestEngine;
let agents: TestVoiceAgents;

beforeEach(async () => {
  // The voice services start first because the engine needs their address when it starts.
  agents = await TestVoiceAgents.start();
  tolva = await TestEngine.start({ testProviderUrl: agents.url });
});
afterEach(async () => {
  await Promise.all([tolva.remove(), agents.stop()]);
});

interface Transport {
  type: string;
  relayToken: string;
  session: Record<string, string>;
}
type Command = { type?: string; kind?: string; content?: string; delegationId?: string };

const setUp = (provider: string, tts: object) =>
  tolva.call('PUT', '/api/config', { tts, live: { provider } });

async function call() {
  const { id: botId } = await tolva.mainBot();
  const body = { botId, client: 'web' };
  return tolva.call<{ call: { callId: string }; transport: Transport }>(
    'POST',
    '/api/live/session',
    body,
  );
}

/** Starts a call and returns the page's side of the relay. */
async function openRelay() {
  // Merges the call into the response so that callId and transport can be taken from one object.
  const { callId, transport } = await call().then(({ body }) => ({ ...body, ...body.call }));
  const pass = { sessionId: transport.session.session_id, token: transport.relayToken };
  const ask = async (fields: object) =>
    (
      await tolva.call<{ commands: Command[]; closed: boolean }>('POST', '/api/live/relay', {
        ...pass,
        ...fields,
      })
    ).body;
  /** Returns everything that the agent has to say until it has spoken this often. */
  async function listen(times: number) {
    // Asks again until enough commands have come. The number already collected is sent as
    // "received", which confirms those commands, so each response brings only later ones. If fewer
    // commands come than expected, the loop goes on until the test times out.
    const said: Command[] = [];
    while (said.length < times) {
      const { commands } = await ask({ wait: true, received: said.length });
      said.push(...commands);
    }
    return said;
  }
  return { callId, ask, pass, poll: () => ask({ wait: true }), listen };
}

const heardEvent = (text: string) => ({ type: 'heard', text, startMs: 0, endMs: 1 });
const texts = async (role: string) =>
  (await tolva.messages()).filter((one) => one.role === role).map(({ text }) => text);

test('requests a Gemini token with the call instructions and does not expose the API key', async () => {
  // With no provider chosen the call is unsupported; with a provider but no key it is not
  // configured. The two cases have different codes.
  expect(await call()).toMatchObject({ body: { code: 'live_service_unsupported' } });
  await setUp('gemini', {});
  expect(await call()).toMatchObject({ status: 409, body: { code: 'live_not_configured' } });
  const { body: config } = await setUp('gemini', { geminiKey: 'k-gemini' });
  expect(config.live).toMatchObject({ ready: true });

  const { body } = await call();
  expect(body.transport).toMatchObject({
    type: 'gemini',
    session: { token: 'auth_tokens/pass-1', model: 'models/gemini-3.8-live' },
  });
  expect(body.transport.session.ws_url).toMatch(/^ws:\/\/127.0.0.1:\d+\/ws\/google/);
  expect(JSON.stringify(body)).not.toContain('k-gemini');
  // The request that the service saw last is the one for the token. The key belongs there and, as
  // checked above, not in the response to the page.
  const [{ key, body: asked }] = agents.requests.slice(-1) as [(typeof agents.requests)[0]];
  expect(key).toBe('k-gemini');
  const setup = asked.bidiGenerateContentSetup as Record<string, unknown>;
  expect(JSON.stringify(setup.systemInstruction)).toContain('Never answer anything yourself');
  // join() without an argument separates with commas, so the mask must name each field of the
  // setup in the same order.
  expect(asked.fieldMask).toBe(Object.keys(setup).join());

  await tolva.call('PATCH', '/api/live/settings', { freeTalk: true });
  await call();
  expect(JSON.stringify(agents.requests.at(-1)?.body)).toContain('Small talk you answer yourself');
});

test('reuses its ElevenLabs agent, and creates a new one if it was deleted', async () => {
  await setUp('elevenlabs', { provider: 'elevenlabs', key: 'k-eleven', voice: 'voice-1' });
  const { session } = (await call()).body.transport;
  expect(session.signed_url).toContain('agent_id=agent-1');
  expect(session).toMatchObject({ voice_id: 'voice-1', instructions: expect.any(String) });
  // splice(0) empties the record, so each check sees just the requests made since the previous
  // one. The query is cut off because it varies.
  const paths = () => agents.requests.splice(0).map(({ path }) => path.split('?')[0]);
  const signing = '/convai/conversation/get-signed-url';
  expect(paths()).toEqual(['/convai/tools', '/convai/agents/create', signing]);
  await call();
  // The tool and the agent exist already, so the second call needs only a signed URL.
  expect(paths()).toEqual([signing]);
  agents.deleted.add('agent-1');
  expect((await call()).body.transport.session.signed_url).toContain('agent_id=agent-2');
});

test('sends a spoken request to the bot once and returns the answer to the call', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  const { ask, poll } = await openRelay();
  // This request is already waiting when the events arrive, so the answer must reach a poll that
  // is open, not just a later one.
  const answer = poll();
  const events = [
    heardEvent('What can you do'),
    heardEvent('for me?'),
    { type: 'delegate', id: 'd1' },
  ];
  // "from" is the number of the first event in the list. These three are 0 to 2, so in the
  // repeated list only "spoke", number 3, is new, and the next request starts at 4.
  await ask({ events, from: 0 });
  // The page has missed the response, so it sends the events again.
  await ask({ events: [...events, { type: 'spoke', startMs: 0, endMs: 1 }], from: 0 });
  const { commands } = await answer;
  expect(commands).toMatchObject([{ kind: 'speech', delegationId: 'd1' }]);
  const asked = await texts('user');
  // Two pieces of heard speech before one delegation become a single message, joined by a line
  // break.
  expect(asked).toEqual(['What can you do\nfor me?']);
  const [botText] = (await texts('bot')).slice(-1);
  expect(botText?.replaceAll('*', '')).toContain(commands[0]?.content?.slice(0, 20));

  // Nothing new was said before d2, so the engine repeats the last answer under the new id and the
  // bot gets no second message.
  const again = ask({ wait: true, received: 1 });
  await ask({ events: [{ type: 'delegate', id: 'd2' }], from: 4, received: 1 });
  expect((await again).commands).toMatchObject([
    { delegationId: 'd2', content: commands[0]?.content },
  ]);
  expect(await texts('user')).toEqual(asked);
});

test('refers approvals to the chat once, and continues in the call after the decision', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  const { ask, listen } = await openRelay();
  // The practice bot responds to "ask" with a request for approval, which cannot be decided by
  // voice. The call therefore gets a pointer to the chat.
  await ask({ events: [heardEvent('ask'), { type: 'delegate', id: 'd1' }], from: 0, received: 0 });
  const [question] = await listen(1);
  expect(question?.content).toMatch(/decide this in the chat/);
  const { threadId } = await tolva.mainBot();
  const requestId = (await tolva.messages()).at(-1)?.card?.requestId;
  await tolva.call('POST', `/api/threads/${threadId}/respond`, { requestId, behavior: 'allow' });
  // This listener starts at 0 again, so the unconfirmed question comes first and the answer after
  // it. A second pointer to the chat would take the place of the answer.
  const [first, answer] = await listen(2);
  expect(first).toEqual(question);
  expect(answer).toMatchObject({ kind: 'speech' });
  expect(answer?.content).not.toMatch(/decide this in the chat/);
});

test('repeats what the agent has to say until the page has received it', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  const { ask, listen } = await openRelay();
  await ask({ events: [heardEvent('help'), { type: 'delegate', id: 'd1' }], from: 0, received: 0 });
  const answer = await listen(1);
  // The response to the last request was lost.
  expect(await ask({ wait: true, received: 0 })).toMatchObject({ commands: answer, next: 1 });
  // Confirming with received: 1 empties the list, but "next" stays 1, because commands are
  // numbered over the whole call.
  expect(await ask({ events: [], from: 2, received: 1 })).toMatchObject({ commands: [], next: 1 });
});

test('reads each answer aloud once if the user speaks while the bot answers', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  const { ask, listen } = await openRelay();
  // Each use sends two events, so the following one starts two numbers higher: 0, 2, then 4 for
  // the single event after them.
  const say = (text: string, id: string, from: number) =>
    ask({ events: [heardEvent(text), { type: 'delegate', id }], from, received: 0 });
  await say('slow', 'd1', 0);
  await say('table', 'd2', 2);
  // The agent delegates again, although the user has said nothing new.
  await ask({ events: [{ type: 'delegate', id: 'd3' }], from: 4, received: 0 });
  const said = await listen(3);
  // The first answer is spoken for d1. The delegation d3 takes over the request of d2, so d2 gets
  // only a silent "thinking" and the second answer is spoken once, for d3.
  expect(said).toMatchObject([
    { kind: 'speech', delegationId: 'd1' },
    { kind: 'thinking', delegationId: 'd2' },
    { kind: 'speech', delegationId: 'd3' },
  ]);
  await tolva.waitUntilIdle();
  const answers = await texts('bot');
  expect(said[0]?.content?.slice(0, 20)).toBe(answers.at(-2)?.slice(0, 20));
  expect(said[2]?.content?.slice(0, 20)).toBe(answers.at(-1)?.slice(0, 20));
});

test('a request spoken while the chat is summarised is done and read aloud once', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  const model = await TestModel.start();
  await tolva.connectModel(model);
  // About 13,000 characters, long enough that the next message makes the engine summarise the chat
  // first.
  const story = 'Everything about the lighthouse. '.repeat(400);
  await tolva.ask(story);
  let release = () => {};
  const after = new Promise<void>((resolve) => {
    release = resolve;
  });
  // The first reply is the summary, held back until release() is called. The second answers both
  // spoken requests. The third would appear as the last bot message if the engine ran a turn too
  // many.
  model.replies = [{ text: 'A story.', after }, { text: 'Both are done.' }, { text: 'Once more.' }];
  const { ask, listen } = await openRelay();
  const say = (text: string, id: string, from: number) =>
    ask({ events: [heardEvent(text), { type: 'delegate', id }], from, received: 0 });
  await say(story, 'd1', 0);
  // Request 1 was the typed story and request 2 is the summary. Waiting for it ensures that the
  // next words are spoken while the summary is still running.
  await expect.poll(() => model.requests.length).toBe(2);
  await say('Book a table', 'd2', 2);
  release();
  await tolva.waitUntilIdle();
  // Both requests are answered in one turn, so the older delegation is closed without speech and
  // the newer one carries the answer.
  expect(await listen(2)).toMatchObject([
    { kind: 'thinking', delegationId: 'd1' },
    { kind: 'speech', delegationId: 'd2', content: 'Both are done.' },
  ]);
  expect((await texts('bot')).at(-1)).toBe('Both are done.');
  await model.stop();
});

test('ends a silent call only after its last answer has been read aloud', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  await tolva.call('PATCH', '/api/live/settings', { idleMinutes: 1 });
  const { callId } = await openRelay();
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // Faked only once the call is open, because opening it uses real network requests. From here the
  // relay is called directly instead of over HTTP.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    // 840 characters take a while to read aloud. After 90 seconds the idle minute has passed, yet
    // the call is still open; after 150 seconds it has ended, so the silence is counted from the
    // end of the speech.
    w.liveCalls.findRelay(w, callId)?.readAloud('A long story. '.repeat(60));
    vi.advanceTimersByTime(90_000);
    expect(w.liveCalls.findCall(w)).not.toBeNull();
    vi.advanceTimersByTime(60_000);
    expect(w.liveCalls.findCall(w)).toBeNull();
  } finally {
    // Restored even if a check fails, since the cleanup and the later tests depend on real timers.
    vi.useRealTimers();
  }
});

test('only the page of a call can use its relay, and it is notified when the call ends', async () => {
  await setUp('gemini', { geminiKey: 'k' });
  const { callId, ask, poll, pass } = await openRelay();
  const stranger = { ...pass, token: 'guess', wait: true };
  // The session id is right and only the token is wrong, so the id alone does not open the relay.
  expect((await tolva.call('POST', '/api/live/relay', stranger)).status).toBe(403);
  const waiting = poll();
  // Another window ends the call.
  await tolva.call('POST', '/api/live/call/end', { callId });
  // A waiting poll is released with a "close" command. Later requests get no commands, just the
  // statement that the call is closed.
  expect(await waiting).toEqual({ commands: [{ type: 'close' }], closed: true, next: 1 });
  expect(await ask({ events: [], from: 0 })).toEqual({ commands: [], closed: true });

  const second = await openRelay();
  // Here the page itself reports the end, and the engine must then forget the call.
  await second.ask({ events: [{ type: 'ended', reason: 'connection_lost' }], from: 0 });
  expect((await tolva.call('GET', '/api/live/call')).body).toMatchObject({ call: null });

  const third = await openRelay();
  // The restarted engine has no such call any more. It answers the old page with a reason instead
  // of an error, so the page can tell a restart from a normal end.
  tolva = await tolva.restart();
  const events = [heardEvent('Are you there?')];
  const reason = 'engine_restarted';
  expect(await third.ask({ events, from: 0 })).toEqual({ commands: [], closed: true, reason });
});
