/*
 * Runs live voice calls in the browser against test agents that speak the message formats of
 * Gemini and ElevenLabs. The page opens its WebSocket to a service, a route in the test forwards
 * it to `agents`, and the test plays the service by sending messages and reading what arrived. A
 * table holds the messages of each service, so one test body covers both. Patched audio and
 * microphone functions show what the page plays and records. Scripts and routes have to be
 * installed before the page loads, and the call starts after that.
 */
import type { Page } from '@playwright/test';
import { WebSocket } from 'ws';
import { TestVoiceAgents } from '../local-engine/integrations/voice/testVoiceAgents';
import { expect, test as withEngine } from './engine';
import {
  microphoneLaunchOptions,
  readMicrophoneTracks,
  recordMicrophoneTracks,
} from './fakeMediaDevices';

const test = withEngine.extend<{ agents: TestVoiceAgents }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright requires a destructuring pattern here
  agents: async ({}, use) => {
    const agents = await TestVoiceAgents.start();
    await use(agents);
    await agents.stop();
  },
  // The dependency on `agents` makes the test agents run before the engine is given their address.
  engineEnv: async ({ agents }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: agents.url }),
});

test.use({ launchOptions: microphoneLaunchOptions });

/**
 * The page's policy allows only the addresses of the two real services, so their WebSocket
 * connections are forwarded to the test agents.
 */
const routeToTestAgents = (page: Page, agents: TestVoiceAgents) =>
  page.routeWebSocket(
    (url) => url.port === new URL(agents.url).port,
    (pageSocket) => {
      const agentSocket = new WebSocket(pageSocket.url());
      // Holds what the page sends before the connection to the agent is open, as `ws` throws when
      // it has to send while still connecting.
      const queue: (string | Buffer)[] = [];
      agentSocket.on('open', () => {
        // `splice(0)` empties the queue and returns its messages in their order, so the page's
        // first message also arrives first.
        for (const message of queue.splice(0)) agentSocket.send(message);
      });
      // `ws` delivers a buffer even for text, and the page expects text messages.
      agentSocket.on('message', (data) => pageSocket.send(String(data)));
      // The page sees the same code, 1011, however the agent's side ended. A broken connection has
      // no code of its own that could be passed on.
      agentSocket.on('close', () => pageSocket.close({ code: 1011 }));
      pageSocket.onMessage((message) => {
        if (agentSocket.readyState === WebSocket.OPEN) agentSocket.send(message);
        else queue.push(message);
      });
      pageSocket.onClose(() => agentSocket.close());
    },
  );

/** Tracks the audio buffers that are playing. */
const recordPlayingSounds = (page: Page) =>
  page.addInitScript(() => {
    const playing = new Set<AudioBufferSourceNode>();
    // Makes the set reachable for `countPlayingSounds`, which runs in the page later.
    Object.assign(window, { playing });
    const { start, stop } = AudioBufferSourceNode.prototype;
    // Wraps the browser's own method and still calls it with the same arguments. A sound leaves
    // the set when it ends by itself or when the page stops it.
    AudioBufferSourceNode.prototype.start = function (...when) {
      playing.add(this);
      this.addEventListener('ended', () => playing.delete(this));
      start.apply(this, when);
    };
    AudioBufferSourceNode.prototype.stop = function (...when) {
      // Removed at once, because the "ended" event comes later than the call.
      playing.delete(this);
      stop.apply(this, when);
    };
  });
const countPlayingSounds = (page: Page) =>
  page.evaluate(() => (window as unknown as { playing: Set<unknown> }).playing.size);

/** Ten seconds of silence at the agent's sample rate. */
const createSilence = (rate: number) => Buffer.alloc(rate * 2 * 10).toString('base64');

interface VoiceAgent {
  name: string;
  tts: object;
  hello: object;
  /**
   * Matches one audio message with at least 4000 characters of data, so an empty or tiny piece
   * does not count as working audio.
   */
  microphone: RegExp;
  /**
   * Builds the message by which the service reports what the user said.
   */
  heard: (text: string) => object;
  answer: object[];
  interruption: object;
  call: object;
  /**
   * Requires a result of at least five characters for "call-1", so an empty answer to the tool
   * call fails.
   */
  result: RegExp;
}

