/*
 * Checks that the bytes at the start decide the type, and that the declared type counts only
 * without a known signature, in lower case and without its parameters.
 */
import { expect, test } from 'vitest';
import { sniffAudioMime } from './audioFile';

test.each([
  ['RIFF....WAVE', '', 'audio/wav'],
  ['RIFF....AVI ', 'Audio/X; codecs=1', 'audio/x'],
  ['OggS', 'audio/webm', 'audio/ogg'],
  ['\x1a\x45\xdf\xa3', 'video/webm', 'audio/webm'],
  ['....ftypM4A ', '', 'audio/mp4'],
  ['Ogg', '', 'application/octet-stream'],
])('detects the audio type of a file that begins with %j', (start, declared, type) => {
  // In `latin1` each character becomes one byte, so `\xdf` stays a single byte.
  expect(sniffAudioMime(Uint8Array.from(Buffer.from(start, 'latin1')), declared)).toBe(type);
});
