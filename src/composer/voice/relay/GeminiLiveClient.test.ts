// @vitest-environment jsdom

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GeminiLiveClient } from './GeminiLiveClient';
import { GeminiTranscriptionClient } from './GeminiTranscriptionClient';
import { createSimulatedAgent, type SimulatedAgent } from './testing/simulatedAgent';

/**
 * The slash and the space in the token show that it is encoded before it becomes part of the
 * address.
 */
const token = { ws_url: 'wss://agent.example/live', token: 'auth/1 2', model: 'models/m' };
const sound = {
  serverContent: {
    modelTurn: { parts: [{ inlineData: { mimeType: 'audio/pcm', data: 'AAAA' } }] },
  },
};
const createTranscription = (text: string) => ({ serverContent: { inputTranscription: { text } } });
const turnComplete = { serverContent: { turnComplete: true } };
const call = (id: string) => ({ toolCall: { functionCalls: [{ id, name: 'delegate' }] } });
/**
 * Gives the client a handle with which it can continue the session on a new connection.
 */
const resumable = (newHandle: string) => ({
  sessionResumptionUpdate: { resumable: true, newHandle },
});
/**
 * A complete turn is used for messages that the agent should answer aloud, an incomplete one for
 * messages that only add context.
 */
const turn = (text: string, isComplete = true) => ({
  clientContent: { turns: [{ role: 'user', parts: [{ text }] }], turnComplete: isComplete },
});
const response = (id: string, result = 'It rains.') => ({
  toolResponse: {
    functionResponses: [{ id, name: 'delegate', response: { result, scheduling: 'WHEN_IDLE' } }],
  },
});

// The pauses, timeouts and reconnects below depend on timers, so the tests move the clock
// themselves.
beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * Completes the handshake on the current socket. The tests also use it after a lost connection,
 * when the agent has a new socket.
 */
