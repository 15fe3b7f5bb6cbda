/*
 * Tests the session that links a voice agent with the engine, with both sides simulated and the
 * clock under the control of the tests. `openSession` starts a session and captures the callbacks
 * that it gives to the agent, so a test can speak as the user or call the delegate tool. Events
 * leave in batches that `deliver` answers, while commands mostly arrive through a waiting request
 * that stays open until the test answers or rejects it. The tests then compare the batches, the
 * calls to the agent and the reason for the end.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { RelayTransport } from '../../../engine/endpoints/live';
import { RelayCallSession } from './RelayCallSession';
import type { VoiceAgentOptions } from './voiceAgent';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * `next` is the number of commands the engine has issued so far, including those in this answer.
 * The following requests confirm it as `received`.
 */
type Answer = { commands: object[]; closed: boolean; next?: number; reason?: string };
interface Batch {
  /**
   * Marks the request that waits for commands. Requests without it carry events.
   */
  wait?: true;
  received: number;
  events: { type: string }[];
  /**
   * The position of the first event of the batch among all events of the call, which lets a
   * repeated batch be recognised.
   */
  from: number;
}

/** Opens a session with a simulated agent and engine. */
async function openSession(transport: Partial<RelayTransport> = {}) {
  let options = {} as VoiceAgentOptions;
  // Holds the latest waiting request only. Once it is settled, the session has to open another
  // before a test can send more commands.
  let answerPoll: { resolve: (answer: Answer) => void; reject: () => void } | undefined;
  const batches: Batch[] = [];
  const received: number[] = [];
  // Confirms a batch without sending commands. Tests replace single answers to simulate failures
  // or commands.
  const deliver = vi.fn(async (): Promise<Answer> => ({ commands: [], closed: false }));
  const agent = { sendUserMessage: vi.fn(), setMicMuted: vi.fn(), end: vi.fn() };
  const hooks = {
    onConnect: vi.fn(),
    onUserText: vi.fn(),
    onAgentText: vi.fn(),
    onNotice: vi.fn(),
    onEnd: vi.fn(),
    speak: vi.fn(),
    async request(fields: object) {
      const batch = fields as Batch;
      received.push(batch.received);
      expect(fields).toMatchObject({ sessionId: 's1', token: 't1' });
      // A waiting request is not recorded in `batches`, but its confirmed count is in `received`.
      if (batch.wait) {
        return new Promise<Answer>((resolve, reject) => {
          answerPoll = { resolve, reject };
        });
      }
      batches.push(batch);
      return deliver();
    },
  };
  const session = new RelayCallSession(
    { type: 'gemini', session: { session_id: 's1' }, relayToken: 't1', ...transport },
    hooks,
    async (given) => {
      // Keeps the options, because their callbacks and tools are the way in which the simulated
      // agent reaches the session.
      options = given;
      return agent;
    },
  );
  await session.start();
  const { callbacks, clientTools } = options;
  return {
    session,
    agent,
    hooks,
    callbacks,
    batches,
    /** The number of commands that each request has confirmed. */
    received,
    deliver,
    delegate: (callId: string) => clientTools.delegate?.({}, { callId }),
    hear: (text: string, final = true, segmentId = 's0') =>
      callbacks.onUserTranscript({ segmentId, text, final }),
    async answerPoll(answer: Answer) {
      answerPoll?.resolve(answer);
      // Advancing by 0 ms lets pending promises settle without moving the clock.
      await vi.advanceTimersByTimeAsync(0);
    },
    /** Sends commands from the engine to the agent. */
    async command(...commands: object[]) {
      answerPoll?.resolve({ commands, closed: false });
      await vi.advanceTimersByTimeAsync(0);
    },
    async close() {
      answerPoll?.resolve({ commands: [], closed: true });
      await vi.advanceTimersByTimeAsync(0);
    },
    async failPoll() {
      answerPoll?.reject();
      // Five seconds are enough for the session to open its next waiting request after a failure.
      await vi.advanceTimersByTimeAsync(5000);
    },
  };
}

it('sends all events to the engine in order, and repeats a batch after a failure', async () => {
  const { callbacks, batches, deliver } = await openSession();
  deliver.mockRejectedValueOnce(new Error('lost'));
  for (let i = 0; i < 45; i += 1) callbacks.onConnect({ sessionId: 's1' });
  await vi.advanceTimersByTimeAsync(1000);
  // A batch holds at most 20 events. The first one fails and is repeated from position 0 before
  // the rest follows, so 45 events take four requests.
  expect(batches.map(({ from, events }) => [from, events.length])).toEqual([
    [0, 20],
    [0, 20],
    [20, 20],
    [40, 5],
  ]);
});

