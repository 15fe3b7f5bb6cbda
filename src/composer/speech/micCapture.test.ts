/*
 * Checks resampling and the microphone fallback with plain arrays and a fake request function, so
 * no audio device is needed.
 */
import { expect, test } from 'vitest';
import { getMicStream, resampleTo16k } from './micCapture';

test('resamples audio of any rate to 16 kHz', () => {
  const samples = Float32Array.of(1, 2, 3, 4, 5, 6, 7);
  // At 48 kHz three samples make one: (1+2+3)/3 = 2 and (4+5+6)/3 = 5. The leftover 7 is dropped.
  expect([...resampleTo16k(samples, 48_000)]).toEqual([2, 5]);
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
  expect(await getMicStream(answer({ constraint: 'x' }))).toEqual({ stream, enhanced: false });
  expect(requestedAudio).toEqual([
    { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    true,
  ]);
  // This error has neither a constraint property nor a matching name, so it is rethrown without a
  // second request.
  const refused = new DOMException('No', 'NotAllowedError');
  await expect(getMicStream(answer(refused))).rejects.toBe(refused);
});
