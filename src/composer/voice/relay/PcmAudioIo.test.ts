// @vitest-environment jsdom

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GeminiLiveClient } from './GeminiLiveClient';
import { PcmAudioIo } from './PcmAudioIo';
import { createSimulatedAgent } from './testing/simulatedAgent';

/**
 * The started chunks in playing order, so an index selects the chunk of a certain `play` call.
 */
const sources: PlayedSource[] = [];
/**
 * Nothing really plays here. A test ends a chunk by calling `onended` itself.
 */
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
 * Shared by all tests. The clock stands still at 5 seconds, so the expected start times are exact.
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
const track = Object.assign(new EventTarget(), {
  readyState: 'live',
  stop: () => (track.readyState = 'ended'),
});
let ask = vi.fn();

beforeEach(() => {
  sources.length = 0;
  track.readyState = 'live';
  ask = vi.fn(async () => ({ getTracks: () => [track] }));
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: ask } });
  // A plain function, because an arrow function cannot be called with `new`. The object it returns
  // takes the place of the new instance.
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
  // 32,000 bytes are 16,000 samples of 16 bits, which last one second at this rate. The slice
  // lasts half a second, so the chunks start at 5, 6 and 6.5.
  const second = new Uint8Array(32_000);
  for (const piece of [second, second.slice(16_000), second]) audio.play(piece);
  // One byte is only half a sample, so no chunk is queued.
  audio.play(new Uint8Array(1));
  expect(sources.map(({ startedAt }) => startedAt)).toEqual([5, 6, 6.5]);
  for (const source of sources) source.onended?.();
  expect(onIdle).toHaveBeenCalledOnce();
  expect(sources.every(({ disconnect }) => disconnect.mock.calls.length === 1)).toBe(true);

  audio.play(second);
  audio.flush();
  expect(sources[3]?.stop).toHaveBeenCalledOnce();
  expect(audio.idle).toBe(true);
  audio.play(second);
  // The flush also resets the start time. Otherwise this chunk would wait until 8.5, the end of
  // the discarded one.
  expect(sources[4]?.startedAt).toBe(5);
  // The count is still one, because a flush empties the queue without calling `onIdle`.
  expect(onIdle).toHaveBeenCalledOnce();
});

it('releases a microphone that is granted after the call has ended', async () => {
  const audio = new PcmAudioIo();
  const started = audio.startMic(() => {});
  // The microphone request is still pending here, so `startMic` finds the audio closed when the
  // stream arrives and stops it.
  audio.close();
  await started;
  expect(track.readyState).toBe('ended');
  expect(context.close).toHaveBeenCalledOnce();
  // Two bytes are a full sample, so only the closed state keeps this from playing.
  audio.play(new Uint8Array(2));
  expect(sources).toEqual([]);
});

it('tells the user when the microphone is disconnected during a call', async () => {
  const { options, deps, sockets, takeEvents } = createSimulatedAgent({});
  const audio = (rate: number) => new PcmAudioIo(rate);
  const client = new GeminiLiveClient(options, { ...deps, audio });
  const started = client.start();
  sockets[0]?.open();
  sockets[0]?.receive({ setupComplete: {} });
  await started;
  // Discards the events of the start, so that the next check sees just the notice.
  takeEvents();
  track.dispatchEvent(new Event('ended'));
  expect(takeEvents()).toEqual([['notice', expect.stringMatching(/cannot hear you/)]]);
  client.end();
  // Ending the call also stops watching the track, so its end causes no further notice.
  track.dispatchEvent(new Event('ended'));
  expect(takeEvents()).toEqual([]);
});
