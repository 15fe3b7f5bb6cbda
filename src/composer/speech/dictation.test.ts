// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { composerStateOf, setDraft } from '../composerState';
import { readWritten, takeWritten } from '../written';
import { joinHeard } from './browserEar';
import type { Dictation } from './createDictation';
import { leaveDictation, takeDictation } from './keptDictations';
import { dictationLanguage } from './languages';
import { forgetSttService } from './sttStatus';
import { FakeRecogniser } from './testing/FakeRecogniser';
import { FakeSound } from './testing/fakeSound';

let sound: FakeSound;
let dictation: Dictation;
let attached: File[];
let composer: ReturnType<typeof composerStateOf>;
let answer: (path: string, signal: AbortSignal) => Response | Promise<Response>;
/**
 * Body of the reply to the status request. A test that changes it after an earlier recording also
 * calls `forgetSttService`.
 */
let service: object;

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });
const written = () => composer.get().drafts.main ?? '';
const write = (text: string) => setDraft(composer, 'main', text);
/**
 * Phase and note in one string. The note is the raw text, so placeholders such as {value0} stay
 * unfilled.
 */
const told = () => {
  const { phase, note } = dictation.state.get();
  return `${phase}: ${note?.text ?? ''}`;
};
/**
 * A part of the string is enough, so a test can also wait for a phase alone, as with 'idle'.
 */
const isTold = (words: string) => vi.waitFor(() => expect(told()).toContain(words));

/** Opens the thread. */
function open() {
  // With no thread selected, `append` in the message leaves the focus alone.
  const engine = { get: () => ({ selection: null }) } as never;
  const attach = async ([file]: Iterable<File>) => {
    if (file) attached.push(file);
    return true;
  };
  dictation = takeDictation({ engine, composer }, { attach }, 'main');
}
const leave = () => leaveDictation({ composer }, 'main');
/**
 * The person is stored before the thread opens, because a message remembers who was signed in when
 * it was created.
 */
const signIn = (person: string) => {
  localStorage.setItem('tolva.person', person);
  open();
};
/**
 * The order matters: when the event reaches its listeners, nobody is signed in any more.
 */
const signOut = () => {
  localStorage.removeItem('tolva.person');
  window.dispatchEvent(new CustomEvent('tolva:signed-out', { detail: { reason: 'signed-out' } }));
};
/** Sends what is written. */
const send = () => takeWritten(composer, readWritten(composer, 'main'));

