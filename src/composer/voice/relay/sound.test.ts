// @vitest-environment jsdom

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { toBase64 } from '../../speech/audioFile';
import { GeminiLiveClient } from './GeminiLiveClient';
import { PcmAudioIo } from './PcmAudioIo';
import { type Bytes, base64ToBytes, MicResampler, pcm16ToFloat } from './pcm';
import { createSimulatedAgent } from './testing/simulatedAgent';

/** Creates a block with evenly rising samples, so that the values between two samples are known. */
const ramp = (from: number, length: number) =>
  Float32Array.from({ length }, (_, i) => (from + i) / 100_000);

// Each rate feeds about a quarter of a second in blocks of 128 samples. At 16 kHz that is at least
// 4000 output samples, or 8000 bytes, so two chunks of 3200 bytes come out and the rest stays
// buffered.
it.each([16_000, 44_100, 48_000])('resamples %i Hz to 16 kHz without gaps', (rate) => {
  const resampler = new MicResampler(rate);
  const chunks: Bytes[] = [];
  for (let from = 0; from < rate / 4; from += 128) chunks.push(...resampler.push(ramp(from, 128)));
  expect(chunks.map(({ length }) => length)).toEqual([3200, 3200]);
  const samples = chunks.flatMap((chunk) => [...pcm16ToFloat(chunk)]);
  // Output sample i has to match input position i * rate / 16,000. At 48 kHz, sample 10 belongs to
  // position 30, whose value on the ramp is 0.0003. The tolerance of 0.0001 equals ten input
  // steps, which leaves room for 16-bit rounding, but a gap of a whole block would exceed it.
  const worst = samples.map((sample, i) => Math.abs(sample - (i * rate) / 16_000 / 100_000));
  expect(Math.max(...worst)).toBeLessThan(0.0001);
});

it('clips sound that is too loud, and discards buffered audio on request', () => {
  const resampler = new MicResampler(16_000);
  // 1000 samples are fewer than the 1600 that fill a chunk, so they are still buffered when drop
  // is called. If they survived, their value of 0.5 would show up in the set below.
  resampler.push(new Float32Array(1000).fill(0.5));
  resampler.drop();
  const loud = Float32Array.from({ length: 1602 }, (_, i) => [3, -3, 1, -1][i % 4] as number);
  const [chunk] = resampler.push(loud);
  const pcm = new Int16Array(chunk?.buffer ?? new ArrayBuffer(0));
  // The default sort compares numbers as text, and the minus sign comes before digits, so the
  // negative limit is first.
  expect([...new Set(pcm.slice(1))].sort()).toEqual([-32_768, 32_767]);
});

it('converts bytes of any length to base64 and back', () => {
  // 70,001 is not a multiple of three, so the base64 text needs padding. The pattern repeats every
  // 251 bytes, which does not line up with blocks whose size is a power of two, so swapped or
  // repeated blocks would be noticed.
  const bytes = Uint8Array.from({ length: 70_001 }, (_, i) => i % 251);
  expect(base64ToBytes(toBase64(bytes)).join()).toBe(bytes.join());
  // Samples are little-endian: the bytes 0, 128 are -32,768 and become -1, and 0, 64 are 16,384
  // and become 0.5. The odd byte at the end is half a sample and is dropped.
  expect([...pcm16ToFloat(new Uint8Array([0, 128, 0, 64, 9]))]).toEqual([-1, 0.5]);
});

/**
 * Sources are listed in the order in which they were started. One that is created but not started
 * does not appear.
 */
const sources: PlayedSource[] = [];
class PlayedSource {
  buffer = null;
  startedAt = 0;
  onended: (() => void) | null = null;
  connect = vi.fn();
  disconnect = vi.fn();
  stop = vi.fn();
  start(at: number) {
    this.startedAt = at;
    sources.push(this);
  }
}
const node = { connect: vi.fn(), disconnect: vi.fn() };
/**
 * The clock stands still at 5 seconds, so start times depend just on the length of the audio
 * queued before.
 */
