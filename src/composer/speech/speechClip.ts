import { SAMPLE_RATE, wavBlob } from './wav';

const LOUD = 0.015;
const LOUD_BLOCKS_TO_START = 3;
const PRE_ROLL_SECONDS = 0.4;
const WINDOW_MS = 14_000;

export function isLoud(block: Float32Array): boolean {
  let sum = 0;
  for (const sample of block) sum += sample * sample;
  return block.length > 0 && Math.sqrt(sum / block.length) >= LOUD;
}

function join(blocks: readonly Float32Array[], length: number): Float32Array {
  const all = new Float32Array(length);
  let at = 0;
  for (const block of blocks) {
    all.set(block, at);
    at += block.length;
  }
  return all;
}

/** A recording that begins by itself, a moment before somebody speaks. */
export class SpeechClip {
  /** Before the start only what was heard last. */
  private blocks: Float32Array[] = [];
  private held = 0;
  private loudInARow = 0;
  private lastLoudAt = 0;
  private hasSpeechMark = false;
  started = false;

  constructor(private readonly rate = SAMPLE_RATE) {}

  get samples(): number {
    return this.started ? this.held : 0;
  }

  get ms(): number {
    return this.toMs(this.samples);
  }

  /** How long nobody has spoken; 0 before the start. */
  get silenceMs(): number {
    return this.toMs(this.samples - this.lastLoudAt);
  }

  push(block: Float32Array): boolean {
    const loud = isLoud(block);
    this.loudInARow = loud ? this.loudInARow + 1 : 0;
    this.blocks.push(block);
    this.held += block.length;
    if (!this.started) {
      this.forgetOldest(block.length);
      this.started = this.loudInARow >= LOUD_BLOCKS_TO_START;
    }
    if (this.started && loud) {
      this.hasSpeechMark = true;
      this.lastLoudAt = this.held;
    }
    return this.started;
  }

  /** Whether somebody has spoken since the last time this was asked. */
  takeSpeechMark(): boolean {
    const had = this.hasSpeechMark;
    this.hasSpeechMark = false;
    return had;
  }

  all(): Float32Array {
    return this.started ? join(this.blocks, this.held) : new Float32Array();
  }

  /** The end of the clip, from a position on, but no longer than a time. */
  window(from: number, ms = WINDOW_MS): Float32Array {
    const longest = Math.floor((ms / 1000) * this.rate);
    return this.all().subarray(Math.max(from, this.samples - longest, 0));
  }

  reset(): void {
    this.blocks = [];
    this.held = 0;
    this.loudInARow = 0;
    this.lastLoudAt = 0;
    this.hasSpeechMark = false;
    this.started = false;
  }

  private toMs(samples: number): number {
    return Math.round((samples / this.rate) * 1000);
  }

  /** The loud blocks that begin a clip come on top of what is kept before them. */
  private forgetOldest(newest: number): void {
    const kept = PRE_ROLL_SECONDS * this.rate + LOUD_BLOCKS_TO_START * newest;
    for (let oldest = this.blocks[0]; oldest; oldest = this.blocks[0]) {
      if (this.blocks.length === 1 || this.held - oldest.length < kept) return;
      this.blocks.shift();
      this.held -= oldest.length;
    }
  }
}

export const PHRASE_END_SILENCE_MS = 1700;
const LONGEST_PHRASE_MS = 60_000;

export interface TurnRecorder {
  clip: SpeechClip;
  push(block: Float32Array): 'idle' | 'speech' | 'end';
  wav(): Blob;
  reset(): void;
}

/** Records one phrase, up to the silence after it. */
export function createTurnRecorder(
  rate = SAMPLE_RATE,
  silenceMs = PHRASE_END_SILENCE_MS,
): TurnRecorder {
  const clip = new SpeechClip(rate);
  return {
    clip,
    push(block) {
      if (!clip.push(block)) return 'idle';
      return clip.silenceMs >= silenceMs || clip.ms >= LONGEST_PHRASE_MS ? 'end' : 'speech';
    },
    wav: () => wavBlob(clip.all(), rate),
    reset: () => clip.reset(),
  };
}
