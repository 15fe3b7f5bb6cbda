/*
 * Starts, relays, awaits and ends voice calls, and stores their settings. The state of calls lives
 * in `w.liveCalls`; the routes check the input and choose the way of transport. With an SDP offer,
 * a session answers with the SDP for WebRTC. Without one, the page gets the details of a relay and
 * then exchanges events and commands through the relay route, using its session id and token.
 */
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { changeConfig, readConfig } from '../integrations/settings/config';
import { requireBot } from '../workspaces/bots/bots';
import { readSentFields } from '../workspaces/settings/settingsInput';
import { requireThreadOfBot } from '../workspaces/threads/threads';

const providers = ['openai', 'azure', 'custom', 'gemini', 'elevenlabs', 'fish'] as const;

/**
 * The settings that a client may change. `ready`, which is read from the same part of the config,
 * is not among them, so readSettings does not accept it.
 */
interface LiveFields {
  provider: string;
  voice: string;
  readTypedReplies: boolean;
  idleMinutes: number;
  geminiVoice: string;
  geminiModel: string;
  freeTalk: boolean;
  standby: boolean;
  standbyIdleSeconds: number;
  historyMessages: number;
  historyMessageChars: number;
  historyTotalChars: number;
}

/**
 * Fields that were not sent stay out of the result, so a change can hold a single setting. The two
 * numbers in a reader are its limits: `idleMinutes` goes from 1 to 60.
 */
const readSettings = (input: Input): Partial<LiveFields> =>
  readSentFields<LiveFields>(input, {
    provider: (field) => input.oneOf(field, providers),
    voice: (field) => input.text(field, { max: 80 }),
    readTypedReplies: (field) => input.flag(field),
    idleMinutes: (field) => input.number(field, 1, 60),
    geminiVoice: (field) => input.text(field, { max: 80 }),
    geminiModel: (field) => input.text(field, { max: 80 }),
    freeTalk: (field) => input.flag(field),
    standby: (field) => input.flag(field),
    standbyIdleSeconds: (field) => input.number(field, 5, 60),
    historyMessages: (field) => input.number(field, 0, 200),
    historyMessageChars: (field) => input.number(field, 100, 12_000),
    // Each history limit is checked alone, not against the others: a message limit of 12,000
    // characters is accepted together with a total of 500.
    historyTotalChars: (field) => input.number(field, 500, 60_000),
  });

/** Voice calls with a bot. The audio itself does not pass through these routes. */
export const live = new Hono<ApiEnv>()
  .get('/live/call', (c) => {
    const w = c.var.workspace;
    const { ready } = readConfig(w).live as { ready: boolean };
    return c.json({ call: w.liveCalls.findCall(w), ready });
  })
  .post('/live/session', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { id: botId, threadId: mainThreadId } = requireBot(w, input.text('botId'));
    const threadId = input.optionalText('threadId') ?? mainThreadId;
    // Both ids can come from the client, so the pair is checked before a call starts.
    requireThreadOfBot(w, botId, threadId);
    const sdp = input.optionalText('sdp', { max: 200_000 });
    if (sdp === undefined) {
      // Everything except `callId` becomes the transport, so a field added to the result of
      // startRelayed also reaches the page.
      const { callId, ...transport } = await w.liveCalls.startRelayed(w, { botId, threadId });
      return c.json({ call: { callId }, transport });
    }
    const { callId, sdp: answer } = await w.liveCalls.start(w, { botId, threadId }, sdp);
    return c.json({ call: { callId }, transport: { type: 'webrtc', sdp: answer } });
  })
  .post('/live/relay', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const sessionId = input.text('sessionId');
    const relay = w.liveCalls.findRelay(w, sessionId);
    if (!relay) {
      // A missing relay is a normal answer, not an error, so the page learns that the call is
      // closed. If this engine does not know that the session ended, the reason is a restart.
      // Otherwise the reason is undefined and is left out of the JSON.
      const reason = w.liveCalls.hasEnded(sessionId) ? undefined : 'engine_restarted';
      return c.json({ commands: [], closed: true, reason });
    }
    // Checked before events are taken or commands given out, so knowing the session id is not
    // enough.
    if (input.text('token') !== relay.token) {
      throw new ApiError(403, 'wrong_relay_token', 'This is the call of another page.');
    }
    const received = input.optionalNumber('received');
    // A waiting request only collects commands; events in its body are not read. It passes on the
    // abort signal of the request, so the wait can stop when the page goes away.
    if (input.optionalFlag('wait')) {
      return c.json(await relay.waitForCommands(c.req.raw.signal, received));
    }
    const events = input.records('events', 20).map(({ fields }) => fields);
    return c.json(relay.receiveEvents(events, input.number('from'), received));
  })
  .post('/live/call/wait', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    // Without a start time, the present moment of the engine's clock is used.
    const ended = await w.liveCalls.waitForEnd(w, {
      callId: input.text('callId'),
      botId: input.text('botId'),
      threadId: input.text('threadId'),
      startedAt: input.optionalTime('startedAt') ?? w.clock.now(),
    });
    return c.json({ ended });
  })
  .post('/live/call/end', async (c) => {
    const w = c.var.workspace;
    w.liveCalls.end(w, (await readInput(c)).text('callId'));
    return c.json({ ok: true });
  })
  .patch('/live/settings', async (c) => {
    const w = c.var.workspace;
    changeConfig(w, { live: readSettings(await readInput(c)) });
    // Read back from the config, so the answer also contains settings that were not sent.
    return c.json({ live: readConfig(w).live });
  });