const context = {
  currentTime: 5,
  sampleRate: 48_000,
  destination: {},
  audioWorklet: { addModule: vi.fn(async () => {}) },
  resume: async () => {},
  close: vi.fn(async () => {}),
  createMediaStreamSource: () => node,
  createBufferSource: () => new PlayedSource(),
  createBuffer: (_: number, length: number, rate: number) => ({
    duration: length / rate,
    copyToChannel() {},
  }),
};
/**
 * A real EventTarget, so that a test can dispatch 'ended' to the listeners that the audio code
 * adds.
 */
const track = Object.assign(new EventTarget(), {
  readyState: 'live',
  stop: () => (track.readyState = 'ended'),
});
let ask = vi.fn();

beforeEach(() => {
  // The array is emptied in place, because PlayedSource keeps pushing to this same constant.
  sources.length = 0;
  track.readyState = 'live';
  ask = vi.fn(async () => ({ getTracks: () => [track] }));
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: ask } });
  // A regular function, because an arrow function cannot be called with new. The object it returns
  // becomes the result of the new expression.
  vi.stubGlobal('AudioContext', function open() {
    return context;
  });
  vi.stubGlobal('AudioWorkletNode', function listen() {
    return { ...node, port: {} };
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

it('plays audio chunks without gaps, and disconnects each one at its end', () => {
  const audio = new PcmAudioIo(16_000);
  const onIdle = vi.fn();
  audio.onIdle = onIdle;
  // 32,000 bytes are 16,000 samples of 16 bits, which last one second at 16 kHz. The pieces last
  // 1, 0.5 and 1 seconds, so they start at 5, 6 and 6.5.
  const second = new Uint8Array(32_000);
  for (const piece of [second, second.slice(16_000), second]) audio.play(piece);
  // A single byte holds no complete sample, so no fourth source may be started.
  audio.play(new Uint8Array(1));
  expect(sources.map(({ startedAt }) => startedAt)).toEqual([5, 6, 6.5]);
  for (const source of sources) source.onended?.();
  expect(onIdle).toHaveBeenCalledOnce();
  expect(sources.every(({ disconnect }) => disconnect.mock.calls.length === 1)).toBe(true);

  audio.play(second);
  audio.flush();
  expect(sources[3]?.stop).toHaveBeenCalledOnce();
  expect(audio.idle).toBe(true);
  // The flush must also reset the queue's end time. Otherwise this piece would start at 6, after
  // the second that was discarded.
  audio.play(second);
  expect(sources[4]?.startedAt).toBe(5);
  expect(onIdle).toHaveBeenCalledOnce();
});

it('releases a microphone that is granted after the call has ended', async () => {
  const audio = new PcmAudioIo();
  // Not awaited yet, so that close runs while the microphone request is still pending.
  const started = audio.startMic(() => {});
  audio.close();
  await started;
  expect(track.readyState).toBe('ended');
  expect(context.close).toHaveBeenCalledOnce();
  // Two bytes are one complete sample, so it is the closed state that keeps this from being
  // played, not the length.
  audio.play(new Uint8Array(2));
  expect(sources).toEqual([]);
});

it('tells the user when the microphone is disconnected during a call', async () => {
  const { options, deps, sockets, takeEvents } = createSimulatedAgent({});
  const audio = (rate: number) => new PcmAudioIo(rate);
  const client = new GeminiLiveClient(options, { ...deps, audio });
  // The call cannot finish starting until the socket has opened and the setup is confirmed, so the
  // promise is awaited after both. The socket must already exist when start returns, or the
  // optional calls below would do nothing.
  const started = client.start();
  sockets[0]?.open();
  sockets[0]?.receive({ setupComplete: {} });
  await started;
  // Discards the events of the connection, so that the next check sees just the notice.
  takeEvents();
  track.dispatchEvent(new Event('ended'));
  expect(takeEvents()).toEqual([['notice', expect.stringMatching(/cannot hear you/)]]);
  client.end();
  track.dispatchEvent(new Event('ended'));
  expect(takeEvents()).toEqual([]);
});
