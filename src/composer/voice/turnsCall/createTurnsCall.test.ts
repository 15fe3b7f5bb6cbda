// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { normalizeConfig } from '../../../engine/records/config';
import type { Message } from '../../../engine/records/types';
import { makeBot, makeMessage } from '../../../shell/engineState/testEngine';
import { fakeClient, fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import { getComposerState } from '../../composerState';
import { resetSttService } from '../../speech/sttService';
import { FakeRecogniser } from '../../speech/testing/FakeRecogniser';
import { FakeSound } from '../../speech/testing/fakeSound';
import { getCallStore } from '../callStore';
import { createTurnsCall, type TurnsCall } from './createTurnsCall';
import { createTurnsCallConnection } from './createTurnsCallConnection';

const selection = { botId: 'a', threadId: 'a-main' };
const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });

let sound: FakeSound;
let engine: ReturnType<typeof fakeEngine>;
let method: ReturnType<typeof fakeClient>['method'];
let call: TurnsCall;
/**
 * Called for each transcription request, so a test can replace it in the middle of a call.
 */
let transcribe: () => Response | Promise<Response>;
let service: string | null;
/**
 * The audio element that was created last. Tests use it to end the playback.
 */
let player: EventTarget & { pause(): void };

// Builds a call on the real connection and fakes its surroundings: the microphone, the network,
// audio playback and the engine client. By default a phrase is transcribed as "Hello" and the
// server has a voice.
beforeEach(() => {
  sound = new FakeSound();
  service = 'OpenAI';
  transcribe = () => json({ text: 'Hello' });
  resetSttService();
  window.fetch = async (path) =>
    String(path).endsWith('/status') ? json({ streamingChunks: true, service }) : transcribe();
  vi.stubGlobal(
    'Audio',
    class extends EventTarget {
      constructor() {
        super();
        player = this;
      }
      /**
       * Playback starts but does not end by itself, so the call stays in the speaking phase until
       * a test ends or interrupts it.
       */
      play = async () => {};
      pause = () => void this.dispatchEvent(new Event('pause'));
    },
  );
  URL.createObjectURL = () => 'blob:voice';
  URL.revokeObjectURL = () => {};

  const client = fakeClient();
  method = client.method;
  // Sending makes the engine busy, as a working bot would. The call then waits until the test
  // clears the flag, usually through answer().
  method('sendMessage').mockImplementation(async () => {
    engine.set({ busy: true });
    return { ok: true, threadId: 'a-main' };
  });
  method('ttsSpeak656').mockResolvedValue(new Blob(['voice']));
  method('getThreadMetadata').mockResolvedValue(null);
  method('getThread').mockResolvedValue({ messages: [] });
  const bots = [makeBot('a')];
  engine = fakeEngine({ bots, selection, busy: false, selectedMessages: [] });
  const state = Object.assign(engine.state, { api: client.api, loadThread: vi.fn() });
  getCallStore(state).setConfig(normalizeConfig({ tts: { ready: true } }));
  const settingsStore = { get: () => ({ config: normalizeConfig({}) }) } as never;
  call = createTurnsCall(createTurnsCallConnection({ engine: state, settingsStore }, selection));
});

