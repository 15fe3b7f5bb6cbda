// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearComposedMessage, readComposedMessage } from '../composedMessage';
import { getComposerState, setDraft } from '../composerState';
import type { Dictation } from './createDictation';
import { detachDictation, getDictation } from './dictations';
import { dictationLanguage } from './languages';
import { resetSttService } from './sttService';
import { FakeRecogniser } from './testing/FakeRecogniser';
import { FakeSound } from './testing/fakeSound';

let sound: FakeSound;
let dictation: Dictation;
let attached: File[];
let composer: ReturnType<typeof getComposerState>;
/**
 * Replies to every request except the one for the status of the service. Tests replace it in the
 * middle of a dictation to change the next reply.
 */
let answer: (path: string, signal: AbortSignal) => Response | Promise<Response>;
let service: object;

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });
const written = () => composer.get().drafts.main ?? '';
const write = (text: string) => setDraft(composer, 'main', text);
/**
 * Only the raw text of the note is read, so placeholders such as `{value0}` stay in the result.
 */
const getStatus = () => {
  const { phase, note } = dictation.state.get();
  return `${phase}: ${note?.text ?? ''}`;
};
/**
 * Part of the note is enough for a match. While timers are faked, `vi.waitFor` also moves them
 * forward at each check.
 */
const waitForStatus = (words: string) => vi.waitFor(() => expect(getStatus()).toContain(words));

function openThread() {
  const engine = { get: () => ({ selection: null }) } as never;
  // Keeps the first file only, which is enough because `createDictatedMessage` passes one file at
  // a time.
  const attach = async ([file]: Iterable<File>) => {
    if (file) attached.push(file);
    return true;
  };
  dictation = getDictation({ engine, composer }, { attach }, 'main');
}
const leaveThread = () => detachDictation({ composer }, 'main');
/**
 * The person is stored before the thread opens, because `createDictatedMessage` reads the last
 * person once and later ignores draft changes while another one is stored.
 */
const signIn = (person: string) => {
  localStorage.setItem('tolva.person', person);
  openThread();
};
/**
 * The entry is removed before the event, so that listeners already find nobody signed in.
 */
const signOut = () => {
  localStorage.removeItem('tolva.person');
  window.dispatchEvent(new CustomEvent('tolva:signed-out', { detail: { reason: 'signed-out' } }));
};
const sendDraft = () => clearComposedMessage(composer, readComposedMessage(composer, 'main'));

beforeEach(() => {
  // Only intervals are faked. Tests move them on by hand, while `setTimeout` and promises run as
  // usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  sound = new FakeSound();
  attached = [];
  composer = getComposerState({});
  service = { streamingChunks: true, service: 'OpenAI' };
  answer = () => json({ text: 'hello' });
  resetSttService();
  // `service` and `answer` are read at each request, not when the stub is set up, so a later
  // assignment takes effect at once.
  window.fetch = async (path, init) =>
    String(path).endsWith('/status')
      ? json(service)
      : answer(String(path), init?.signal as AbortSignal);
  openThread();
});

// Entries in `localStorage` are not undone here, which is why the tests that sign in clear them at
// their end.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Dictates until the first text is in the draft. */
async function dictateLive() {
  write('Dear Ann,');
  await dictation.start();
  expect(dictation.state.get()).toMatchObject({ phase: 'recording', isLive: true });
  sound.speak();
  // The faked intervals stand still until they are moved, so this step replaces a real wait of 2.5
  // seconds. The reply still arrives through promises, hence the wait for the draft.
  vi.advanceTimersByTime(2500);
  await vi.waitFor(() => expect(written()).toBe('Dear Ann, hello'));
}

test('inserts live text while recording, and replaces it with the final text', async () => {
  await dictateLive();
  answer = () => json({ text: 'hello, um, it is me' });
  dictation.finish();
  await waitForStatus('idle: Готово');
  // The final text takes the place of the live `hello`. Cleaning recognises English by the word
  // `it`, drops `um,` and adds the capital letter and the full stop.
  expect(written()).toBe('Dear Ann, Hello, it is me.');
  write('');
  expect(getStatus()).toBe('idle: ');
  expect(sound.isMicReleased()).toBe(true);
});

