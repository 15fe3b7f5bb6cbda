import { asRecord, asTrue, type RawRecord } from '../../../engine/records/coerce';
import { GeminiLiveClient } from './GeminiLiveClient';
import { QUIET_MS } from './GeminiToolCalls';

/** How long a pause ends a phrase while the agent says nothing itself. */
const PHRASE_PAUSE_MS = 2000;

/** The agent only writes down what is said. Its own answers, which nobody hears, tell that a phrase
 * is over. */
export class GeminiEarsClient extends GeminiLiveClient {
  private isAnswering = false;
  private pause: ReturnType<typeof setTimeout> | undefined;

  protected override hear(message: RawRecord): void {
    const content = asRecord(message.serverContent);
    if (asTrue(content.interrupted) || asTrue(content.turnComplete)) this.isAnswering = false;
    if (this.hearPiece(content)) {
      clearTimeout(this.pause);
      const pause = this.isAnswering ? QUIET_MS : PHRASE_PAUSE_MS;
      this.pause = setTimeout(() => this.finishPhrase(), pause);
    }
    const hasAnswer = content.modelTurn !== undefined || content.outputTranscription !== undefined;
    if (!hasAnswer || this.isAnswering) return;
    this.isAnswering = true;
    this.finishPhrase();
  }

  protected override finishPhrase(): void {
    clearTimeout(this.pause);
    super.finishPhrase();
  }

  protected override shut(): void {
    clearTimeout(this.pause);
    super.shut();
  }
}
