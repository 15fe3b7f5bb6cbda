// @vitest-environment jsdom

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ElevenLabsClient, pcmRateOf } from './ElevenLabsClient';
import { createSimulatedAgent } from './testing/simulatedAgent';

const token = {
  signed_url: 'wss://agent.example/signed',
  instructions: 'Be kind.',
  voice_id: 'v1',
};
/**
 * The rate in this format differs from the default of 16,000 Hz, so a test can tell that the
 * client has read it.
 */
const metadata = {
  type: 'conversation_initiation_metadata',
  conversation_initiation_metadata_event: { agent_output_audio_format: 'pcm_22050' },
};
const audio = (event_id: number) => ({
  type: 'audio',
  audio_event: { audio_base_64: 'AAAA', event_id },
});
const complete = { type: 'agent_response_complete' };

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * Returns a client that is ready for a conversation. The start settles only after the metadata has
 * arrived, so awaiting it earlier would block the test. Events of the setup are dropped, but the
 * sent messages stay in the log.
 */
async function start() {
  const agent = createSimulatedAgent(token);
  const client = new ElevenLabsClient(agent.options, agent.deps);
  const started = client.start();
  agent.socket.open();
  agent.socket.receive({ type: 'ping', ping_event: { event_id: 7 } });
  agent.socket.receive(metadata);
  await started;
  agent.takeEvents();
  return { agent, client };
}

// A rate outside 8,000 to 48,000 Hz, another encoding or a missing format falls back to 16,000 Hz.
it.each([
  ['pcm_8000', 8000],
  ['pcm_48000', 48_000],
  ['pcm_96000', 16_000],
  ['ulaw_8000', 16_000],
  [undefined, 16_000],
])('plays the audio format %s at %i Hz', (format, rate) => {
  expect(pcmRateOf(format)).toBe(rate);
});

// The log also holds the messages of the start: the setup comes first, then the reply to the ping
// that arrived before the metadata. The audio flag decides whether a text counts as a user message
// or only as context.
it('sends its setup, replies to pings, and sends microphone audio and messages', async () => {
  const { agent, client } = await start();
  agent.speakIntoMic();
  client.sendUserMessage('Aside', { audio: false });
  client.sendUserMessage('Aloud', { audio: true });
  expect(agent.socket.sent).toEqual([
    {
      type: 'conversation_initiation_client_data',
      conversation_config_override: {
        agent: { prompt: { prompt: 'Be kind.' } },
        tts: { voice_id: 'v1' },
      },
    },
    { type: 'pong', event_id: 7 },
    { user_audio_chunk: 'AQI=' },
    { type: 'contextual_update', text: 'Aside' },
    { type: 'user_message', text: 'Aloud' },
  ]);
  expect(agent.audio.rate).toBe(22_050);
});

it('reports what both sides say, and stops playing when the user interrupts', async () => {
  const { agent } = await start();
  const { socket } = agent;
  socket.receive({
    type: 'user_transcript',
    user_transcription_event: { user_transcript: ' Good morning ' },
  });
  socket.receive(audio(3));
  socket.receive({ type: 'agent_response', agent_response_event: { agent_response: 'Hello you' } });
  // The interruption has the id 4, so the audio event 4 that follows still belongs to the
  // interrupted answer and is dropped. Only event 3 is played.
  socket.receive({ type: 'interruption', interruption_event: { event_id: 4 } });
  // The correction has the same segment id, a1, as the answer, so the receiver can replace "Hello
  // you" with "Hello".
  socket.receive({
    type: 'agent_response_correction',
    agent_response_correction_event: { corrected_agent_response: 'Hello' },
  });
  socket.receive(audio(4));
  expect(agent.takeEvents()).toEqual([
    ['heard', 's0', 'Good morning', true],
    ['mode', 'speaking'],
    ['said', 'a1', 'Hello you'],
    ['mode', 'listening'],
    ['said', 'a1', 'Hello'],
  ]);
  expect(agent.audio.play).toHaveBeenCalledOnce();
});

it('waits up to three seconds for the rest of an answer', async () => {
  const { agent } = await start();
  agent.socket.receive(audio(1));
  agent.endPlayback();
  await vi.advanceTimersByTimeAsync(2999);
  // This audio arrives one millisecond before the silence delay ends and cancels it. The next
  // pause gets three full seconds again, so the agent still counts as speaking after another 2999
  // ms.
  agent.socket.receive(audio(2));
  agent.endPlayback();
  await vi.advanceTimersByTimeAsync(2999);
  expect(agent.takeEvents()).toEqual([['mode', 'speaking']]);
  // Playback is already idle, so the end of the answer switches to listening at once and leaves no
  // timer running.
  agent.socket.receive(complete);
  expect(agent.takeEvents()).toEqual([['mode', 'listening']]);
  expect(vi.getTimerCount()).toBe(0);
});

it('responds to each tool call, also to a failed or unknown one', async () => {
  const { agent } = await start();
  // The first call to the bot succeeds and the second one fails. The third tool call must not
  // reach the bot at all.
  agent.delegate.mockResolvedValueOnce('It rains.').mockRejectedValueOnce(new Error('no'));
  const calls = [
    ['t1', 'delegate'],
    ['t2', 'delegate'],
    ['t3', 'toString'],
  ];
  for (const [tool_call_id, tool_name] of calls) {
    agent.socket.receive({
      type: 'client_tool_call',
      client_tool_call: { tool_call_id, tool_name },
    });
    // Advancing by zero lets the promises of this call settle, so the replies are logged in the
    // order of the calls.
    await vi.advanceTimersByTimeAsync(0);
  }
  const result = (tool_call_id: string, text: string, is_error: boolean) => ({
    type: 'client_tool_result',
    tool_call_id,
    result: text,
    is_error,
  });
  expect(agent.socket.sent.slice(-3)).toEqual([
    result('t1', 'It rains.', false),
    result('t2', 'The request failed.', true),
    result('t3', 'There is no tool named toString.', true),
  ]);
});

it('distinguishes a lost connection from a failed start', async () => {
  const { agent } = await start();
  // After the start, a lost connection is reported as an event. Before it, the promise of the
  // start rejects instead, with the close code in the error code.
  agent.socket.loseConnection();
  expect(agent.takeEvents()).toEqual([['ended', 'connection_lost']]);

  const refused = createSimulatedAgent(token);
  const started = new ElevenLabsClient(refused.options, refused.deps).start();
  refused.socket.loseConnection(1008);
  await expect(started).rejects.toMatchObject({ code: 'elevenlabs_1008' });

  const denied = createSimulatedAgent(token);
  // The connection succeeds here, but the user denies the microphone. The original error has to
  // reach the caller, and the open socket has to be closed normally.
  denied.audio.startMic.mockRejectedValueOnce(new DOMException('no', 'NotAllowedError'));
  const asked = new ElevenLabsClient(denied.options, denied.deps).start();
  denied.socket.open();
  denied.socket.receive(metadata);
  await expect(asked).rejects.toMatchObject({ name: 'NotAllowedError' });
  expect(denied.socket.closedWith).toBe(1000);
});