test('keeps text that the user types during a dictation', async () => {
  await dictateLive();
  // The edit changes the words before the live text, and that is enough to end the recording at
  // once.
  write('Dear Anna, hello');
  expect(getStatus()).toContain('изменён вручную');
  expect(sound.isMicReleased()).toBe(true);

  await dictation.start();
  sound.speak();
  let reply = (_: Response) => {};
  answer = () =>
    new Promise((resolve) => {
      reply = resolve;
    });
  dictation.finish();
  // The draft changes before any reply has arrived, so the late text must not be inserted any
  // more.
  write('Dear Anna, hello!');
  reply(json({ text: 'late' }));
  await waitForStatus('idle');
  expect(written()).toBe('Dear Anna, hello!');
});

test('keeps text typed while the browser asks for the microphone', async () => {
  write('Dear');
  // The draft changes between the call of `start` and the recording. Cancelling must therefore
  // restore `Dear Ann,` and not the `Dear` from before the call.
  sound.requestPermission = async () => write('Dear Ann,');
  await dictation.start();
  sound.speak();
  vi.advanceTimersByTime(2500);
  await vi.waitFor(() => expect(written()).toBe('Dear Ann, hello'));
  dictation.cancel();
  expect(written()).toBe('Dear Ann,');
});

test('restores the draft when the dictation is cancelled', async () => {
  await dictateLive();
  dictation.cancel();
  expect([written(), getStatus(), sound.isMicReleased()]).toEqual([
    'Dear Ann,',
    'idle: Запись отменена. Текст и аудио не добавлены.',
    true,
  ]);
});

test('ends the recording and keeps its text when the microphone is unplugged', async () => {
  await dictateLive();
  sound.speak(120, 0);
  expect(dictation.state.get().phase).toBe('recording');
  sound.unplug();
  await waitForStatus('Микрофон отключился');
  // `Hello.` instead of the live `hello` shows that the text is completed as after a normal end,
  // although nobody called `finish`.
  expect([written(), sound.isMicReleased()]).toEqual(['Dear Ann, Hello.', true]);
});

test('keeps the draft and the audio when the final transcription fails', async () => {
  await dictateLive();
  answer = () => json({}, 500);
  dictation.finish();
  await waitForStatus('error: Не удалось уточнить');
  // After a failure the live text stays as it was, without the capital letter and full stop of a
  // final text.
  expect(written()).toBe('Dear Ann, hello');
  expect(dictation.state.get().audio?.name).toMatch(/^dictation-\d+\.wav$/);
  // This edit makes the live text the user's own. The retry then adds `Hello again.` at the end
  // instead of replacing `hello`.
  write('Dear Ann, hello you');
  answer = () => json({ text: 'hello again' });
  dictation.retry();
  await waitForStatus('idle: Готово');
  expect(written()).toBe('Dear Ann, hello you Hello again.');
});

test('gives the reason when a spending cap stops a live dictation', async () => {
  await dictateLive();
  answer = () => json({}, 402);
  dictation.finish();
  await waitForStatus('error: Лимит расходов исчерпан');
  dictation.retry();
  // The status held the same error before the retry. Without this check, the next wait could
  // succeed on the old message.
  expect(dictation.state.get().phase).toBe('transcribing');
  await waitForStatus('error: Лимит расходов исчерпан');
  expect(written()).toBe('Dear Ann, hello');
  expect(dictation.state.get()).toMatchObject({ audio: expect.any(File), retry: { isLive: true } });
});

