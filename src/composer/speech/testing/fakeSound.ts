/*
 * Replaces the browser's microphone, audio context and media recorder with fakes that a test can
 * drive. Creating a `FakeSound` stubs the globals, so it has to happen before the tested code
 * reads them. The stubs record the streams and audio processors they hand out, and the public
 * methods then act on those records to send sound, unplug the microphone or check its release.
 */
import { vi } from 'vitest';

/**
 * `stop()` changes the state without dispatching 'ended', as a real track does. Only `unplug()`
 * reaches the listeners for that event.
 */
class FakeTrack extends EventTarget {
  readyState = 'live';
  stop() {
    this.readyState = 'ended';
  }
}

class FakeStream {
  constructor(readonly track = new FakeTrack()) {}
  getTracks = () => [this.track];
  /**
   * A clone gets its own track and is not added to `streams`, so `unplug()` and `isMicReleased()`
   * ignore it.
   */
  clone = () => new FakeStream();
}

/** Replaces the microphone and the audio APIs of the browser. */
export class FakeSound {
  readonly streams: FakeStream[] = [];
  /** How the user answers the permission request for the microphone. */
  requestPermission: () => Promise<void> = async () => {};
  private readonly processors = new Set<{ onaudioprocess: ((event: object) => void) | null }>();
  private readonly recorders: { stop(): void }[] = [];

  constructor() {
    // Taken out of `this` because inside the stubbed classes `this` is the instance of that class.
    const { streams, processors, recorders } = this;
    const getUserMedia = async () => {
      // If this rejects, `getUserMedia` rejects too and no stream is recorded.
      await this.requestPermission();
      const stream = new FakeStream();
      streams.push(stream);
      return stream;
    };
    vi.stubGlobal('navigator', { mediaDevices: { getUserMedia }, language: 'en' });
    const node = (fields = {}) => {
      const made = { connect: (next: object) => next, disconnect() {}, ...fields };
      return made;
    };
    vi.stubGlobal(
      'AudioContext',
      class {
        sampleRate = 16_000;
        state = 'running';
        createMediaStreamSource = () => node();
        createGain = () => node({ gain: { value: 1 } });
        createScriptProcessor = () => {
          const made = node({ onaudioprocess: null }) as never as { onaudioprocess: null };
          processors.add(made);
          return made;
        };
        close = async () => {};
      },
    );
    vi.stubGlobal(
      'MediaRecorder',
      class {
        static isTypeSupported = (type: string) => type === 'audio/webm';
        state = 'inactive';
        mimeType = 'audio/webm;codecs=opus';
        ondataavailable: ((event: object) => void) | null = null;
        onstop: (() => void) | null = null;
        start() {
          this.state = 'recording';
          recorders.push(this);
        }
        stop() {
          // The data is delivered synchronously, but `onstop` waits for a timer. It therefore
          // always comes after the data and can still be assigned right after `stop()`.
          this.state = 'inactive';
          this.ondataavailable?.({ data: new Blob(['\x1a\x45sound']) });
          setTimeout(() => this.onstop?.());
        }
      },
    );
  }

  /** Sends samples of this level to all running recordings. */
  speak(seconds = 1, level = 0.1): void {
    // Each block has 1600 samples, which is 0.1 s at 16,000 Hz. One second sends 10 blocks, and
    // 0.25 s is rounded up to 3.
    for (let i = 0; i < seconds * 10; i += 1) {
      const getChannelData = () => new Float32Array(1600).fill(level);
      for (const one of this.processors) one.onaudioprocess?.({ inputBuffer: { getChannelData } });
    }
  }

  unplug(): void {
    // The tracks stay 'live' after this event, so `isMicReleased()` remains false until the tested
    // code stops them.
    for (const { track } of this.streams) track.dispatchEvent(new Event('ended'));
  }

  /**
   * Also true if no stream was ever requested, because `every` accepts an empty list.
   */
  isMicReleased = (): boolean => this.streams.every(({ track }) => track.readyState === 'ended');
}