it('reports what was heard and when, and how long the agent spoke', async () => {
  const { callbacks, hear, batches, hooks } = await openSession();
  hear('Wea', false);
  await vi.advanceTimersByTimeAsync(700);
  hear(' Weather? ');
  // A phrase of spaces alone is not reported. The one before it is trimmed, and its start is the
  // time of its first partial text.
  hear('  ', true, 's1');
  callbacks.onModeChange('speaking');
  await vi.advanceTimersByTimeAsync(300);
  callbacks.onModeChange('listening');
  callbacks.onDisconnect({ reason: 'Line lost' });
  await vi.advanceTimersByTimeAsync(0);
  expect(batches.flatMap(({ events }) => events)).toEqual([
    { type: 'heard', text: 'Weather?', startMs: 0, endMs: 700 },
    { type: 'spoke', startMs: 700, endMs: 1000 },
    { type: 'ended', reason: '' },
  ]);
  // The phrase was delivered, but no delegation followed it, so it is returned as text that the
  // bot has not received.
  expect(hooks.onEnd).toHaveBeenCalledExactlyOnceWith('Line lost', 'Weather?');
});

it('returns the answer of the bot to the agent, or announces it after eight seconds', async () => {
  const { delegate, command, agent, batches } = await openSession();
  const quick = delegate('call 1!');
  // The session removes the space and the exclamation mark from the id, so the engine has to
  // answer to `call1`.
  await command({ kind: 'speech', content: 'It rains.', delegationId: 'call1' });
  expect(await quick).toBe('It rains.');
  expect(batches[0]?.events).toEqual([{ type: 'delegate', id: 'call1', atMs: 0 }]);

  const slow = delegate('c2');
  // After eight seconds the tool call is settled with a provisional reply. The real answer can
  // then no longer be its result and reaches the agent as a message.
  await vi.advanceTimersByTimeAsync(8000);
  expect(await slow).toMatch(/will follow/);
  await command({ kind: 'speech', content: 'Done.', delegationId: 'c2' });
  expect(agent.sendUserMessage).toHaveBeenLastCalledWith('[OpenKovaBot] Done.', { audio: true });
});

it('confirms each command and runs it once, although both kinds of requests return it', async () => {
  const { hear, deliver, answerPoll, agent, received } = await openSession();
  const [one, two] = [{ content: 'One' }, { content: 'Two' }];
  deliver.mockResolvedValueOnce({ commands: [one, two], closed: false, next: 2 });
  hear('Hello');
  await vi.advanceTimersByTimeAsync(0);
  // One command with a `next` of 1 is the first of the call. Two have already run, so it is
  // skipped, whereas a `next` of 3 below marks a new one.
  await answerPoll({ commands: [one], closed: false, next: 1 });
  await answerPoll({ commands: [{ content: 'Three' }], closed: false, next: 3 });
  expect(agent.sendUserMessage.mock.calls.map(([text]) => text)).toEqual([
    '[OpenKovaBot] One',
    '[OpenKovaBot] Two',
    '[OpenKovaBot] Three',
  ]);
  // The first waiting request and the batch with the phrase confirm nothing yet. The later two
  // confirm what had arrived by either way.
  expect(received).toEqual([0, 0, 2, 3]);
});

it('returns what the bot has not received when the engine has lost the call', async () => {
  const { hear, delegate, deliver, hooks, agent, batches } = await openSession();
  hear('This is in the chat');
  // This delegation is delivered, so the phrase before it counts as received by the bot and is
  // missing from the returned text.
  void delegate('d1');
  await vi.advanceTimersByTimeAsync(0);
  hear('First,');
  await vi.advanceTimersByTimeAsync(0);
  deliver.mockRejectedValueOnce(new Error('restarting'));
  deliver.mockResolvedValue({ commands: [], closed: true, reason: 'engine_restarted' });
  hear('call Ann');
  void delegate('d2');
  hear('and th', false);
  await vi.advanceTimersByTimeAsync(1000);
  // The delegated phrase, "First,", the failed batch and its repetition, whose answer closes the
  // call.
  expect(batches).toHaveLength(4);
  // "First," was delivered but not delegated, the delegation of "call Ann" was not confirmed, and
  // "and th" is still a partial transcript. All three are returned.
  const unsent = 'First,\ncall Ann\nand th';
  expect(hooks.onEnd).toHaveBeenCalledExactlyOnceWith('engine_restarted', unsent);
  expect(agent.end).toHaveBeenCalledOnce();
});