test('stops recording when the page is hidden', async () => {
  await dictateLive();
  dictation.hide();
  expect(getStatus()).toContain('error: Запись на паузе');
  expect([written(), sound.isMicReleased()]).toEqual(['Dear Ann, hello', true]);

  let allowMicrophone = () => {};
  sound.requestPermission = () =>
    new Promise((resolve) => {
      allowMicrophone = resolve;
    });
  const starting = dictation.start();
  // The initial function has no parameters, but the `resolve` of a promise has one. A length of 1
  // therefore proves that the permission has been requested.
  await vi.waitFor(() => expect(allowMicrophone).toHaveLength(1));
  dictation.hide();
  // The permission arrives only after `hide`. The start must still end as cancelled and release
  // the microphone.
  allowMicrophone();
  await starting;
  expect(getStatus()).toContain('idle: Запуск микрофона отменён');
  expect(sound.isMicReleased()).toBe(true);
});

test('shows an error when access to the microphone is denied', async () => {
  sound.requestPermission = () => Promise.reject(new DOMException('No', 'NotAllowedError'));
  await dictation.start();
  expect(getStatus()).toContain('error: Микрофон недоступен');
});

/** Starts a recording that is transcribed only at its end, without live text. */
async function record() {
  // Without `streamingChunks` in the status, `isLive` becomes false. This has to be set before
  // `start`.
  service = {};
  await dictation.start();
  expect(dictation.state.get()).toMatchObject({ phase: 'recording', isLive: false });
}

// 402 and 409 have their own kinds of failure. The other responses share `server` and differ only
// in the note.
test.each([
  [402, 'Лимит расходов исчерпан', 'cap-reached'],
  [409, 'Ключ OpenAI не задан', 'not-configured'],
  [413, 'слишком длинная', 'server'],
  [503, 'временно недоступно', 'server'],
  [500, 'вернул ошибку', 'server'],
])('keeps the recording for a retry after the response %i', async (status, words, failure) => {
  await record();
  answer = () => json({}, status);
  dictation.finish();
  await waitForStatus(words);
  expect(dictation.state.get()).toMatchObject({ phase: 'error', failure });
  answer = () => json({ text: 'hello' });
  // Nothing is recorded again before the retry, so it depends on the audio kept after the failure.
  dictation.retry();
  await waitForStatus('idle: Готово');
  expect([written(), sound.isMicReleased()]).toEqual(['Hello.', true]);
});

test('reports a timeout when the speech service does not respond', async () => {
  // Shortens the timeout for this test. The reply never comes, so only the timeout can end the
  // transcription.
  vi.stubGlobal('__r13SttTimeoutMs', 20);
  await record();
  answer = () => new Promise(() => {});
  dictation.finish();
  await waitForStatus('error: Распознавание не ответило');
  expect(dictation.state.get()).toMatchObject({ failure: 'timeout', retry: { isLive: false } });
});

/** Decodes any audio to half a second of silence. */
class FakeMixer {
  /**
   * The class has just the methods that `audioToWav16k` calls. For half a second it returns 8000
   * samples, which is 16,000 per second.
   */
  decodeAudioData = async () => ({ duration: 0.5 });
  createBufferSource = () => ({ connect() {}, start() {} });
  startRendering = async () => ({ getChannelData: () => new Float32Array(8000) });
}

test('attaches the recording as a file when it cannot be transcribed', async () => {
  await record();
  // jsdom has no `OfflineAudioContext`, so `audioToWav16k` throws for this recording. The second
  // attempt gets past that point with the fake class.
  answer = () => json({}, 404);
  dictation.finish();
  await waitForStatus('error: Не удалось подготовить');
  vi.stubGlobal('OfflineAudioContext', FakeMixer);
  await record();
  dictation.finish();
  await waitForStatus('idle: Аудио прикреплено');
  // The attached file has the type of the original recording, not that of a converted WAV.
  expect(attached.map(({ type }) => type)).toEqual(['audio/webm;codecs=opus']);
});

test('uses the dictation of the desktop app when no service is configured', async () => {
  const transcribe = vi.fn(async () => ({ text: ' from the app ' }));
  // The response 409 alone ends in an error, as in the table above. With this global object, the
  // same response leads to the transcription by the app.
  vi.stubGlobal('tolvaDesktop', { dictation: { transcribe } });
  await record();
  answer = () => json({}, 409);
  dictation.finish();
  await waitForStatus('idle: Готово через диктовку Tolva.app');
  expect(written()).toBe('From the app.');
});

