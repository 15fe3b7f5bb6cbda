/*
 * Follows dictated sound through its helpers, from microphone samples to finished text:
 * resampling, finding the speech, writing WAV data, joining pieces and cleaning up the wording.
 * The helpers get small arrays and strings, and the microphone is replaced by a function, so no
 * test needs a device or a speech service.
 */
import { expect, test } from 'vitest';
import { sniffAudioMime } from './audioFile';
import { cleanDictatedText } from './cleanDictatedText';
import { dictationLocale } from './languages';
import { getMicStream, resampleTo16k } from './micCapture';
import { appendDictation } from './slidingDictation';
import { createTurnRecorder, SpeechClip } from './speechClip';
import { encodeWav } from './wav';

const block = (level: number, length = 1024) => new Float32Array(length).fill(level);

test('writes samples as a WAV file', () => {
  // Samples outside -1 to 1 are clamped, so 7 becomes 32767, and NaN becomes silence. The negative
  // side reaches one step further, as 16-bit integers do.
  const file = new DataView(encodeWav(Float32Array.of(-1, 1, 0.5, -0.5, 7, Number.NaN)));
  const samples = [0, 1, 2, 3, 4, 5].map((at) => file.getInt16(44 + at * 2, true));
  expect(samples).toEqual([-32768, 32767, 16383, -16384, 32767, 0]);
  // Without samples only the 44-byte header remains. The size at offset 4 leaves out the first 8
  // bytes, hence 36, and the data size at offset 40 is 0.
  const empty = new DataView(encodeWav(new Float32Array()));
  expect([empty.byteLength, empty.getUint32(4, true), empty.getUint32(40, true)]).toEqual([
    44, 36, 0,
  ]);
});

// The first bytes win over the declared type, as "OggS" declared as WebM shows. If they are not
// recognized, the declared type is used in lower case without its parameters, and a generic type
// if there is none.
test.each([
  ['RIFF....WAVE', '', 'audio/wav'],
  ['RIFF....AVI ', 'Audio/X; codecs=1', 'audio/x'],
  ['OggS', 'audio/webm', 'audio/ogg'],
  ['\x1a\x45\xdf\xa3', 'video/webm', 'audio/webm'],
  ['....ftypM4A ', '', 'audio/mp4'],
  ['Ogg', '', 'application/octet-stream'],
])('detects the audio type of a file that begins with %j', (start, declared, type) => {
  // The latin1 encoding keeps each character as one byte. UTF-8 would turn those above 0x7f into
  // two and break the signature.
  expect(sniffAudioMime(Uint8Array.from(Buffer.from(start, 'latin1')), declared)).toBe(type);
});

test('starts a clip shortly before the speech begins', () => {
  const clip = new SpeechClip();
  // Two loud blocks are not enough, and the silent one after them resets the count. Until the clip
  // starts, its getters report 0 although blocks are already buffered.
  for (const level of [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.1, 0.1, 0]) clip.push(block(level));
  expect([clip.started, clip.samples, clip.silenceMs]).toEqual([false, 0, 0]);
  for (const level of [0.1, 0.1, 0.1]) clip.push(block(level));
  // The clip contains the three loud blocks and at least 400 ms before them.
  expect(clip.samples).toBe(10 * 1024);
  expect(clip.takeSpeechMark()).toBe(true);
  clip.push(block(0));
  expect([clip.takeSpeechMark(), clip.silenceMs]).toEqual([false, 64]);
  // 128 ms are 2048 samples at 16 kHz, so the time limit cuts this window. The next one starts
  // later than that limit and keeps its 100 samples.
  expect(clip.window(0, 128)).toHaveLength(2048);
  expect(clip.window(clip.samples - 100, 128)).toHaveLength(100);
});

test('ends a phrase after a period of silence', () => {
  const recorder = createTurnRecorder();
  const push = (level: number, times: number) =>
    Array.from({ length: times }, () => recorder.push(block(level))).at(-1);
  expect(push(0, 40)).toBe('idle');
  expect(push(0.1, 3)).toBe('speech');
  // 26 silent blocks of 64 ms make 1664 ms, just under the limit of 1700 ms. One more makes 1728
  // ms and ends the phrase.
  expect(push(0, 26)).toBe('speech');
  expect(push(0, 1)).toBe('end');
  expect(recorder.wav().size).toBe(44 + recorder.clip.samples * 2);
});

test('resamples audio of any rate to 16 kHz', () => {
  const samples = Float32Array.of(1, 2, 3, 4, 5, 6, 7);
  expect([...resampleTo16k(samples, 48_000)]).toEqual([2, 5]);
  // From 8 kHz each output sample covers half an input sample, so there is nothing to average and
  // each input is repeated.
  expect([...resampleTo16k(samples.subarray(0, 2), 8000)]).toEqual([1, 1, 2, 2]);
  expect(resampleTo16k(samples, 16_000)).toBe(samples);
});

test('uses a plain microphone if noise suppression is not supported', async () => {
  const stream = {} as MediaStream;
  const requestedAudio: unknown[] = [];
  const answer = (error: object) => async (constraints: MediaStreamConstraints) => {
    requestedAudio.push(constraints.audio);
    if (constraints.audio !== true) throw error;
    return stream;
  };
  // A plain object with a constraint property is enough to trigger the second request, whatever
  // its class.
  expect(await getMicStream(answer({ constraint: 'x' }))).toEqual({ stream, enhanced: false });
  expect(requestedAudio).toEqual([
    { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    true,
  ]);
  const refused = new DOMException('No', 'NotAllowedError');
  await expect(getMicStream(answer(refused))).rejects.toBe(refused);
});

test.each([
  ['Dear Ann,  ', '  hello ', 'Dear Ann, hello'],
  ['', ' hello ', 'hello'],
  ['Dear Ann ', ' ', 'Dear Ann'],
])('appends to %j the dictated text %j', (base, piece, text) => {
  expect(appendDictation(base, piece)).toBe(text);
});

// The cases also fix what must survive: "like" as a verb, the repeated number 555, the dot inside
// an address and a closing question mark. Blank input stays empty and does not become a lone full
// stop.
test.each([
  ['en', 'you know, we we should um, go', 'We should go.'],
  ['en', 'it was, like, cold ,right', 'It was, cold, right.'],
  ['en', 'like my photo', 'Like my photo.'],
  ['auto', 'um, hello.Then  the end,', 'Hello. Then the end.'],
  ['ru', 'ну, э, привет привет, как бы, всем', 'Привет, всем.'],
  // A filler sound in one language can be a word in another.
  ['auto', 'kommt er um acht', 'Kommt er um acht.'],
  ['de', 'kommt er?', 'Kommt er?'],
  [
    'auto',
    'call 555 555 12 or write to ann@example.com',
    'Call 555 555 12 or write to ann@example.com.',
  ],
  ['auto', '  ', ''],
])('cleans up dictated text (%s): %s', (language, dictated, text) => {
  expect(cleanDictatedText(dictated, language)).toBe(text);
});

// For "auto" only the part before the hyphen is looked up, so the region of the page is lost.
test.each([
  ['auto', 'ru-RU', 'ru-RU'],
  ['auto', 'en-GB', 'en-US'],
  ['et', 'ru-RU', 'et-EE'],
])('maps the language %s on a page in %s to the locale %s', (code, page, locale) => {
  expect(dictationLocale(code, page)).toBe(locale);
});
