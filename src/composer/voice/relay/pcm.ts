import { SAMPLE_RATE, toInt16 } from '../../speech/wav';

/** Each chunk that is sent to the agent contains a tenth of a second. */
const CHUNK_SAMPLES = SAMPLE_RATE / 10;

export type Bytes = Uint8Array<ArrayBuffer>;

export function pcm16ToFloat(bytes: Bytes): Float32Array<ArrayBuffer> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const samples = new Float32Array(Math.floor(bytes.length / 2));
  for (let i = 0; i < samples.length; i += 1) samples[i] = view.getInt16(i * 2, true) / 32_768;
  return samples;
}

function floatToPcm16(samples: readonly number[]): Bytes {
  const view = new DataView(new ArrayBuffer(samples.length * 2));
  for (const [i, sample] of samples.entries()) {
    view.setInt16(i * 2, toInt16(sample), true);
  }
  return new Uint8Array(view.buffer);
}

export const base64ToBytes = (text: string): Bytes =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

/**
 * Resamples audio blocks of any rate into chunks for the agent, without gaps between the blocks.
 */
export class MicResampler {
  private readonly step: number;
  /**
   * The position of the next sample in the next block. -1 is the last sample of the previous
   * block.
   */
  private position = 0;
  private last = 0;
  private pending: number[] = [];

  constructor(inputRate: number) {
    this.step = inputRate / SAMPLE_RATE;
  }

  push(block: Float32Array): Bytes[] {
    const sampleAt = (i: number) => (i < 0 ? this.last : (block[i] ?? 0));
    for (; this.position < block.length - 1; this.position += this.step) {
      const i = Math.floor(this.position);
      const [from, to] = [sampleAt(i), sampleAt(i + 1)];
      this.pending.push(from + (to - from) * (this.position - i));
    }
    this.position -= block.length;
    this.last = block.at(-1) ?? this.last;
    const chunks: Bytes[] = [];
    while (this.pending.length >= CHUNK_SAMPLES)
      chunks.push(floatToPcm16(this.pending.splice(0, CHUNK_SAMPLES)));
    return chunks;
  }

  /** Discards the samples of an incomplete chunk. */
  drop(): void {
    this.pending = [];
  }
}
