/*
 * Starts, relays, ends and configures voice calls in the workspace of the caller. A session starts
 * in one of two ways: with an SDP offer the client gets an SDP answer for WebRTC, and without one
 * the call is relayed. The page of a relayed call then keeps calling the relay route, where it
 * proves with a token that the call is its own.
 */
import { Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { findBot } from '../homes/bots/bots';
import { readSent } from '../homes/settings/settingsInput';
import { findThreadOfBot } from '../homes/threads/threads';
import { changeConfig, readConfig } from '../reach/settings/config';

const providers = ['openai', 'azure', 'custom', 'gemini', 'elevenlabs', 'fish'] as const;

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
 * The result is partial, so a request can change a single setting. The history bounds are
 * independent of each other: 200 messages of 12,000 characters would make 2,400,000, far above the
 * 60,000 that the total may reach.
 */
const readSettings = (input: Input): Partial<LiveFields> =>
  readSent<LiveFields>(input, {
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
    historyTotalChars: (field) => input.number(field, 500, 60_000),
  });

/** Voice calls with a bot. The sound itself never passes through here. */
export const live = new Hono<ApiEnv>()
  .get('/live/call', (c) => {
    const w = c.var.workspace;
    const { ready } = readConfig(w).live as { ready: boolean };
    return c.json({ call: w.liveCalls.of(w), ready });
  })
  .post('/live/session', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { id: botId, threadId: home } = findBot(w, input.text('botId'));
    const threadId = input.optionalText('threadId') ?? home;
    // The result is dropped: the call is here for its check of the thread, and it runs before a
    // call begins.
    findThreadOfBot(w, botId, threadId);
    const sdp = input.optionalText('sdp', { max: 200_000 });
    if (sdp === undefined) {
      // Everything except `callId` goes to the client as `transport`, so a field added to the
      // result of `beginRelayed` becomes visible there.
      const { callId, ...transport } = await w.liveCalls.beginRelayed(w, { botId, threadId });
      return c.json({ call: { callId }, transport });
    }
    const { callId, sdp: answer } = await w.liveCalls.begin(w, { botId, threadId }, sdp);
    return c.json({ call: { callId }, transport: { type: 'webrtc', sdp: answer } });
  })
  .post('/live/relay', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const line = w.liveCalls.findRelay(w, input.text('sessionId'));
    // A call that is not found is an ordinary answer, so a page that keeps asking learns from
    // `closed` that it is over.
    if (!line) return c.json({ commands: [], closed: true });
    if (input.text('token') !== line.token) {
      throw new Refusal(403, 'wrong_relay_token', 'This is the call of another page.');
    }
    // A waiting request ends here, and events sent along with it are not read. The signal tells
    // `wait` when the client has gone.
    if (input.optionalFlag('wait')) return c.json(await line.wait(c.req.raw.signal));
    const events = input.records('events', 20).map(({ fields }) => fields);
    return c.json(line.take(events, input.number('from')));
  })
  .post('/live/call/end', async (c) => {
    const w = c.var.workspace;
    w.liveCalls.end(w, (await readInput(c)).text('callId'));
    return c.json({ ok: true });
  })
  .patch('/live/settings', async (c) => {
    const w = c.var.workspace;
    changeConfig(w, { live: readSettings(await readInput(c)) });
    return c.json({ live: readConfig(w).live });
  });