// The call is stopped first, while the fakes it uses are still in place. Real timers are restored
// here because a failing test may leave the fake ones on.
afterEach(() => {
  call.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const waitForPhase = (phase: string) => vi.waitFor(() => expect(call.get().phase).toBe(phase));
const drafts = () => getComposerState(engine.state).get();
const sent = () => method('sendMessage').mock.calls as [string, string, string, string][];

/**
 * One second of sound followed by two seconds of silence, which is enough for the call to end the
 * phrase itself. Waiting for the listening phase first keeps the sound from being played before
 * the microphone is open.
 */
async function speakPhrase() {
  await waitForPhase('listening');
  sound.speak(1);
  sound.speak(2, 0);
}
/**
 * The message and the end of the work arrive in one change, so the call does not see an idle bot
 * without an answer. The id comes from the number of messages, "m0" and then "m1", which makes the
 * second reply a new one.
 */
async function answer(message: Partial<Message>) {
  await waitForPhase('working');
  const { selectedMessages } = engine.get();
  const reply = makeMessage(`m${selectedMessages.length}`, Date.now(), message);
  engine.set({ busy: false, selectedMessages: [...selectedMessages, reply] });
}

it('sends each phrase after a pause, and reads the answer aloud before listening again', async () => {
  call.start();
  await speakPhrase();
  await answer({ text: '**Good** morning' });
  await waitForPhase('speaking');
  // The emphasis marks are removed before the text goes to the voice.
  expect(method('ttsSpeak656')).toHaveBeenCalledWith({ text: 'Good morning' });
  expect(call.get()).toMatchObject({ heard: 'Hello', turns: 1, voice: 'tts' });
  // The microphone is off during the reply, so the call cannot record its own voice.
  expect(sound.isMicReleased()).toBe(true);
  // The player is created only after the voice data has arrived, which is later than the change of
  // phase.
  await vi.waitFor(() => expect(player).toBeDefined());
  player.dispatchEvent(new Event('ended'));

  await speakPhrase();
  await answer({ text: 'Again' });
  await waitForPhase('speaking');
  call.interrupt();
  await waitForPhase('listening');
  // The same text is a new message in each turn.
  expect(sent().map(([, , text]) => text)).toEqual(['Hello', 'Hello']);
  // The ids differ although the texts are equal, because the turn number is passed along with the
  // text.
  expect(new Set(sent().map(([, , , sendId]) => sendId)).size).toBe(2);
  call.stop();
  expect(sound.isMicReleased()).toBe(true);
  expect(call.get().phase).toBe('idle');
});

it('sends nothing when nothing was said', async () => {
  call.start();
  await waitForPhase('listening');
  // Ends a phrase without any speech. The second stream shows that the call went back to listening
  // instead of sending.
  call.sendNow();
  await vi.waitFor(() => expect(sound.streams).toHaveLength(2));
  // A transcription of blanks is trimmed to nothing. It is dropped as well, and a third stream is
  // opened.
  transcribe = () => json({ text: ' ' });
  await speakPhrase();
  await vi.waitFor(() => expect(sound.streams).toHaveLength(3));
  expect(sent()).toEqual([]);
});

// The last case has a request that stays open, so the time limit of the call has to produce the
// error.
it.each([
  { answer: () => json({}, 503), text: "Couldn't recognise speech." },
  { answer: () => json({}, 402), text: 'A spending cap is used up.' },
  { answer: () => json({}, 404), text: "Speech recognition isn't available on this server." },
  { answer: () => json({}, 409), text: 'Connect a speech service.', needsService: true },
  { answer: () => new Promise<Response>(() => {}), text: "didn't answer within 25 s." },
])(
  'keeps the recording for a retry after the error: $text',
  async ({ answer: fail, text, needsService = false }) => {
    const repeatedRequests: unknown[] = [];
    transcribe = fail;
    call.start();
    await waitForPhase('listening');
    // Fake time starts after the microphone is open and ends before waitForPhase. The 25 s in
    // between reach the time limit without a real wait.
    vi.useFakeTimers();
    sound.speak(1);
    sound.speak(2, 0);
    await vi.advanceTimersByTimeAsync(25_000);
    vi.useRealTimers();
    await waitForPhase('error');
    expect(call.get().problem).toEqual({
      text: expect.stringContaining(text),
      needsService,
      isKept: true,
    });
    transcribe = () => {
      repeatedRequests.push('again');
      return json({ text: 'Hello' });
    };
    call.retry();
    await waitForPhase('working');
    // One repeated transcription, one message and still one microphone stream: the retry used the
    // kept recording and did not ask the user to speak again.
    expect([repeatedRequests.length, sent().length, sound.streams.length]).toEqual([1, 1, 1]);
  },
);

it('keeps listening during a long silence, and reports a disconnected microphone', async () => {
  call.start();
  await waitForPhase('listening');
  // Ten minutes of silence. Silence ends a phrase only after something was said.
  sound.speak(600, 0);
  expect([call.get().phase, sound.isMicReleased()]).toEqual(['listening', false]);
  sound.unplug();
  await waitForPhase('error');
  expect(call.get().problem?.text).toContain('The microphone was disconnected.');
  expect(sound.isMicReleased()).toBe(true);
  // A failure while listening has no phrase to keep, so the retry opens the microphone again.
  call.retry();
  await waitForPhase('listening');
});

it('asks again for a denied microphone, and releases one that is granted after the call', async () => {
  sound.requestPermission = () => Promise.reject(new DOMException('no', 'NotAllowedError'));
  call.start();
  await waitForPhase('error');
  expect(call.get().problem?.text).toContain('The microphone is unavailable.');
  // Holds the resolver of the permission request, so that the test can grant it after the call has
  // ended.
  let allow = () => {};
  const requestPermission = vi.fn(() => new Promise<void>((resolve) => (allow = resolve)));
  sound.requestPermission = requestPermission;
  call.retry();
  // The request has to be pending before the call stops; otherwise the late permission would not
  // be tested.
  await vi.waitFor(() => expect(requestPermission).toHaveBeenCalled());
  call.stop();
  allow();
  // The stream is still created after the stop. The call then has to release it, or the microphone
  // would stay on.
  await vi.waitFor(() => expect(sound.streams).toHaveLength(1));
  await vi.waitFor(() => expect(sound.isMicReleased()).toBe(true));
});

it('retries a phrase under the same id, or puts it into the text field after the call', async () => {
  method('sendMessage').mockRejectedValue(new EngineError('Engine unreachable', 0));
  call.start();
  await speakPhrase();
  await waitForPhase('error');
  call.retry();
  await vi.waitFor(() => expect(sent()).toHaveLength(2));
  await waitForPhase('error');
  // All arguments are equal, including the send id, so both attempts stand for the same message.
  expect(sent()[0]).toEqual(sent()[1]);
  call.stop();
  // stop() in the error phase moves the heard text to the draft of the chat.
  expect(drafts().drafts).toEqual({ 'a-main': 'Hello' });

  // Now the call ends while the request is still open. The text goes to the draft only once the
  // request has failed, as it might have succeeded. The draft from the first part is kept, which
  // gives "Hello" twice with an empty line between.
  const { promise, reject } = pending();
  method('sendMessage').mockReturnValue(promise);
  call.start();
  await speakPhrase();
  await waitForPhase('sending');
  // The user may have opened another chat meanwhile.
  engine.set({ selection: { botId: 'b', threadId: 'b-main' } });
  call.stop();
  reject(new EngineError('Engine unreachable', 0));
  await vi.waitFor(() => expect(drafts().drafts).toEqual({ 'a-main': 'Hello\n\nHello' }));
  expect(drafts().files).toEqual({});
});

// In both cases the text of the phrase is unknown at the end of the call, so the recording itself
// is saved.
it.each([
  ['while its text is awaited', 'transcribing', () => new Promise<Response>(() => {})],
  ['after its transcription has failed', 'error', () => json({}, 503)],
])('attaches a phrase to the draft when the call ends %s', async (_, phase, fail) => {
  const upload = method('uploadAttachment').mockResolvedValue({ id: 'f1', path: '/f1' });
  transcribe = fail;
  call.start();
  await speakPhrase();
  await waitForPhase(phase);
  call.stop();
  // Read without waiting, since stop() attaches the recording at once. Only the upload happens
  // later.
  const [attachment] = drafts().files['a-main'] ?? [];
  expect(attachment?.file.name).toMatch(/^dictation-\d+\.wav$/);
  // The clip lasts longer than the second of speech in it.
  expect(attachment?.file.size).toBeGreaterThan(32_000);
  await vi.waitFor(() => expect(upload).toHaveBeenCalledOnce());
});

it('attaches no phrase that the user wants to say again', async () => {
  transcribe = () => json({}, 503);
  call.start();
  await speakPhrase();
  await waitForPhase('error');
  // Giving up the retry also clears the kept recording, so the later stop() finds nothing to
  // attach.
  call.discardPhrase();
  await waitForPhase('listening');
  call.stop();
  expect(drafts().files).toEqual({});
});

it('finds an answer whose event was missed, with the microphone off meanwhile', async () => {
  call.start();
  await speakPhrase();
  await waitForPhase('working');
  vi.useFakeTimers();
  const late = makeMessage('late', Date.now(), { text: 'Here it is' });
  // The first two checks meet a failed request and a bot that is still busy. Neither may end the
  // wait.
  method('getThreadMetadata')
    .mockRejectedValueOnce(new EngineError('', 0))
    .mockResolvedValueOnce({ busy: true });
  method('getThread')
    .mockResolvedValueOnce({ messages: [] })
    .mockResolvedValue({ messages: [late] });
  // The engine becomes idle without showing a new message, so the answer can be found only by
  // asking for it.
  engine.set({ busy: false });
  // The phase after 2, 4 and 6 s: the call waits through the first two checks and reads the late
  // answer after the third.
  for (const phase of ['working', 'working', 'speaking']) {
    await vi.advanceTimersByTimeAsync(2000);
    expect(call.get().phase).toBe(phase);
  }
  vi.useRealTimers();
  expect(sound.streams).toHaveLength(1);
});

it('listens again when the bot gives no answer or takes too long', async () => {
  // Only the timeouts are faked; the clock that dates the messages stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const advanceTime = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  call.start();
  await advanceTime(0);
  // In the first round the bot stops without an answer, and the call listens again after 2 s. In
  // the second the engine stays busy, because sending has set the flag again, and after 3 minutes
  // the reply counts as late.
  for (const { change, after, isReplyLate } of [
    { change: { busy: false }, after: 2000, isReplyLate: false },
    { change: {}, after: 180_000, isReplyLate: true },
  ]) {
    sound.speak(1);
    sound.speak(2, 0);
    await advanceTime(100);
    expect(call.get().phase).toBe('working');
    engine.set(change);
    await advanceTime(after);
    expect(call.get()).toMatchObject({ phase: 'listening', isReplyLate });
  }
});

it('uses the speech recognition and voice of the browser without a service', async () => {
  service = null;
  vi.stubGlobal('SpeechRecognition', FakeRecogniser);
  // Reports the end of the speech at once, so the call goes on to the next phrase without help
  // from the test.
  const speak = vi.fn((utterance: { onend: () => void }) => utterance.onend());
  vi.stubGlobal('speechSynthesis', { speak, cancel: vi.fn(), getVoices: () => [{}] });
  vi.stubGlobal('SpeechSynthesisUtterance', function (this: object, text: string) {
    Object.assign(this, { text });
  });
  // The server is configured to have a voice but fails to deliver it, which makes the call fall
  // back to the browser.
  method('ttsSpeak656').mockRejectedValue(new EngineError('no voice', 400));
  call.start();
  await waitForPhase('listening');
  expect(call.get().serviceName).toBe('Your browser');
  FakeRecogniser.last.recognise('Good evening');
  expect(call.get().heard).toBe('Good evening');
  call.sendNow();
  await answer({ text: 'Добрый вечер' });
  await vi.waitFor(() =>
    expect(speak).toHaveBeenCalledWith(expect.objectContaining({ lang: 'ru-RU' })),
  );
  await waitForPhase('listening');
  // The recogniser of the browser does the listening, so the call opens no microphone stream of
  // its own.
  expect(sound.streams).toEqual([]);
});

it('continues the call when the device has no voice', async () => {
  getCallStore(engine.state).setConfig(normalizeConfig({}));
  // Speech synthesis exists here, but without a single voice to speak with.
  const silent = { speak: vi.fn(), cancel: vi.fn(), getVoices: () => [] };
  vi.stubGlobal('speechSynthesis', silent);
  vi.stubGlobal('SpeechSynthesisUtterance', class {});
  call.start();
  await speakPhrase();
  await answer({ text: 'Hi' });
  await waitForPhase('speaking');
  // The lack of a voice is not known yet when the speaking phase begins.
  expect(call.get().voice).toBeNull();
  await vi.waitFor(() => expect(call.get().phase).toBe('listening'));
  // Listening resets other voices to null but keeps "none", so that the note about it stays on the
  // screen.
  expect(call.get().voice).toBe('none');
});

it('does not read the answer aloud while the voice is off', async () => {
  // Works before the start too, because start() does not reset the state. Only stop() does.
  call.toggleVoice();
  call.start();
  await speakPhrase();
  await answer({ text: 'Hi' });
  await waitForPhase('listening');
  expect(method('ttsSpeak656')).not.toHaveBeenCalled();
});