const voiceAgents: VoiceAgent[] = [
  {
    name: 'gemini',
    tts: { geminiKey: 'k-secret' },
    hello: { setupComplete: {} },
    microphone: /"realtimeInput":{"audio":{"mimeType":"audio\/pcm;rate=16000","data":"\S{4000}/,
    heard: (text) => ({ serverContent: { inputTranscription: { text } } }),
    answer: [
      { serverContent: { outputTranscription: { text: 'Let me see.' } } },
      {
        serverContent: {
          modelTurn: {
            parts: [
              { inlineData: { mimeType: 'audio/pcm;rate=24000', data: createSilence(24_000) } },
            ],
          },
        },
      },
    ],
    interruption: { serverContent: { interrupted: true } },
    call: { toolCall: { functionCalls: [{ id: 'call-1', name: 'delegate', args: {} }] } },
    result: /"toolResponse":{"functionResponses":\[{"id":"call-1".*"result":"([^"]{5,})/,
  },
  {
    name: 'elevenlabs',
    tts: { key: 'k-secret' },
    hello: {
      type: 'conversation_initiation_metadata',
      conversation_initiation_metadata_event: { agent_output_audio_format: 'pcm_16000' },
    },
    microphone: /"user_audio_chunk":"\S{4000}/,
    heard: (text) => ({
      type: 'user_transcript',
      user_transcription_event: { user_transcript: text },
    }),
    answer: [
      { type: 'agent_response', agent_response_event: { agent_response: 'Let me see.' } },
      { type: 'audio', audio_event: { audio_base_64: createSilence(16_000), event_id: 1 } },
    ],
    interruption: { type: 'interruption', interruption_event: { event_id: 2 } },
    call: {
      type: 'client_tool_call',
      client_tool_call: { tool_call_id: 'call-1', tool_name: 'delegate', parameters: {} },
    },
    result: /"client_tool_result","tool_call_id":"call-1","result":"([^"]{5,})/,
  },
];

for (const voice of voiceAgents) {
  test(`a live call through ${voice.name} reaches the bot and reports a lost connection`, async ({
    page,
    context,
    engine,
    agents,
  }) => {
    const setUp = { tts: voice.tts, live: { provider: voice.name } };
    await engine.send('PUT', '/api/config', setUp);
    // An init script applies to pages loaded later and a route to sockets opened later, so all
    // three must be in place before `goto`.
    await Promise.all([
      recordMicrophoneTracks(page),
      recordPlayingSounds(page),
      routeToTestAgents(page, agents),
    ]);
    await page.goto(engine.url);
    await page.getByRole('button', { name: 'Start a live voice call' }).click();
    // The page speaks first. The greeting of the service is sent once that first message has
    // arrived.
    await expect.poll(() => agents.received.length).toBe(1);
    agents.sendMessage(voice.hello);
    const bar = page.locator('.live-call-bar');
    await expect(bar).toContainText('Live with Tolva');
    // Serialises the whole list again at each poll, so the pattern may match any message received
    // so far.
    const getReceived = () => JSON.stringify(agents.received);
    await expect.poll(getReceived).toMatch(voice.microphone);

    agents.sendMessage(voice.heard('What can you do?'));
    await expect(bar).toContainText('What can you do?');
    for (const piece of voice.answer) agents.sendMessage(piece);
    await expect(bar).toContainText('Let me see.');
    // The answer holds ten seconds of silence, for Gemini 24,000 × 2 × 10 = 480,000 bytes. That is
    // long enough for the sound to be still playing when the interruption arrives.
    await expect.poll(() => countPlayingSounds(page)).toBe(1);
    agents.sendMessage(voice.interruption);
    await expect.poll(() => countPlayingSounds(page)).toBe(0);

    // The service asks the page to delegate. The phrase then goes to the bot as a user message,
    // and the service gets a result back.
    agents.sendMessage(voice.call);
    await expect.poll(getReceived).toMatch(voice.result);
    await expect(page.locator('.message--user').last()).toContainText('What can you do?');
    // The bot already has the phrase, so it cannot be sent again.
    await expect(bar.getByRole('button', { name: 'Confirmed by server ✓' })).toBeDisabled();

    expect(await readMicrophoneTracks(page)).toEqual(['live on']);
    // Cuts the connection without a closing handshake, as a lost line would.
    agents.line?.terminate();
    await expect(page.getByRole('alert')).toContainText('the line to the voice service was lost');
    await expect.poll(() => readMicrophoneTracks(page)).toEqual(['ended on']);
    // The engine must also have forgotten the call, not just the page.
    await expect.poll(() => engine.read('/api/live/call')).toMatchObject({ call: null });
    expect(await page.content()).not.toContain('k-secret');

    // The content security policy must allow the real addresses of the two services, and no
    // others.
    await context.setOffline(true);
    const refused = await page.evaluate(
      () =>
        new Promise<string>((resolve) => {
          // The promise keeps the first violation. The two real services are tried first, so if
          // the policy refused one of them, its address would be the result and the check for
          // "a.example" would fail.
          document.addEventListener('securitypolicyviolation', (event) =>
            resolve(event.blockedURI),
          );
          for (const site of [
            'generativelanguage.googleapis.com',
            'api.elevenlabs.io',
            'a.example',
          ]) {
            new WebSocket(`wss://${site}/`);
          }
        }),
    );
    expect(refused).toContain('a.example');
  });
}

test('keeps what the bot has not received when the engine restarts during a call', async ({
  page,
  engine,
  agents,
}) => {
  // The cast tells TypeScript that the first entry exists.
  const [gemini] = voiceAgents as [VoiceAgent];
  await engine.send('PUT', '/api/config', { tts: gemini.tts, live: { provider: 'gemini' } });
  await Promise.all([recordMicrophoneTracks(page), routeToTestAgents(page, agents)]);
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Start a live voice call' }).click();
  await expect.poll(() => agents.received.length).toBe(1);
  agents.sendMessage(gemini.hello);
  await expect(page.locator('.live-call-bar')).toContainText('Live with Tolva');
  agents.sendMessage(gemini.heard('Remind me to call Ann'));
  await expect(page.locator('.live-call-bar')).toContainText('call Ann');

  // No tool call has passed the phrase on to the bot yet, so after the restart it must return to
  // the message field instead of being lost.
  await engine.start();
  await expect(page.getByRole('alert')).toContainText('Tolva was restarted');
  await expect(page.locator('#tolva-composer')).toHaveValue('Remind me to call Ann');
  await expect.poll(() => readMicrophoneTracks(page)).toEqual(['ended on']);
});
