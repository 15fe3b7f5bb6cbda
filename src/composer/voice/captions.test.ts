/*
 * Checks the text side of a call, from raw data channel messages to the captions and the clock.
 * Events built by two small helpers go through the reducer one after another, so each expected
 * transcript depends on the order of the deltas. The other cases cover which events end the call
 * and which messages the reader drops before the reducer can see them.
 */
import { expect, it } from 'vitest';
import { formatElapsed } from '../speech/ElapsedTime';
import { EMPTY_TRANSCRIPT, parseLiveChannelEvent, reduceLiveCaptions } from './captions';
import { readChannelMessage } from './liveChannel';

const input = (delta: unknown) => ({ type: 'session.input_transcript.delta', delta });
const output = (delta: unknown) => ({ type: 'session.output_transcript.delta', delta });

it('keeps the last whole phrase of the user once the bot begins to answer', () => {
  // The 7 is not a string, so it adds no text. The phrase is still " What is up? " when the bot
  // answers, and it is trimmed only then.
  const begin = [output('Hello.'), input(' What is '), input('up? '), input(7)];
  const events = [...begin, output('Not '), output('much.')];
  expect(events.reduce(reduceLiveCaptions, EMPTY_TRANSCRIPT)).toEqual({
    heard: '',
    phrase: '',
    lastPhrase: 'What is up?',
    caption: 'Hello. Not much.',
  });
});

it('limits the stored transcript of a long call', () => {
  let transcript = EMPTY_TRANSCRIPT;
  for (let i = 0; i < 5000; i += 1) {
    transcript = reduceLiveCaptions(transcript, input(`word ${i} `));
  }
  expect([transcript.phrase.length, transcript.heard.length]).toEqual([640, 160]);
  for (let i = 0; i < 5000; i += 1) {
    transcript = reduceLiveCaptions(transcript, output(`word ${i} `));
  }
  expect(transcript.caption).toMatch(/word 4999 $/);
  // The phrase was cut to 640 characters and ends with a space. Trimming that space when the bot
  // answers leaves 639.
  expect([transcript.caption.length, transcript.lastPhrase.length]).toEqual([240, 639]);
});

// Blank reasons are skipped and the chosen one is trimmed, so " gone " wins over " " and becomes
// "gone".
it.each([
  [{ type: 'session.closed', message: 'x' }, null],
  [{ type: 'error', error: { message: ' ' }, message: ' gone ' }, 'gone'],
  [{ type: 'error', error: ' no line ' }, 'no line'],
  [{ type: 'error', error: { message: 'first' }, message: 'second' }, 'first'],
  [{ type: 'error' }, 'error'],
])('ends the call on the event %j', (event, message) => {
  expect(parseLiveChannelEvent(event)).toEqual({ closed: true, message });
});

it.each([
  ['{"type":"response.output_audio_transcript.delta","delta":"Hi"}', output('Hi')],
  ['{"type":"conversation.item.input_audio_transcription.delta","delta":"Hi"}', input('Hi')],
  ['{"type":"error","error":{"type":"invalid_request_error","message":"busy"}}', null],
  ['{"delta":"Hi"}', null],
  ['{', null],
  [new ArrayBuffer(2), null],
])('reads %s from the channel', (data, event) => {
  expect(readChannelMessage(data)).toEqual(event);
});

// 4503 seconds are 75 full minutes and 3 seconds.
it('formats a call of more than an hour in minutes and seconds', () => {
  expect([9, 4503, -5].map((seconds) => formatElapsed(0, seconds * 1000))).toEqual([
    '0:09',
    '75:03',
    '0:00',
  ]);
});
