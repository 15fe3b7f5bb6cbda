import { asRecord, asTrue, type RawRecord } from '../../../engine/records/coerce';
import { GeminiLiveClient } from './GeminiLiveClient';
import { QUIET_MS } from './GeminiToolCalls';

/** A pause of this length ends a phrase if the agent does not answer before. */
const PHRASE_PAUSE_MS = 2000;

/**
 * Uses Gemini Live only for transcription. Its answers are not played, but they show that a
 * phrase is complete.
 */
export class GeminiTranscriptionClient extends GeminiLiveClient {
  private isAnswering = false;
  private phraseTimer: ReturnType<typeof setTimeout> | undefined;

  protected override handleContent(message: RawRecord): void {
    const content = asRecord(message.serverContent);
    if (asTrue(content.interrupted) || asTrue(content.turnComplete)) this.isAnswering = false;
    if (this.readTranscript(content)) {
      clearTimeout(this.phraseTimer);
      const pause = this.isAnswering ? QUIET_MS : PHRASE_PAUSE_MS;
      this.phraseTimer = setTimeout(() => this.finishPhrase(), pause);
    }
    const hasAnswer = content.modelTurn !== undefined || content.outputTranscription !== undefined;
    if (!hasAnswer || this.isAnswering) return;
    this.isAnswering = true;
    this.finishPhrase();
  }

  protected override finishPhrase(): void {
    clearTimeout(this.phraseTimer);
    super.finishPhrase();
  }

  protected override closeConnection(): void {
    clearTimeout(this.phraseTimer);
    super.closeConnection();
  }
}
