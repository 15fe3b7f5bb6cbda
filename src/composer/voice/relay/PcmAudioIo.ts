import { getMicStream, stopStream } from '../../speech/micCapture';
// The page runs scripts of its own address only, so the worklet is a file and no text.
import micWorklet from './micWorklet.js?url&no-inline';
import { type Bytes, MicResampler, pcm16ToFloat } from './pcm';

/** The sound of one call: the microphone in chunks, and the agent's voice without gaps. */
export class PcmAudioIo {
  /** The last of what was queued has been heard. */
  onIdle: (() => void) | null = null;
  private readonly context = new AudioContext();
  private readonly queued = new Set<AudioBufferSourceNode>();
  private nextStart = 0;
  private isClosed = false;
  private stream: MediaStream | null = null;
  private source: AudioNode | null = null;
  private listener: AudioWorkletNode | null = null;
  private resampler: MicResampler | null = null;

  constructor(private readonly playbackRate = 24_000) {}

  async startMic(onChunk: (chunk: Bytes) => void): Promise<void> {
    const { stream } = await getMicStream();
    if (this.isClosed) return stopStream(stream);
    this.stream = stream;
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

  /** Queues sound behind what is still to be heard. */
  play(bytes: Bytes): void {
    const samples = pcm16ToFloat(bytes);
    if (this.isClosed || samples.length === 0) return;
    const { context, queued } = this;
    const buffer = context.createBuffer(1, samples.length, this.playbackRate);
    buffer.copyToChannel(samples, 0);
    const piece = context.createBufferSource();
    piece.buffer = buffer;
    piece.connect(context.destination);
    piece.onended = () => {
      piece.disconnect();
      queued.delete(piece);
      if (queued.size === 0) this.onIdle?.();
    };
    const start = Math.max(this.nextStart, context.currentTime);
    piece.start(start);
    this.nextStart = start + buffer.duration;
    queued.add(piece);
  }

  get idle(): boolean {
    return this.queued.size === 0;
  }

  /** Falls silent at once. */
  flush(): void {
    for (const piece of this.queued) {
      piece.onended = null;
      piece.stop();
      piece.disconnect();
    }
    this.queued.clear();
    this.nextStart = 0;
  }

  /** Also frees the microphone. */
  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.flush();
    this.source?.disconnect();
    if (this.listener) this.listener.port.onmessage = null;
    this.listener?.disconnect();
    stopStream(this.stream);
    this.context.close().catch(() => {});
  }
}