test('finishes a dictation after its thread was left, and can retry it after a failure', async () => {
  await record();
  // Leaving the thread ends the recording, but its transcription goes on and still reaches the
  // draft.
  leaveThread();
  await vi.waitFor(() => expect(written()).toBe('Hello.'));
  openThread();
  await record();
  answer = () => json({}, 409);
  leaveThread();
  await waitForStatus('error: Ключ OpenAI не задан');
  expect(sound.isMicReleased()).toBe(true);

  // Opening the thread again shows the failed dictation with its note, and its audio can still be
  // transcribed.
  openThread();
  expect(getStatus()).toContain('error: Ключ OpenAI не задан');
  answer = () => json({ text: 'at last' });
  dictation.transcribeWaiting();
  await waitForStatus('idle: Готово');
  expect(written()).toBe('Hello. At last.');
});

test.each([
  ['during the recording', () => {}],
  ['during the transcription', () => dictation.finish()],
  [
    'after a failed transcription',
    async () => {
      answer = () => json({}, 409);
      dictation.finish();
      await waitForStatus('error');
    },
  ],
])('keeps a recording only for its own user after signing out %s', async (_, prepare) => {
  signIn('anna');
  const transcribeLater = vi.fn(() => json({ text: 'hello' }));
  // A reply that never comes keeps a transcription open until the user signs out.
  answer = () => new Promise(() => {});
  await record();
  await prepare();
  signOut();
  // Set only after the sign-out, so that any call it counts is a request made too late for the
  // first user.
  answer = transcribeLater;
  signIn('boris');
  // The second user asks for waiting recordings and must get nothing: no note, no text and no
  // request.
  dictation.transcribeWaiting();
  await vi.waitFor(() => expect(sound.isMicReleased()).toBe(true));
  expect([getStatus(), written(), transcribeLater.mock.calls]).toEqual(['idle: ', '', []]);

  signIn('anna');
  // In each of the three cases the recording comes back in the phase `error`, even if no
  // transcription had failed before.
  await waitForStatus('error');
  dictation.transcribeWaiting();
  await waitForStatus('idle: Готово');
  expect(written()).toBe('Hello.');
  localStorage.clear();
});

test.each([
  ['during the dictation', false],
  ['during the final transcription', true],
])('keeps live dictation only for its own user after signing out %s', async (_, isFinished) => {
  signIn('anna');
  await dictateLive();
  let reply: ((answer: Response) => void) | undefined;
  answer = () =>
    new Promise((resolve) => {
      reply = resolve;
    });
  if (isFinished) {
    dictation.finish();
    // Waits until the request is under way, so that the sign-out falls into the final
    // transcription.
    await vi.waitFor(() => expect(reply).toBeDefined());
  }
  // `signIn` replaces `dictation` below, so the state of the first user's dictation is kept here.
  const { state } = dictation;
  const transcribeLater = vi.fn(() => json({ text: 'hello' }));
  signOut();
  answer = transcribeLater;
  signIn('boris');
  // These changes belong to the second user. The first user's dictation must not take them for
  // edits of its own text.
  write('Dear Eve,');
  write('');
  reply?.(json({ text: 'hello' }));
  // The first dictation ends in its own error, while the status of the second user stays empty.
  await vi.waitFor(() => expect(state.get().phase).toBe('error'));
  expect([sound.isMicReleased(), getStatus(), written(), transcribeLater.mock.calls]).toEqual([
    true,
    'idle: ',
    '',
    [],
  ]);

  signIn('anna');
  // After the sign-in the user's draft is back, with the text that had been dictated live.
  write('Dear Ann, hello');
  // The draft again ends with the unchanged live text, so the result replaces `hello` and is not
  // added after it.
  dictation.transcribeWaiting();
  await waitForStatus('idle: Готово');
  expect(written()).toBe('Dear Ann, Hello.');
  localStorage.clear();
});

