import { getMicStream, stopStream } from '../../speech/micCapture';
import { watchDisconnect } from '../../speech/watchRecording';
// The worklet is a file of its own, because the content security policy allows no inline scripts.
import micWorklet from './micWorklet.js?url&no-inline';
import { type Bytes, MicResampler, pcm16ToFloat } from './pcm';

/**
 * The audio of one call: records the microphone in chunks and plays the agent's voice without
 * gaps.
 */
export class PcmAudioIo {
  /** Called when the playback queue is empty. */
  onIdle: (() => void) | null = null;
  onMicDisconnect: (() => void) | null = null;
  private readonly context = new AudioContext();
  private readonly queued = new Set<AudioBufferSourceNode>();
  private nextStart = 0;
  private isClosed = false;
  private stream: MediaStream | null = null;
  private stopWatching = () => {};
  private source: AudioNode | null = null;
  private listener: AudioWorkletNode | null = null;
  private resampler: MicResampler | null = null;

  constructor(private readonly playbackRate = 24_000) {}

  async startMic(onChunk: (chunk: Bytes) => void): Promise<void> {
    const { stream } = await getMicStream();
    if (this.isClosed) return stopStream(stream);
    this.stream = stream;
    this.stopWatching = watchDisconnect(stream, () => this.onMicDisconnect?.());
    const { context } = this;
    context.resume().catch(() => {});
    await context.audioWorklet.addModule(micWorklet);
    if (this.isClosed) return;
    const resampler = new MicResampler(context.sampleRate);
    const listener = new AudioWorkletNode(context, 'tolva-mic');
    listener.port.onmessage = ({ data }) => resampler.push(data).forEach(onChunk);
    this.source = context.createMediaStreamSource(stream);
    this.source.connect(listener);
    Object.assign(this, { resampler, listener });
  }

  dropMic(): void {
    this.resampler?.drop();
  }

  /** Adds audio to the playback queue. */
  play(bytes: Bytes): void {
    const samples = pcm16ToFloat(bytes);
    if (this.isClosed || samples.length === 0) return;
    const { context, queued } = this;
    const buffer = context.createBuffer(1, samples.length, this.playbackRate);
    buffer.copyToChannel(samples, 0);
    const chunk = context.createBufferSource();
    chunk.buffer = buffer;
    chunk.connect(context.destination);
    chunk.onended = () => {
      chunk.disconnect();
      queued.delete(chunk);
      if (queued.size === 0) this.onIdle?.();
    };
    const start = Math.max(this.nextStart, context.currentTime);
    chunk.start(start);
    this.nextStart = start + buffer.duration;
    queued.add(chunk);
  }

  get idle(): boolean {
    return this.queued.size === 0;
  }

  /** Stops the playback and empties the queue. */
  flush(): void {
    for (const chunk of this.queued) {
      chunk.onended = null;
      chunk.stop();
      chunk.disconnect();
    }
    this.queued.clear();
    this.nextStart = 0;
  }

  /** Ends the playback and releases the microphone. */
  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.flush();
    this.source?.disconnect();
    if (this.listener) this.listener.port.onmessage = null;
    this.listener?.disconnect();
    this.stopWatching();
    stopStream(this.stream);
    this.context.close().catch(() => {});
  }
}