async function link(agent: SimulatedAgent) {
  agent.socket.open();
  agent.socket.receive({ setupComplete: {} });
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * The promise of the start is awaited only after the handshake, because it cannot settle before
 * that. Events of the start are dropped.
 */
async function start(Client = GeminiLiveClient) {
  const agent = createSimulatedAgent(token);
  const client = new Client(agent.options, agent.deps);
  const started = client.start();
  await link(agent);
  await started;
  agent.takeEvents();
  return { agent, client };
}

it('connects with the token, and sends microphone audio until it is muted', async () => {
  const { agent, client } = await start();
  const { socket, audio } = agent;
  expect(socket.address).toBe('wss://agent.example/live?access_token=auth%2F1%202');
  expect(audio.rate).toBe(24_000);
  agent.speakIntoMic();
  client.setMicMuted(true);
  // Muting twice must end the audio stream and drop the microphone only once. Sound made while
  // muted is not sent.
  client.setMicMuted(true);
  agent.speakIntoMic();
  client.setMicMuted(false);
  expect(socket.sent).toEqual([
    { setup: { model: 'models/m', sessionResumption: {} } },
    { realtimeInput: { audio: { mimeType: 'audio/pcm;rate=16000', data: 'AQI=' } } },
    { realtimeInput: { audioStreamEnd: true } },
  ]);
  expect(audio.dropMic).toHaveBeenCalledOnce();
  client.end();
  expect(socket.closedWith).toBe(1000);
  expect(audio.close).toHaveBeenCalled();
  // A timer left over after the end could still act on a call that no longer exists.
  expect(vi.getTimerCount()).toBe(0);
});

it('sends a new message only after the agent has finished speaking', async () => {
  const { agent, client } = await start();
  const { socket } = agent;
  socket.receive(createTranscription('Good '));
  socket.receive(createTranscription('morning'));
  socket.receive(sound);
  socket.receive({ serverContent: { outputTranscription: { text: 'Hel' } } });
  socket.receive({ serverContent: { outputTranscription: { text: 'lo' } } });
  // Each event carries the whole text so far, not only the new piece. The first sound of the agent
  // makes the user's phrase final, and the answer then gets a segment id of its own.
  expect(agent.takeEvents()).toEqual([
    ['heard', 's0', 'Good ', false],
    ['heard', 's0', 'Good morning', false],
    ['heard', 's0', 'Good morning', true],
    ['mode', 'speaking'],
    ['said', 'a1', 'Hel'],
    ['said', 'a1', 'Hello'],
  ]);
  // Emptying the log leaves out the setup, so the checks below see only what is sent from here on.
  socket.sent.length = 0;
  client.sendUserMessage('Later', { audio: true });
  // The agent has generated its whole turn, but its sound is still playing. The message therefore
  // waits until the playback ends too.
  socket.receive(turnComplete);
  expect(socket.sent).toEqual([]);
  agent.endPlayback();
  expect(socket.sent).toEqual([turn('Later')]);
  expect(agent.takeEvents()).toEqual([['mode', 'listening']]);

  socket.receive(sound);
  // An interruption discards the remaining sound, so the mode changes without waiting for the
  // playback to end.
  socket.receive({ serverContent: { interrupted: true } });
  expect(agent.audio.flush).toHaveBeenCalledOnce();
  expect(agent.takeEvents()).toEqual([
    ['mode', 'speaking'],
    ['mode', 'listening'],
  ]);
});

it('runs a tool only after the whole phrase was heard', async () => {
  const { agent } = await start();
  const { socket, delegate } = agent;
  socket.receive(createTranscription('Weather '));
  socket.receive(call('c1'));
  // The tool call waits for 400 ms without new words. "tomorrow" arrives after 300 ms and restarts
  // that wait, so the tool runs 700 ms after the call and not earlier.
  await vi.advanceTimersByTimeAsync(300);
  socket.receive(createTranscription('tomorrow'));
  await vi.advanceTimersByTimeAsync(399);
  expect(delegate).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  // The final phrase is reported before the tool runs, so the bot can work with all of the user's
  // words.
  expect(agent.takeEvents().at(-1)).toEqual(['heard', 's0', 'Weather tomorrow', true]);
  expect(delegate).toHaveBeenCalledExactlyOnceWith({}, { callId: 'c1' });
  expect(socket.sent.at(-1)).toEqual(response('c1'));

  // The user has not spoken yet, so the tool call is held back in case a phrase follows.
  socket.receive(call('c2'));
  // With no words heard since the last phrase, the wait is 2000 ms instead of 400 ms.
  await vi.advanceTimersByTimeAsync(1999);
  expect(delegate).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  expect(delegate).toHaveBeenCalledTimes(2);
});

it('ignores a tool call that is cancelled before or while it runs', async () => {
  const { agent } = await start();
  const { socket, delegate } = agent;
  socket.receive(call('c1'));
  socket.receive({ toolCallCancellation: { ids: ['c1'] } });
  // This is well beyond the longest wait of 2000 ms, so the call would have run by now if the
  // cancellation had not removed it.
  await vi.advanceTimersByTimeAsync(5000);
  expect(delegate).not.toHaveBeenCalled();

  // Keeps the resolve function of the running request, so that the test can deliver the answer
  // after the cancellation.
  let answer = (_: string) => {};
  delegate.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  socket.receive(call('c2'));
  await vi.advanceTimersByTimeAsync(2000);
  socket.receive({ toolCallCancellation: { ids: ['c2'] } });
  // The answer must not add anything to the log, so its length is compared before and after.
  const before = socket.sent.length;
  answer('Too late');
  await vi.advanceTimersByTimeAsync(0);
  expect(socket.sent).toHaveLength(before);
});

// The tool call is still waiting when the connection breaks, and it runs while the client is
// reconnecting. Its result and the message from the page are both kept for the new connection.
it('resumes the session after a lost connection, and sends what was held back', async () => {
  const { agent, client } = await start();
  agent.socket.receive(resumable('h1'));
  agent.socket.receive(call('c1'));
  agent.socket.receive(sound);
  agent.socket.loseConnection();
  client.sendUserMessage('Waits', { audio: false });
  await vi.advanceTimersByTimeAsync(2000);
  expect(agent.sockets).toHaveLength(2);
  await link(agent);
  // Only the setup with the saved handle is sent at first. The rest is held back because earlier
  // sound is still playing.
  expect(agent.socket.sent).toEqual([
    { setup: { model: 'models/m', sessionResumption: { handle: 'h1' } } },
  ]);
  // The audio that had already arrived is played to its end.
  agent.endPlayback();
  // The result goes out as a user turn with a prefix, not as a tool response, since the call came
  // in over the old connection. The message comes first and stays incomplete, so it asks for no
  // answer.
  expect(agent.socket.sent.slice(1)).toEqual([
    turn('Waits', false),
    turn('[OpenKovaBot] It rains.'),
  ]);
  // The microphone is kept across the reconnect, so it is not opened again.
  expect(agent.audio.startMic).toHaveBeenCalledOnce();
});

// Neither case has a handle for resuming, so the lost connection ends the call. An earlier goAway
// message changes the reason from a connection error to a timeout.
it.each([
  ['a lost connection', [], 'connection_lost'],
  ['an announced disconnect', [{ goAway: {} }], 'conversation_timeout'],
])('ends the call with the right reason after %s', async (_case, messages, reason) => {
  const { agent } = await start();
  for (const message of messages) agent.socket.receive(message);
  agent.socket.loseConnection();
  expect(agent.takeEvents()).toEqual([['ended', reason]]);
  expect(agent.audio.close).toHaveBeenCalled();
});

it('gives up after reconnecting twelve times', async () => {
  const { agent } = await start();
  agent.socket.receive(resumable('h1'));
  // Each round loses the connection and completes a new handshake, and none of this is reported to
  // the page. Only the thirteenth loss ends the call, although a handle is still available.
  for (let lines = 0; lines < 12; lines += 1) {
    agent.socket.loseConnection();
    await link(agent);
  }
  expect(agent.takeEvents()).toEqual([]);
  agent.socket.loseConnection();
  expect(agent.takeEvents()).toEqual([['ended', 'connection_lost']]);
});

// A closed connection puts its own close code into the error. An agent that stays silent for 20
// seconds gives 1006 instead.
it.each([
  [
    'closes the connection at the start',
    async (agent: SimulatedAgent) => agent.socket.loseConnection(1008),
    'gemini_1008',
  ],
  ['never answers', async () => void (await vi.advanceTimersByTimeAsync(20_000)), 'gemini_1006'],
])('reports an error when the agent %s', async (_case, simulateFailure, code) => {
  const agent = createSimulatedAgent(token);
  // The expectation is attached before the failure is simulated. Otherwise the promise could
  // reject while nothing handles it, and the test run would report an unhandled rejection.
  const started = expect(new GeminiLiveClient(agent.options, agent.deps).start()).rejects;
  const failed = started.toMatchObject({ code, message: expect.stringContaining('Gemini') });
  await simulateFailure(agent);
  await failed;
  // A failed start is reported only through the rejected promise, not also as the end of a call.
  expect(agent.takeEvents()).toEqual([]);
});

it('shows a notice when a phrase lasts too long, and removes it at its end', async () => {
  const { agent } = await start();
  const activity = (voiceActivityType: string) => ({ voiceActivity: { voiceActivityType } });
  agent.socket.receive(activity('ACTIVITY_START'));
  // The user's activity has lasted eight seconds without an end, which is when the notice appears.
  // The null after the end of the activity removes it.
  await vi.advanceTimersByTimeAsync(8000);
  expect(agent.takeEvents()).toEqual([['notice', expect.stringContaining('Gemini')]]);
  agent.socket.receive(activity('ACTIVITY_END'));
  expect(agent.takeEvents()).toEqual([['notice', null]]);
});

// Shows the different ways in which a phrase ends. "One" ends after a pause of 2000 ms, "Two" ends
// at once because the agent begins to answer, and "Three" needs a pause of only 400 ms because
// that answer is still running.
it('in transcription mode: reports each phrase and plays no sound', async () => {
  const { agent } = await start(GeminiTranscriptionClient);
  agent.socket.receive(createTranscription('One'));
  await vi.advanceTimersByTimeAsync(2000);
  agent.socket.receive(createTranscription('Two'));
  agent.socket.receive(sound);
  agent.socket.receive(createTranscription('Three'));
  await vi.advanceTimersByTimeAsync(400);
  // The fourth entry of a "heard" event tells whether the phrase is final. Events without that
  // entry are filtered out as well.
  const phrases = agent.takeEvents().filter(([, , , isFinal]) => isFinal);
  expect(phrases.map(([, segmentId, text]) => `${segmentId} ${text}`)).toEqual([
    's0 One',
    's1 Two',
    's2 Three',
  ]);
  expect(agent.audio.play).not.toHaveBeenCalled();
});
