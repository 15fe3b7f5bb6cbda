/*
 * Checks the encoder by reading the header sizes and samples back from the bytes.
 */
import { expect, test } from 'vitest';
import { encodeWav } from './wav';

test('writes samples as a WAV file', () => {
  const file = new DataView(encodeWav(Float32Array.of(-1, 1, 0.5, -0.5, 7, Number.NaN)));
  const samples = [0, 1, 2, 3, 4, 5].map((at) => file.getInt16(44 + at * 2, true));
  // 0.5 becomes 16383.5 and loses its fraction, 7 is clamped to 1, and NaN is stored as 0.
  expect(samples).toEqual([-32768, 32767, 16383, -16384, 32767, 0]);
  const empty = new DataView(encodeWav(new Float32Array()));
  expect([empty.byteLength, empty.getUint32(4, true), empty.getUint32(40, true)]).toEqual([
    44, 36, 0,
  ]);
});
