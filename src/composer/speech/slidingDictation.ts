import { SpeechClip } from './speechClip';
import { type SttFailure, transcribeAudio, transcribeChunk } from './sttClient';
import { encodeWav, SAMPLE_RATE, wavBlob } from './wav';

const COMMIT_AFTER_MS = 12_000;
const COMMIT_OVERLAP = SAMPLE_RATE;
const BLOCK = 1024;
export const FINAL_TIMEOUT_MS = 25_000;

/** Appends dictated text to the text before it. */
export function appendDictation(base: string, piece: string): string {
  return [base.trimEnd(), piece.trim()].filter(Boolean).join(' ');
}

export type FinalTranscript =
  | { kind: 'ok'; text: string }
  | { kind: 'empty' }
  | { kind: 'cancelled' }
  | { kind: 'failed'; result: SttFailure; draft: string };

/**
 * Transcribes speech while the user speaks. The last seconds are transcribed repeatedly, which
 * improves their text.
 */
export class SlidingDictation {
  readonly clip = new SpeechClip();
  closed = false;
  seq = 0;
  lastOkSeq = 0;
  chunksDisabled = false;
  private committed = '';
  private windowText = '';
  /** The number of samples that the text covers. */
  private transcribedUpTo = 0;
  private windowStart = 0;
  private chunk: AbortController | null = null;
  private hasReplacedChunk = false;
  private final: AbortController | null = null;

  constructor(private readonly onDraft: (draft: string) => void) {}

  get draft(): string {
    return appendDictation(this.committed, this.windowText);
  }

  push(block: Float32Array): void {
    if (!this.closed) this.clip.push(block);
  }

  /** Sends new speech to the service. Called every few seconds. */
  async tick(): Promise<void> {
    if (this.closed || this.chunksDisabled || !this.clip.started) return;
    // Does not abort two requests in a row. A slow service would otherwise never finish one.
    if (this.chunk && this.hasReplacedChunk) return;
    if (!this.clip.takeSpeechMark()) return;
    this.commitLongWindow();
    this.hasReplacedChunk = this.chunk !== null;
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
    this.transcribedUpTo = samples;
    this.onDraft(this.draft);
  }

  wav(): Blob {
    return wavBlob(this.clip.all());
  }

  /** Returns the speech that the draft does not contain yet, or null if there is none. */
  getUntranscribedAudio(): Blob | null {
    const clip = new SpeechClip();
    const samples = this.clip.all().subarray(this.transcribedUpTo);
    for (let at = 0; at < samples.length; at += BLOCK) clip.push(samples.subarray(at, at + BLOCK));
    return clip.started ? wavBlob(clip.all()) : null;
  }

  /** Transcribes the whole recording again, which gives the best text. */
  async finalize(timeoutMs = FINAL_TIMEOUT_MS): Promise<FinalTranscript> {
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

  /**
   * Only the last part of the speech, the window, is transcribed repeatedly. When the window has
   * become long, this keeps its text and starts a new window at its end.
   */
  private commitLongWindow(): void {
    const { samples } = this.clip;
    const maxSamples = (COMMIT_AFTER_MS / 1000) * SAMPLE_RATE;
    if (samples - this.windowStart <= maxSamples || !this.windowText) return;
    this.committed = this.draft;
    this.windowText = '';
    this.windowStart = Math.max(0, this.transcribedUpTo - COMMIT_OVERLAP);
  }
}