it('waits until the user stops speaking before the agent announces something', async () => {
  const { hear, command, agent } = await openSession();
  hear('And then', false);
  await command({ kind: 'speech', content: 'One' }, { kind: 'thinking', content: 'Two' });
  // A thinking command asks for no spoken answer, so it does not wait for the user. The speech
  // command is held until the phrase is final.
  expect(agent.sendUserMessage.mock.calls).toEqual([['[OpenKovaBot] Two', { audio: false }]]);
  hear('And then we go');
  expect(agent.sendUserMessage).toHaveBeenLastCalledWith('[OpenKovaBot] One', { audio: true });

  hear('Hm', false, 's1');
  await command({ content: 'Three' });
  // The phrase "Hm" is never finished. After eight seconds the announcement is made anyway, so a
  // lost final transcript cannot hold it back forever. A command without a kind is treated as
  // speech.
  await vi.advanceTimersByTimeAsync(8000);
  expect(agent.sendUserMessage).toHaveBeenLastCalledWith('[OpenKovaBot] Three', { audio: true });
});

it('in verbatim mode: delegates every phrase and speaks the answers itself', async () => {
  const { session, hear, command, hooks, agent, batches } = await openSession({ verbatim: true });
  hear('One');
  hear('Two', true, 's1');
  await command({ kind: 'speech', content: 'Answer' }, { kind: 'thinking', content: 'Aside' });
  const events = batches.flatMap((batch) => batch.events);
  // The session itself creates a delegation after each phrase and numbers them, as the agent calls
  // no tool here.
  expect(events).toMatchObject([
    { type: 'heard', text: 'One' },
    { type: 'delegate', id: 'utterance-1' },
    { type: 'heard', text: 'Two' },
    { type: 'delegate', id: 'utterance-2' },
  ]);
  expect(hooks.speak.mock.calls).toEqual([['Answer']]);
  // The microphone is muted while an answer is read aloud. Otherwise the agent would take the
  // answer for a new request of the user.
  session.voiceSpeaking(true);
  session.voiceSpeaking(false);
  session.setMuted(true);
  // The end of the reading does not switch the microphone on again while the user has muted it,
  // hence the last `true`.
  session.voiceSpeaking(false);
  expect(agent.setMicMuted.mock.calls).toEqual([[true], [false], [true], [true]]);
  expect(agent.sendUserMessage).not.toHaveBeenCalled();
});

it('releases the microphone when the engine ends the call or is unreachable', async () => {
  const ended = await openSession();
  const answer = ended.delegate('c1');
  // Commands after a close in the same answer are not run, and the open delegation is settled so
  // that the agent does not wait for it.
  await ended.command({ type: 'close' }, { content: 'Too late' });
  expect(await answer).toMatch(/will follow/);
  expect(ended.agent.sendUserMessage).not.toHaveBeenCalled();

  const closed = await openSession();
  await closed.close();

  const gone = await openSession();
  // Four failed requests in a row are tolerated, and the fifth ends the call.
  for (let failures = 0; failures < 4; failures += 1) await gone.failPoll();
  expect(gone.agent.end).not.toHaveBeenCalled();
  await gone.failPoll();

  const reasons = [ended, closed, gone].map(({ hooks, agent }) => {
    expect(agent.end).toHaveBeenCalledOnce();
    return hooks.onEnd.mock.calls;
  });
  expect(reasons).toEqual([[['closed', '']], [['closed', '']], [['relay_unavailable', '']]]);
  // No retry, waiting period or delegation limit of the three sessions is left running.
  expect(vi.getTimerCount()).toBe(0);
});

it('sends no more events after the user has hung up', async () => {
  const { session, callbacks, hooks, hear, batches } = await openSession();
  // The user ended this call, so the session neither reports the end through `onEnd` nor sends
  // what the agent still delivers.
  session.close();
  hear('Still there?');
  callbacks.onDisconnect({ reason: 'connection_lost' });
  await vi.advanceTimersByTimeAsync(0);
  expect(batches).toEqual([]);
  expect(hooks.onEnd).not.toHaveBeenCalled();
});