test('discards the browser dictation of a user who has signed out', async () => {
  vi.stubGlobal('webkitSpeechRecognition', FakeRecogniser);
  service = { streamingChunks: false, service: null };
  await dictation.start();
  const { last } = FakeRecogniser;
  last.recognise('my secret');
  signOut();
  // The recogniser may report its end only after the sign-out. Cancelling removes the handler,
  // hence the optional call.
  last.onend?.();
  expect([written(), getStatus()]).toEqual(['', 'idle: ']);
});

test('puts words spoken while a message is sent into the next draft', async () => {
  write('Dear Ann,');
  await record();
  // Sending empties the draft during the recording. That ends the recording without a call of
  // `finish`, and its text goes into the empty draft.
  sendDraft();
  await waitForStatus('idle: Готово');
  expect([written(), sound.isMicReleased()]).toEqual(['Hello.', true]);

  write('');
  service = { streamingChunks: true, service: 'OpenAI' };
  resetSttService();
  await dictateLive();
  // Nothing was spoken after the last live text, so the dictation ends without a note or further
  // text.
  sendDraft();
  expect([getStatus(), sound.isMicReleased()]).toEqual(['idle: ', true]);
  await dictateLive();
  // These words come after the last live text and are not in the sent message, so they are
  // transcribed for the next draft.
  sound.speak();
  answer = () => json({ text: 'and goodbye' });
  sendDraft();
  await waitForStatus('idle: Готово');
  expect(written()).toBe('And goodbye.');
});

test('uses the speech recognition of the browser without a service, also after a pause', async () => {
  vi.stubGlobal('webkitSpeechRecognition', FakeRecogniser);
  service = { streamingChunks: false, service: null };
  await dictation.start();
  expect(getStatus()).toBe('recording: Идёт диктовка браузера ({value0}).');
  const { last } = FakeRecogniser;
  last.recognise('we could', 'go');
  // An end without `stop` counts as a pause. `onend` keeps `we could go` and starts again, which
  // makes two starts, and `tomorrow` is added to the kept text.
  last.onend?.();
  last.recognise('tomorrow');
  expect([last.lang, last.starts]).toEqual(['en-US', 2]);
  // A change of language stops the recogniser, and `onend` starts it a third time with the new
  // locale.
  dictationLanguage.set('de');
  expect([last.lang, last.starts]).toEqual(['de-DE', 3]);
  // The language is shared by the whole module, so it is set back for the tests that follow.
  dictationLanguage.set('auto');
  dictation.finish();
  await waitForStatus('idle: Готово');
  expect(written()).toBe('We could go tomorrow.');
});

// A `deaf` failure is remembered until the module is loaded again. Tests that need a working
// browser recognition have to come before this one.
test('records audio when the speech recognition of the browser fails', async () => {
  vi.stubGlobal('webkitSpeechRecognition', FakeRecogniser);
  service = { streamingChunks: false, service: null };
  sound.requestPermission = () => Promise.reject(new DOMException('No', 'NotAllowedError'));
  // After `not-allowed`, `findProblem` asks for the microphone itself. The problem is `refused`
  // only because that request fails too. Otherwise it would be `deaf`, and the recognition would
  // count as broken.
  FakeRecogniser.failure = 'not-allowed';
  await dictation.start();
  expect(getStatus()).toContain('error: Микрофон недоступен');

  sound.requestPermission = async () => {};
  FakeRecogniser.failure = '';
  await dictation.start();
  // This failure comes after the start and before `finish`, the case in which the fallback
  // recording begins.
  FakeRecogniser.last.fail('network');
  await vi.waitFor(() => expect(dictation.state.get().serviceName).toBe(null));
  // The earlier requests for the microphone were rejected, so the single stream belongs to the
  // fallback recording.
  expect([dictation.state.get().phase, sound.streams.length]).toEqual(['recording', 1]);
});
