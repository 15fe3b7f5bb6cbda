/*
 * Feeds blocks of constant level to the speech detection and checks when a clip starts and when a
 * phrase ends. Each block of 1024 samples lasts 64 ms.
 */
import { expect, test } from 'vitest';
import { createTurnRecorder, SpeechClip } from './speechClip';

const block = (level: number, length = 1024) => new Float32Array(length).fill(level);

test('starts a clip shortly before the speech begins', () => {
  const clip = new SpeechClip();
  // Old blocks are dropped while at least 6400 + 3 * 1024 = 9472 samples remain. Ten blocks are
  // the fewest that reach this, so seven precede the three loud ones.
  for (const level of [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.1, 0.1, 0]) clip.push(block(level));
  expect([clip.started, clip.samples, clip.silenceMs]).toEqual([false, 0, 0]);
  for (const level of [0.1, 0.1, 0.1]) clip.push(block(level));
  // The clip contains the three loud blocks and at least 400 ms before them.
  expect(clip.samples).toBe(10 * 1024);
  expect(clip.takeSpeechMark()).toBe(true);
  clip.push(block(0));
  expect([clip.takeSpeechMark(), clip.silenceMs]).toEqual([false, 64]);
  expect(clip.window(0, 128)).toHaveLength(2048);
  expect(clip.window(clip.samples - 100, 128)).toHaveLength(100);
});

test('ends a phrase after a period of silence', () => {
  const recorder = createTurnRecorder();
  const push = (level: number, times: number) =>
    Array.from({ length: times }, () => recorder.push(block(level))).at(-1);
  expect(push(0, 40)).toBe('idle');
  expect(push(0.1, 3)).toBe('speech');
  // The limit of 1700 ms falls between 26 silent blocks (1664 ms) and 27 (1728 ms).
  expect(push(0, 26)).toBe('speech');
  expect(push(0, 1)).toBe('end');
  expect(recorder.wav().size).toBe(44 + recorder.clip.samples * 2);
});
