import { SpeechClip } from './speechClip';
import { type SttFailure, transcribeAudio, transcribeChunk } from './sttClient';
import { encodeWav, SAMPLE_RATE, wavBlob } from './wav';

const COMMIT_AFTER_MS = 12_000;
const COMMIT_OVERLAP = SAMPLE_RATE;
const BLOCK = 1024;
export const FINAL_TIMEOUT_MS = 25_000;

/** Puts a piece of dictated text behind what is written. */
export function appendDictation(base: string, piece: string): string {
  return [base.trimEnd(), piece.trim()].filter(Boolean).join(' ');
}

export type FinalText =
  | { kind: 'ok'; text: string }
  | { kind: 'empty' }
  | { kind: 'cancelled' }
  | { kind: 'failed'; result: SttFailure; draft: string };

/** Turns speech into text while it goes on: the newest seconds are heard again and again. */
export class SlidingDictation {
  readonly clip = new SpeechClip();
  closed = false;
  seq = 0;
  lastOkSeq = 0;
  chunksDisabled = false;
  private committed = '';
  private windowText = '';
  /** Up to where the text of the window goes. */
  private heardUpTo = 0;
  private windowStart = 0;
  private chunk: AbortController | null = null;
  private isFollowingCutChunk = false;
  private final: AbortController | null = null;

  constructor(private readonly onDraft: (draft: string) => void) {}

  get draft(): string {
    return appendDictation(this.committed, this.windowText);
  }

  push(block: Float32Array): void {
    if (!this.closed) this.clip.push(block);
  }

  /** Sends what is new. Called every few seconds. */
  async tick(): Promise<void> {
    if (this.closed || this.chunksDisabled || !this.clip.started) return;
    // A slow service would never come to answer if each request ended the one before.
    if (this.chunk && this.isFollowingCutChunk) return;
    if (!this.clip.takeSpeechMark()) return;
    this.commitLongWindow();
    this.isFollowingCutChunk = this.chunk !== null;
    this.chunk?.abort();
    const chunk = new AbortController();
    this.chunk = chunk;
    this.seq += 1;
    const { samples } = this.clip;
    const wav = encodeWav(this.clip.window(this.windowStart));
    const result = await transcribeChunk(wav, {
      seq: this.seq,
      committed: this.committed,
      signal: chunk.signal,
    });
    if (this.chunk === chunk) this.chunk = null;
    if (this.closed) return;
    if (result.kind === 'missing-route') this.chunksDisabled = true;
    if (result.kind !== 'ok' || result.seq < this.lastOkSeq) return;
    this.lastOkSeq = result.seq;
    this.windowText = result.text;
    this.heardUpTo = samples;
    this.onDraft(this.draft);
  }

  wav(): Blob {
    return wavBlob(this.clip.all());
  }

  /** What was said since the draft was last heard, if anything. */
  unheard(): Blob | null {
    const rest = new SpeechClip();
    const samples = this.clip.all().subarray(this.heardUpTo);
    for (let at = 0; at < samples.length; at += BLOCK) rest.push(samples.subarray(at, at + BLOCK));
    return rest.started ? wavBlob(rest.all()) : null;
  }

  /** Hears the whole recording once more, which gives the best text. */
  async finalize(timeoutMs = FINAL_TIMEOUT_MS): Promise<FinalText> {
    this.close();
    if (!this.clip.started) return { kind: 'empty' };
    this.final = new AbortController();
    const result = await transcribeAudio(this.wav(), {
      signal: this.final.signal,
      timeoutMs,
    });
    const { draft } = this;
    if (result.kind === 'ok') return result;
    if (result.kind === 'aborted') return { kind: 'cancelled' };
    if (result.kind === 'empty') {
      return draft ? { kind: 'ok', text: draft } : { kind: 'empty' };
    }
    return { kind: 'failed', result, draft };
  }

  cancel(): void {
    this.close();
    this.final?.abort();
  }

  private close(): void {
    this.closed = true;
    this.chunk?.abort();
  }

  /** The text of a window that has grown long stays as it is, and a new one begins where it ends. */
  private commitLongWindow(): void {
    const { samples } = this.clip;
    const longest = (COMMIT_AFTER_MS / 1000) * SAMPLE_RATE;
    if (samples - this.windowStart <= longest || !this.windowText) return;
    this.committed = this.draft;
    this.windowText = '';
    this.windowStart = Math.max(0, this.heardUpTo - COMMIT_OVERLAP);
  }
}