beforeEach(() => {
  // Only intervals are faked. Tests can jump ahead to the next live text, while timeouts still run
  // in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  sound = new FakeSound();
  attached = [];
  composer = composerStateOf({});
  service = { streamingChunks: true, service: 'OpenAI' };
  answer = () => json({ text: 'hello' });
  forgetSttService();
  // `answer` is looked up at each request, so a test can swap it in the middle of a recording.
  window.fetch = async (path, init) =>
    String(path).endsWith('/status')
      ? json(service)
      : answer(String(path), init?.signal as AbortSignal);
  open();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Speaks until the first words stand in the message. */
async function dictateLive() {
  write('Dear Ann,');
  await dictation.start();
  expect(dictation.state.get()).toMatchObject({ phase: 'recording', isLive: true });
  sound.speak();
  // Moves the faked intervals far enough for the first live words to arrive.
  vi.advanceTimersByTime(2500);
  await vi.waitFor(() => expect(written()).toBe('Dear Ann, hello'));
}

test('writes while one speaks, and in the end all of it at its best', async () => {
  await dictateLive();
  answer = () => json({ text: 'hello, um, it is me' });
  dictation.finish();
  await isTold('idle: Готово');
  // The final text replaces the live 'hello' instead of following it. Cleaning drops the 'um' and
  // adds the capital and the full stop.
  expect(written()).toBe('Dear Ann, Hello, it is me.');
  // Emptying the draft while the dictation is idle counts as sending it, so the outdated note has
  // to go.
  write('');
  expect(told()).toBe('idle: ');
  expect(sound.isFree()).toBe(true);
});

test('whoever types in the meantime keeps what was typed', async () => {
  await dictateLive();
  // An edit by hand during live dictation ends it at once, because the live text could no longer
  // be replaced without touching what was typed.
  write('Dear Anna, hello');
  expect(told()).toContain('изменён вручную');
  expect(sound.isFree()).toBe(true);

  await dictation.start();
  sound.speak();
  let reply = (_: Response) => {};
  answer = () =>
    new Promise((resolve) => {
      reply = resolve;
    });
  dictation.finish();
  // The draft changes after `finish`, so the text 'late' must not get into it.
  write('Dear Anna, hello!');
  reply(json({ text: 'late' }));
  await isTold('idle');
  expect(written()).toBe('Dear Anna, hello!');
});

test('what is typed while the browser asks for the microphone stays', async () => {
  write('Dear');
  // The edit happens inside the permission request. The live text must therefore build on the
  // draft as it is after the permission, and `cancel` must return to 'Dear Ann,' and not to
  // 'Dear'.
  sound.permit = async () => write('Dear Ann,');
  await dictation.start();
  sound.speak();
  vi.advanceTimersByTime(2500);
  await vi.waitFor(() => expect(written()).toBe('Dear Ann, hello'));
  dictation.cancel();
  expect(written()).toBe('Dear Ann,');
});

test('gives the message back as it was', async () => {
  await dictateLive();
  // `cancel` runs the `undo` of the recording, which takes the live 'hello' out of the draft
  // again.
  dictation.cancel();
  expect([written(), told(), sound.isFree()]).toEqual([
    'Dear Ann,',
    'idle: Запись отменена. Текст и аудио не добавлены.',
    true,
  ]);
});

test('a lost microphone ends the recording, and nothing said is lost', async () => {
  await dictateLive();
  sound.speak(120, 0);
  expect(dictation.state.get().phase).toBe('recording');
  sound.unplug();
  await isTold('Микрофон отключился');
  // Losing the microphone still leads to a final text, as the capital and the full stop show.
  expect([written(), sound.isFree()]).toEqual(['Dear Ann, Hello.', true]);
});

test('keeps the draft and the sound when the last answer fails', async () => {
  await dictateLive();
  answer = () => json({}, 500);
  dictation.finish();
  await isTold('error: Не удалось уточнить');
  // Without a final answer the live words stay as they were, uncleaned.
  expect(written()).toBe('Dear Ann, hello');
  expect(dictation.state.get().audio?.name).toMatch(/^dictation-\d+\.wav$/);
  // The draft no longer ends with the live words, so the retry cannot replace them. Its text is
  // appended: 'Dear Ann, hello you' and 'Hello again.'
  write('Dear Ann, hello you');
  answer = () => json({ text: 'hello again' });
  dictation.retry();
  await isTold('idle: Готово');
  expect(written()).toBe('Dear Ann, hello you Hello again.');
});

test('a page in the background does not record', async () => {
  await dictateLive();
  dictation.hide();
  expect(told()).toContain('error: Запись на паузе');
  expect([written(), sound.isFree()]).toEqual(['Dear Ann, hello', true]);

  let permit = () => {};
  sound.permit = () =>
    new Promise((resolve) => {
      permit = resolve;
    });
  const starting = dictation.start();
  // The placeholder takes no parameters and has length 0, while the resolver of a promise has
  // length 1. This waits until the microphone has really been asked for.
  await vi.waitFor(() => expect(permit).toHaveLength(1));
  dictation.hide();
  // The permission comes after the start was cancelled, so the stream that it opens must be
  // released and no recording may begin.
  permit();
  await starting;
  expect(told()).toContain('idle: Запуск микрофона отменён');
  expect(sound.isFree()).toBe(true);
});

test('says so when the microphone is refused', async () => {
  sound.permit = () => Promise.reject(new DOMException('No', 'NotAllowedError'));
  await dictation.start();
  expect(told()).toContain('error: Микрофон недоступен');
});

/** Records where no text can come while one speaks. */
async function record() {
  // The empty status promises no live text, so speech is recorded first and transcribed after
  // `finish`.
  service = {};
  await dictation.start();
  expect(dictation.state.get()).toMatchObject({ phase: 'recording', isLive: false });
}

// Three of the answers share the failure 'server', so only the words of the note tell them apart.
test.each([
  [409, 'Ключ OpenAI не задан', 'not-configured'],
  [413, 'слишком длинная', 'server'],
  [503, 'временно недоступно', 'server'],
  [500, 'вернул ошибку', 'server'],
])('a recording outlasts the answer %i', async (status, words, failure) => {
  await record();
  answer = () => json({}, status);
  dictation.finish();
  await isTold(words);
  expect(dictation.state.get()).toMatchObject({ phase: 'error', failure });
  answer = () => json({ text: 'hello' });
  // The retry needs no new speech, because the recording is kept through the failure.
  dictation.retry();
  await isTold('idle: Готово');
  expect([written(), sound.isFree()]).toEqual(['Hello.', true]);
});

test('waits only so long for a service', async () => {
  // Real milliseconds, as timeouts are not faked.
  vi.stubGlobal('__r13SttTimeoutMs', 20);
  await record();
  // This promise never settles and ignores the abort signal, so the time limit alone has to end
  // the wait.
  answer = () => new Promise(() => {});
  dictation.finish();
  await isTold('error: Распознавание не ответило');
  expect(dictation.state.get()).toMatchObject({ failure: 'timeout', retry: { isLive: false } });
});

/** Makes half a second of silence out of everything. */
class FakeMixer {
  decodeAudioData = async () => ({ duration: 0.5 });
  createBufferSource = () => ({ connect() {}, start() {} });
  /**
   * A new Float32Array holds zeros, which is silence. Its 8000 samples last half a second at
   * 16,000 per second, matching the duration above.
   */
  startRendering = async () => ({ getChannelData: () => new Float32Array(8000) });
}

test('attaches a recording that nobody can turn into text', async () => {
  await record();
  // The answer 404 leads to a second way that first has to convert the recording. jsdom has no
  // OfflineAudioContext, so the conversion fails here.
  answer = () => json({}, 404);
  dictation.finish();
  await isTold('error: Не удалось подготовить');
  // Now the conversion works but the service still answers 404, so the recording itself is
  // attached.
  vi.stubGlobal('OfflineAudioContext', FakeMixer);
  await record();
  dictation.finish();
  await isTold('idle: Аудио прикреплено');
  // The type shows that the original recording is attached, not its converted form.
  expect(attached.map(({ type }) => type)).toEqual(['audio/webm;codecs=opus']);
});

test('the desktop app hears where no service does', async () => {
  const transcribe = vi.fn(async () => ({ text: ' from the app ' }));
  vi.stubGlobal('tolvaDesktop', { dictation: { transcribe } });
  await record();
  answer = () => json({}, 409);
  dictation.finish();
  await isTold('idle: Готово через диктовку Tolva.app');
  // `transcribeInDesktopApp` trims the spaces; the capital and the full stop come from cleaning.
  expect(written()).toBe('From the app.');
});

test('whoever comes back to a thread finds the text, or the sound that becomes text', async () => {
  await record();
  // Leaving the thread finishes the recording instead of discarding it, so the text arrives with
  // no control on the page.
  leave();
  await vi.waitFor(() => expect(written()).toBe('Hello.'));
  open();
  await record();
  answer = () => json({}, 409);
  leave();
  await isTold('error: Ключ OpenAI не задан');
  expect(sound.isFree()).toBe(true);

  // Opening the thread again returns the kept dictation, with its error and its audio.
  open();
  expect(told()).toContain('error: Ключ OpenAI не задан');
  answer = () => json({ text: 'at last' });
  dictation.serve();
  await isTold('idle: Готово');
  expect(written()).toBe('Hello. At last.');
});

test.each([
  ['while it goes on', () => {}],
  ['while it becomes text', () => dictation.finish()],
  [
    'when nobody could hear it',
    async () => {
      answer = () => json({}, 409);
      dictation.finish();
      await isTold('error');
    },
  ],
])('a recording waits for its person who signs out %s', async (_, happen) => {
  signIn('anna');
  const heard = vi.fn(() => json({ text: 'hello' }));
  // No answer ever comes, so in the second case the transcription is still running at the
  // sign-out.
  answer = () => new Promise(() => {});
  await record();
  await happen();
  signOut();
  // Set before the next person signs in, so that a request made in their session would be counted.
  answer = heard;
  signIn('boris');
  dictation.serve();
  await vi.waitFor(() => expect(sound.isFree()).toBe(true));
  // The next person sees no note and no text, and the recording is not sent while they are signed
  // in.
  expect([told(), written(), heard.mock.calls]).toEqual(['idle: ', '', []]);

  signIn('anna');
  await isTold('error');
  dictation.serve();
  await isTold('idle: Готово');
  expect(written()).toBe('Hello.');
  localStorage.clear();
});

test.each([
  ['while they are said', false],
  ['while they become text', true],
])('live words wait for their person who signs out %s', async (_, isFinished) => {
  signIn('anna');
  await dictateLive();
  let reply: ((answer: Response) => void) | undefined;
  answer = () =>
    new Promise((resolve) => {
      reply = resolve;
    });
  if (isFinished) {
    dictation.finish();
    // The final request must be under way before the sign-out, or this case would not differ from
    // the first.
    await vi.waitFor(() => expect(reply).toBeDefined());
  }
  // Signing in assigns another dictation to the variable, so the state of the first person is held
  // here.
  const { state } = dictation;
  const heard = vi.fn(() => json({ text: 'hello' }));
  signOut();
  answer = heard;
  signIn('boris');
  // Both people share this composer and thread. Edits by the second one must not count as changes
  // by the first, whose dictation would otherwise react to them.
  write('Dear Eve,');
  write('');
  reply?.(json({ text: 'hello' }));
  await vi.waitFor(() => expect(state.get().phase).toBe('error'));
  expect([sound.isFree(), told(), written(), heard.mock.calls]).toEqual([true, 'idle: ', '', []]);

  signIn('anna');
  // Her draft is back, with the words that she had seen in it.
  write('Dear Ann, hello');
  dictation.serve();
  await isTold('idle: Готово');
  // The words already in her draft are replaced, so 'hello' does not appear twice.
  expect(written()).toBe('Dear Ann, Hello.');
  localStorage.clear();
});

test('what the browser hears after its person has signed out reaches nobody', async () => {
  vi.stubGlobal('webkitSpeechRecognition', FakeRecogniser);
  service = { streamingChunks: false, service: null };
  await dictation.start();
  const { last } = FakeRecogniser;
  last.hear('my secret');
  signOut();
  // The recogniser ends only after the sign-out. It has no audio to keep, so its words are
  // dropped.
  last.onend?.();
  expect([written(), told()]).toEqual(['', 'idle: ']);
});

test('what is said while a message goes out begins the next one', async () => {
  write('Dear Ann,');
  await record();
  // A recording without live text is finished by sending, and its text opens the next draft.
  send();
  await isTold('idle: Готово');
  expect([written(), sound.isFree()]).toEqual(['Hello.', true]);

  write('');
  service = { streamingChunks: true, service: 'OpenAI' };
  // Without this, the next start could still go by the earlier status, which had no live text.
  forgetSttService();
  await dictateLive();
  send();
  // The live 'hello' went out with the message, so nothing is left to transcribe and no note
  // remains.
  expect([told(), sound.isFree()]).toEqual(['idle: ', true]);
  await dictateLive();
  // This speech came after the last live words and was not in the sent message, so it is expected
  // in the next draft.
  sound.speak();
  answer = () => json({ text: 'and goodbye' });
  send();
  await isTold('idle: Готово');
  expect(written()).toBe('And goodbye.');
});

test('the browser hears where no service is connected, also after a pause', async () => {
  vi.stubGlobal('webkitSpeechRecognition', FakeRecogniser);
  service = { streamingChunks: false, service: null };
  await dictation.start();
  expect(told()).toBe('recording: Идёт диктовка браузера ({value0}).');
  const { last } = FakeRecogniser;
  last.hear('we could', 'go');
  // The recogniser stops by itself, as after a pause. Since nobody called `finish`, it is started
  // a second time and the earlier words are kept.
  last.onend?.();
  last.hear('tomorrow');
  expect([last.lang, last.starts]).toEqual(['en-US', 2]);
  // A change of language restarts the recogniser, which makes the third start.
  dictationLanguage.set('de');
  expect([last.lang, last.starts]).toEqual(['de-DE', 3]);
  // The language store is shared by the tests, so it is set back.
  dictationLanguage.set('auto');
  dictation.finish();
  await isTold('idle: Готово');
  expect(written()).toBe('We could go tomorrow.');
});

test('takes a phrase that grows from result to result once', () => {
  // A result that begins with the previous one, ignoring case, replaces it: 'Hello' grows into
  // 'hello how are you'. The last result does not, so it is appended.
  expect(joinHeard(['Hello', 'hello how', 'hello how are you', ' and Ann'])).toBe(
    'hello how are you and Ann',
  );
});

test('records at once where the browser has nobody who listens', async () => {
  vi.stubGlobal('webkitSpeechRecognition', FakeRecogniser);
  service = { streamingChunks: false, service: null };
  sound.permit = () => Promise.reject(new DOMException('No', 'NotAllowedError'));
  FakeRecogniser.failure = 'not-allowed';
  await dictation.start();
  expect(told()).toContain('error: Микрофон недоступен');

  sound.permit = async () => {};
  FakeRecogniser.failure = '';
  await dictation.start();
  FakeRecogniser.last.fail('network');
  // The failed recogniser gives way to a recording without another press of the button.
  await vi.waitFor(() => expect(dictation.state.get().listener).toBe(null));
  expect([dictation.state.get().phase, sound.streams.length]).toEqual(['recording', 1]);
});
