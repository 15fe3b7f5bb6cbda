// @vitest-environment jsdom

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { normalizeConfig } from '../../engine/records/config';
import { makeBot } from '../../shell/engineState/testEngine';
import type { EngineState } from '../../shell/engineState/types';
import { fakeClient, fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { getComposerState, setDraft } from '../composerState';
import { getDictation } from '../speech/dictations';
import { resetSttService } from '../speech/sttService';
import { FakeSound } from '../speech/testing/fakeSound';
import { createCallStore } from './callStore';
import type { RelayCallHooks, StartRelayCall } from './callTypes';
import { SimulatedPeer, stubWebRtc } from './testing/simulatedPeer';

/** The callbacks of the last call through a voice agent. */
const relay = vi.hoisted((): { hooks?: RelayCallHooks } => ({}));
// Vitest moves this mock above the imports, so `relay` has to come from `vi.hoisted` to exist in
// time. Keeping the hooks lets a test play the part of the voice agent.
vi.mock('./relay/startRelayCall', () => ({
  startRelayCall: (async (_api, _transport, hooks) => {
    relay.hooks = hooks;
    return { setMuted() {}, close() {} };
  }) satisfies StartRelayCall,
}));

const selection = { botId: 'a', threadId: 'a-main' };
/**
 * Names no provider, and calls with it run over WebRTC, where `SimulatedPeer` stands in for the
 * connection. Tests of the relay path set `provider: 'gemini'` instead.
 */
const ready = { live: { ready: true } };
let browser: ReturnType<typeof stubWebRtc>;

beforeEach(() => {
  browser = stubWebRtc();
});
// Some tests switch to fake timers or stub further globals. Without this reset they would leak
// into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * Builds a call store on a fake engine with bot `a` selected and one audio element attached, as if
 * a single call button were mounted. `detach` unmounts that button, which ends a running call.
 */
function open(config: object = ready) {
  const { api, method } = fakeClient();
  const engine = fakeEngine({ bots: [makeBot('a')], selection });
  method('getConfig').mockResolvedValue(normalizeConfig(config));
  const start = method('startLiveSession').mockResolvedValue({ callId: 'c1', sdp: 'answer' });
  const end = method('endLiveCall');
  // Never settles, so the engine does not end a call unless a test replaces this answer.
  const waitForEnd = method('waitForCallEnd').mockReturnValue(new Promise(() => {}));
  const state = { ...engine.state, api } as EngineState;
  const calls = createCallStore(state);
  const audio = document.createElement('audio');
  // jsdom does not implement `play`, so the element gets a stub that a test can also make fail.
  const play = vi.fn(async () => {});
  audio.play = play;
  const detach = calls.attachAudio(audio);
  return { calls, engine: state, method, start, end, waitForEnd, audio, play, detach };
}

it('shows the transcript, and releases the microphone before the engine confirms the end', async () => {
  const { calls, start, end } = open();
  vi.useFakeTimers();
  expect(await calls.start()).toBe('running');
  expect(start).toHaveBeenCalledWith('a', 'a-main', 'offer');
  const peer = SimulatedPeer.last;
  peer.receive({ type: 'session.input_transcript.delta', delta: 'Hello' });
  expect(calls.get().transcript.heard).toBe('Hello');
  // Exactly `HEARD_LIFETIME_MS`: the timer clears `heard` but must leave `phrase` alone.
  vi.advanceTimersByTime(2500);
  expect(calls.get().transcript).toMatchObject({ heard: '', phrase: 'Hello' });
  calls.toggleMute();
  expect(browser.track.enabled).toBe(false);

  // Starts the timer for `heard` again, so that the timer count below proves that hanging up
  // clears it.
  peer.receive({ type: 'session.input_transcript.delta', delta: '!' });
  const { promise, reject } = pending();
  end.mockReturnValueOnce(promise);
  const ended = calls.hangUp();
  // The request to end the call is still pending here. `hangUp` disconnects before its first
  // `await`, so the microphone and the peer are already released.
  expect([browser.track.readyState, peer.isClosed]).toEqual(['ended', true]);
  expect(vi.getTimerCount()).toBe(0);
  reject(new EngineError('no', 500));
  await ended;
  expect(calls.get()).toMatchObject({ call: { id: 'c1' }, error: expect.any(String) });
  // After a failed request the call stays in the store, which is what makes a second attempt
  // possible. This one succeeds and also clears the error.
  await calls.hangUp();
  expect(calls.get()).toMatchObject({ call: null, error: null });
});

it.each([
  [
    'an error of the voice service',
    (peer: SimulatedPeer) => peer.receive({ type: 'error', error: 'no money' }),
    /no money/,
  ],
  ['a lost connection', (peer: SimulatedPeer) => peer.setConnectionState('failed'), null],
  ['a closed data channel', (peer: SimulatedPeer) => peer.channel.onclose?.(), null],
])('ends the call exactly once after %s', async (_who, endCall, error) => {
  const { calls, end } = open();
  await calls.start();
  const peer = SimulatedPeer.last;
  endCall(peer);
  // The first end has reset `currentCall`, so the hooks ignore the repeated event. Otherwise the
  // engine would get a second request to end the call.
  endCall(peer);
  expect(calls.get()).toMatchObject({ call: null, hasSound: false });
  expect(calls.get().error).toEqual(error && expect.stringMatching(error));
  expect(end).toHaveBeenCalledExactlyOnceWith('c1');
  expect(browser.track.readyState).toBe('ended');
});

it('closes the microphone as soon as the engine ends the call, but not when it restarts', async () => {
  vi.useFakeTimers();
  const { calls, waitForEnd } = open();
  const { promise, resolve } = pending<boolean>();
  // Three answers in turn: the call still runs, the engine cannot be reached, and a request left
  // open until the test resolves it with true. Only the last may end the call.
  waitForEnd
    .mockResolvedValueOnce(false)
    .mockRejectedValueOnce(new EngineError('restarting', 0))
    .mockReturnValueOnce(promise);
  await calls.start();
  await vi.advanceTimersByTimeAsync(2000);
  const call = { callId: 'c1', ...selection, startedAt: expect.any(Number) };
  // The same call is sent each time, so both the false answer and the failure lead to a new
  // request.
  expect(waitForEnd.mock.calls.map(([sent]) => sent)).toEqual([call, call, call]);
  expect([calls.get().hasSound, browser.track.readyState]).toEqual([true, 'live']);
  resolve(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(calls.get()).toMatchObject({ call: null, hasSound: false, error: null });
  expect([browser.track.readyState, SimulatedPeer.last.isClosed]).toEqual(['ended', true]);
});

it('ends the call after the silence that the user has set, without the help of the engine', async () => {
  vi.useFakeTimers();
  const { calls, end } = open({ live: { ready: true, idleMinutes: 2 } });
  await calls.start();
  const peer = SimulatedPeer.last;
  peer.receive({ type: 'session.created' });
  // The limit is 2 minutes, or 120 seconds. Each wait of 110 seconds stays just below it, so the
  // call survives only if the event after the wait restarts the countdown.
  await vi.advanceTimersByTimeAsync(110_000);
  // The sound of a long answer plays on after the service has sent it.
  peer.receive({ type: 'output_audio_buffer.started' });
  peer.receive({ type: 'response.done' });
  // Longer than the limit, although `response.done` has arrived: the countdown must rest until the
  // sound buffer reports that it has stopped.
  await vi.advanceTimersByTimeAsync(200_000);
  peer.receive({ type: 'output_audio_buffer.stopped' });
  await vi.advanceTimersByTimeAsync(110_000);
  peer.receive({ type: 'input_audio_buffer.speech_started' });
  peer.receive({ type: 'input_audio_buffer.speech_stopped' });
  await vi.advanceTimersByTimeAsync(110_000);
  // This event comes without anybody speaking.
  peer.receive({ type: 'rate_limits.updated' });
  expect(calls.get().hasSound).toBe(true);
  // 110 and 10 seconds make 120 since `speech_stopped`. The call ends now only if
  // `rate_limits.updated` has not restarted the countdown.
  await vi.advanceTimersByTimeAsync(10_000);
  expect([calls.get().call, browser.track.readyState]).toEqual([null, 'ended']);
  expect(end).toHaveBeenCalledExactlyOnceWith('c1');
  expect(vi.getTimerCount()).toBe(0);
});

it('says that the microphone was disconnected, and lets the call continue', async () => {
  const { calls } = open();
  await calls.start();
  // Browsers send this event when the device goes away, but not when the page itself stops the
  // track.
  browser.track.dispatchEvent(new Event('ended'));
  expect(calls.get()).toMatchObject({
    hasSound: true,
    error: expect.stringMatching(/cannot hear/),
  });
});

it('first ends a running dictation, whose text goes to the draft', async () => {
  const { calls, engine } = open();
  const sound = new FakeSound();
  // One response serves every request of the dictation, as it carries both the service's abilities
  // and the recognised text.
  vi.stubGlobal('fetch', async () => Response.json({ streamingChunks: true, text: 'Dear Ann' }));
  resetSttService();
  const composer = getComposerState(engine);
  const attach = async () => true;
  await getDictation({ engine, composer }, { attach }, selection.threadId).start();
  sound.speak();
  await calls.start();
  // The first stream belongs to the dictation, the second to the call. `start` ends dictations
  // before it opens the call, so the two do not record at once.
  expect(sound.streams.map(({ track }) => track.readyState)).toEqual(['ended', 'live']);
  // The text arrives after the dictation has stopped, hence the wait. The final full stop is added
  // on the way to the draft.
  await vi.waitFor(() => expect(composer.get().drafts).toEqual({ 'a-main': 'Dear Ann.' }));
});

it('puts into the draft what the bot has not received, and says why the call has ended', async () => {
  const { calls, engine, method } = open({ live: { ready: true, provider: 'gemini' } });
  method('startRelaySession656').mockResolvedValue({ callId: 'c1', transport: {} });
  const composer = getComposerState(engine);
  setDraft(composer, selection.threadId, 'Dear Ann,');
  await calls.start();
  // `endRelayCall` must read the thread from the store before `endCall` removes the call, or the
  // unsent text would have no draft to go to.
  relay.hooks?.onEnd('engine_restarted', 'it rains');
  expect(composer.get().drafts).toEqual({ 'a-main': 'Dear Ann,\n\nit rains' });
  expect(calls.get()).toMatchObject({ call: null, error: expect.stringMatching(/restarted/) });
});

it('shows only the end of a long phrase, but keeps all of it for the chat', async () => {
  const { calls, method } = open({ live: { ready: true, provider: 'gemini' } });
  method('startRelaySession656').mockResolvedValue({ callId: 'c1', transport: {} });
  await calls.start();
  // 23 characters times 40 make 920, well over the 240 that the caption keeps. `phrase` has to
  // hold all 920.
  const phrase = 'First, call the baker. '.repeat(40);
  relay.hooks?.onUserText(phrase);
  expect(calls.get().transcript).toMatchObject({ phrase, caption: phrase.slice(-240) });
});

it('ends the call at the engine when connecting fails in the page', async () => {
  const { calls, end, start, detach } = open();
  // The peer exists by the time the offer is sent, so the failure can be set up here. The engine
  // has then already opened `c1`, which must be ended although the store never showed it.
  start.mockImplementationOnce(async () => {
    SimulatedPeer.last.rejectsAnswer = true;
    return { callId: 'c1', sdp: 'answer' };
  });
  expect(await calls.start()).toBe('failed');
  expect(calls.get()).toMatchObject({ call: null, isBusy: false, error: expect.any(String) });
  expect(end).toHaveBeenLastCalledWith('c1');

  // The call button is unmounted while the call is still being connected.
  const { promise, resolve } = pending<object>();
  start.mockReturnValueOnce(promise);
  const opening = calls.start();
  // Waits until the second offer is on its way. Detaching earlier would not test a call that is
  // half open.
  await vi.waitFor(() => expect(start).toHaveBeenCalledTimes(2));
  // Resets `currentCall`, but no id is known yet, so nothing can be ended at the engine. That has
  // to happen once the answer brings `c2`.
  detach();
  resolve({ callId: 'c2', sdp: 'answer' });
  await opening;
  expect(end).toHaveBeenLastCalledWith('c2');
  expect([calls.get().call, browser.track.readyState]).toEqual([null, 'ended']);
});

// Each case must be refused before the engine is asked for a session and before the browser asks
// for the microphone. "unready" sets no error, while "failed" explains itself with a text chosen
// by the error code.
it.each([
  ['none is configured', {}, 'unready', null],
  ['an own server without an address', { live: { provider: 'custom' } }, 'unready', null],
  ['Fish Audio', { live: { provider: 'fish', ready: true } }, 'failed', /Fish Audio Live/],
  ['Codex', { live: { provider: 'codex', ready: true } }, 'failed', /Codex Live/],
])('does not start a call with the voice provider: %s', async (_case, config, outcome, error) => {
  const { calls, start } = open(config);
  expect(await calls.start()).toBe(outcome);
  expect(calls.get().error).toEqual(error && expect.stringMatching(error));
  expect(start).not.toHaveBeenCalled();
  expect(browser.getUserMedia).not.toHaveBeenCalled();
});

it('loads the current settings of the call service before each call', async () => {
  const { calls, method, start } = open();
  await calls.start();
  await calls.hangUp();
  const changed = normalizeConfig({ live: { provider: 'fish', ready: true } });
  method('getConfig').mockResolvedValue(changed);
  expect(await calls.start()).toBe('failed');
  // The one request is that of the first call. The second start has read the new provider and
  // stopped before asking the engine.
  expect(start).toHaveBeenCalledOnce();
});

it('reports a denied microphone instead of a connection error', async () => {
  const { calls } = open();
  // `callErrorText` recognises the refusal by the name of the `DOMException`, not by its message.
  browser.getUserMedia.mockRejectedValueOnce(new DOMException('denied', 'NotAllowedError'));
  await calls.start();
  expect(calls.get().error).toMatch(/microphone|Микрофон/);
});

it('plays the sound after a press if the browser has blocked it', async () => {
  const { calls, audio, play, detach } = open();
  await calls.start();
  // Only the next `play` fails, as under an autoplay block, so the retry through `playSound`
  // succeeds.
  play.mockRejectedValueOnce(new DOMException('touch first', 'NotAllowedError'));
  const voice = { id: 'voice' };
  SimulatedPeer.last.ontrack?.({ streams: [voice] });
  await vi.waitFor(() => expect(calls.get().isSoundBlocked).toBe(true));
  await calls.playSound();
  expect(calls.get().isSoundBlocked).toBe(false);
  expect(audio.srcObject).toBe(voice);

  // When the first call button is unmounted, the call continues in the next one.
  const next = Object.assign(document.createElement('audio'), { play: async () => {} });
  // The next element is attached before the first is detached. In the opposite order no control
  // would be left for a moment, and the call would end.
  const detachNext = calls.attachAudio(next);
  detach();
  expect([audio.srcObject, next.srcObject]).toEqual([null, voice]);
  detachNext();
  expect(calls.get().call).toBeNull();
});

it('shows a call that runs elsewhere, but never in place of its own', async () => {
  const { calls, method } = open();
  const elsewhere = { id: 'c9', startedAt: 5, muted: true };
  const running = method('getLiveCall').mockResolvedValue(elsewhere);
  await calls.loadRunningCall();
  expect(calls.get()).toMatchObject({ call: elsewhere, startedAt: 5, hasSound: false });
  running.mockResolvedValue(null);
  // The engine no longer knows the call, so it disappears here too. `start` would otherwise return
  // at once, because the store still held a call.
  await calls.loadRunningCall();
  expect(calls.get().call).toBeNull();
  await calls.start();
  // The engine still answers null, which would remove the call if `loadRunningCall` did not stop
  // at a call of its own.
  await calls.loadRunningCall();
  expect(calls.get()).toMatchObject({ call: { id: 'c1' }, hasSound: true });
});

it('in standby mode: sends no sound during silence, and releases the audio at the end', async () => {
  vi.useFakeTimers();
  // The fake analyser fills its buffer with this value: 0 is silence, and 0.2 counts as speech.
  let level = 0;
  const context = {
    close: vi.fn(async () => {}),
    createAnalyser: () => ({
      fftSize: 8,
      getFloatTimeDomainData: (sound: Float32Array) => sound.fill(level),
    }),
    createMediaStreamSource: () => ({ connect() {}, disconnect() {} }),
  };
  // Has to be a `function`, because an arrow function cannot be called with `new`. The returned
  // object takes the place of the new instance.
  vi.stubGlobal('AudioContext', function open() {
    return context;
  });
  const { calls } = open({ live: { ready: true, standby: true, standbyIdleSeconds: 5 } });
  await calls.start();
  const { replaceTrack } = SimulatedPeer.last.sender;
  // One second past the 5 seconds of `standbyIdleSeconds`. Replacing the track with null stops the
  // sending while the connection stays open.
  vi.advanceTimersByTime(6000);
  expect(replaceTrack.mock.calls).toEqual([[null]]);
  level = 0.2;
  // The track must be back within 100 ms of the first sound, or the start of the phrase would be
  // lost.
  vi.advanceTimersByTime(100);
  expect(replaceTrack.mock.calls).toEqual([[null], [browser.track]]);
  await calls.hangUp();
  expect(context.close).toHaveBeenCalledOnce();
  // Hanging up must also stop the timer that measures the sound level.
  expect(vi.getTimerCount()).toBe(0);
});
