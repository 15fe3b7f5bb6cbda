/*
 * Checks resampling, clipping and base64 conversion against values that can be worked out by hand.
 */
import { expect, it } from 'vitest';
import { toBase64 } from '../../speech/audioFile';
import { type Bytes, base64ToBytes, MicResampler, pcm16ToFloat } from './pcm';

/** Creates a block with evenly rising samples, so that the values between two samples are known. */
const ramp = (from: number, length: number) =>
  Float32Array.from({ length }, (_, i) => (from + i) / 100_000);

it.each([16_000, 44_100, 48_000])('resamples %i Hz to 16 kHz without gaps', (rate) => {
  const resampler = new MicResampler(rate);
  const chunks: Bytes[] = [];
  for (let from = 0; from < rate / 4; from += 128) chunks.push(...resampler.push(ramp(from, 128)));
  // A quarter second gives about 4000 samples at 16 kHz: two full chunks of 1600 samples, or 3200
  // bytes each, while the rest stays pending.
  expect(chunks.map(({ length }) => length)).toEqual([3200, 3200]);
  const samples = chunks.flatMap((chunk) => [...pcm16ToFloat(chunk)]);
  // Output sample i lies at input position i * rate / 16,000, and the ramp's value there is that
  // position divided by 100,000.
  const worst = samples.map((sample, i) => Math.abs(sample - (i * rate) / 16_000 / 100_000));
  expect(Math.max(...worst)).toBeLessThan(0.0001);
});

it('clips sound that is too loud, and discards buffered audio on request', () => {
  const resampler = new MicResampler(16_000);
  resampler.push(new Float32Array(1000).fill(0.5));
  resampler.drop();
  const loud = Float32Array.from({ length: 1602 }, (_, i) => [3, -3, 1, -1][i % 4] as number);
  const [chunk] = resampler.push(loud);
  const pcm = new Int16Array(chunk?.buffer ?? new ArrayBuffer(0));
  // drop() keeps the last input sample, so the first output is still the old 0.5 and is skipped.
  expect([...new Set(pcm.slice(1))].sort()).toEqual([-32_768, 32_767]);
});

it('converts bytes of any length to base64 and back', () => {
  const bytes = Uint8Array.from({ length: 70_001 }, (_, i) => i % 251);
  expect(base64ToBytes(toBase64(bytes)).join()).toBe(bytes.join());
  // Bytes 0 and 128 form -32,768 in little-endian order; the odd fifth byte is ignored.
  expect([...pcm16ToFloat(new Uint8Array([0, 128, 0, 64, 9]))]).toEqual([-1, 0.5]);
});
