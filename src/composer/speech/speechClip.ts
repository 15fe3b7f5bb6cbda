import { SAMPLE_RATE, wavBlob } from './wav';

const LOUD_LEVEL = 0.015;
const LOUD_BLOCKS_TO_START = 3;
const PRE_ROLL_SECONDS = 0.4;
const WINDOW_MS = 14_000;

export function isLoud(block: Float32Array): boolean {
  let sum = 0;
  for (const sample of block) sum += sample * sample;
  return block.length > 0 && Math.sqrt(sum / block.length) >= LOUD_LEVEL;
}

function joinBlocks(blocks: readonly Float32Array[], length: number): Float32Array {
  const all = new Float32Array(length);
  let at = 0;
  for (const block of blocks) {
    all.set(block, at);
    at += block.length;
  }
  return all;
}

/** Collects audio blocks. The clip starts when the user speaks, and includes the moment before. */
export class SpeechClip {
  /** Until the user speaks, this contains only the most recent blocks. */
  private blocks: Float32Array[] = [];
  private sampleCount = 0;
  private consecutiveLoudBlocks = 0;
  private lastLoudAt = 0;
  private hasNewSpeech = false;
  started = false;

  constructor(private readonly rate = SAMPLE_RATE) {}

  get samples(): number {
    return this.started ? this.sampleCount : 0;
  }

  get ms(): number {
    return this.toMs(this.samples);
  }

  /** The time since the last loud block, or 0 if the user has not spoken yet. */
  get silenceMs(): number {
    return this.toMs(this.samples - this.lastLoudAt);
  }

  push(block: Float32Array): boolean {
    const loud = isLoud(block);
    this.consecutiveLoudBlocks = loud ? this.consecutiveLoudBlocks + 1 : 0;
    this.blocks.push(block);
    this.sampleCount += block.length;
    if (!this.started) {
      this.dropOldBlocks(block.length);
      this.started = this.consecutiveLoudBlocks >= LOUD_BLOCKS_TO_START;
    }
    if (this.started && loud) {
      this.hasNewSpeech = true;
      this.lastLoudAt = this.sampleCount;
    }
    return this.started;
  }

  /** Returns true if the user has spoken since this method was last called. */
  takeSpeechMark(): boolean {
    const had = this.hasNewSpeech;
    this.hasNewSpeech = false;
    return had;
  }

  all(): Float32Array {
    return this.started ? joinBlocks(this.blocks, this.sampleCount) : new Float32Array();
  }

  /** Returns the samples from a position to the end, but at most the last `ms` milliseconds. */
  window(from: number, ms = WINDOW_MS): Float32Array {
    const maxSamples = Math.floor((ms / 1000) * this.rate);
    return this.all().subarray(Math.max(from, this.samples - maxSamples, 0));
  }

  reset(): void {
    this.blocks = [];
    this.sampleCount = 0;
    this.consecutiveLoudBlocks = 0;
    this.lastLoudAt = 0;
    this.hasNewSpeech = false;
    this.started = false;
  }

  private toMs(samples: number): number {
    return Math.round((samples / this.rate) * 1000);
  }

  /**
   * Until the user speaks, drops all blocks that are too old for the clip. It keeps the pre-roll
   * (the moment before the user speaks) and the loud blocks that start a clip.
   */
  private dropOldBlocks(newest: number): void {
    const minSamples = PRE_ROLL_SECONDS * this.rate + LOUD_BLOCKS_TO_START * newest;
    for (let oldest = this.blocks[0]; oldest; oldest = this.blocks[0]) {
      if (this.blocks.length === 1 || this.sampleCount - oldest.length < minSamples) return;
      this.blocks.shift();
      this.sampleCount -= oldest.length;
    }
  }
}

export const PHRASE_END_SILENCE_MS = 1700;
const MAX_PHRASE_MS = 60_000;

export interface TurnRecorder {
  clip: SpeechClip;
  push(block: Float32Array): 'idle' | 'speech' | 'end';
  wav(): Blob;
  reset(): void;
}

/** Records one phrase and detects the silence after it. */
export function createTurnRecorder(
  rate = SAMPLE_RATE,
  silenceMs = PHRASE_END_SILENCE_MS,
): TurnRecorder {
  const clip = new SpeechClip(rate);
  return {
    clip,
    push(block) {
      if (!clip.push(block)) return 'idle';
      return clip.silenceMs >= silenceMs || clip.ms >= MAX_PHRASE_MS ? 'end' : 'speech';
    },
    wav: () => wavBlob(clip.all(), rate),
    reset: () => clip.reset(),
  };
}
