import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { Frame, MessageRecord } from '../../wire';
import type { PartialText, TurnEvents } from './turnEvents';

const SAVE_INTERVAL = 1000;

type DraftParts = Pick<MessageRecord, 'text' | 'itemId' | 'reasoning' | 'notice'>;

/** The text and reasoning of the next message while the bot is writing it. */
export class Draft {
  private writing: PartialText = { itemId: newId(), text: '' };
  private reasoning = '';
  private hasThought = false;
  private notice = '';
  private savedAt = 0;

  constructor(
    private readonly w: Workspace,
    private readonly turnId: string,
    private readonly events: TurnEvents,
  ) {}

  get text(): string {
    return this.writing.text;
  }

  write(delta: string): void {
    this.writing.text += delta;
    this.events.publishText(this.writing, delta);
    this.savePartial();
  }

  think(delta: string): void {
    this.reasoning += delta;
    this.events.publish({ type: 'content.delta', streamKind: 'reasoning_text', delta });
  }

  /** Separates the next thought from the previous ones. */
  startThought(): void {
    if (this.hasThought) this.think('\n\n');
    this.hasThought = true;
  }

  /** Adds a notice of the engine before the text of the model. */
  addNotice(text: string): void {
    const markdown = `*${text}*\n\n`;
    this.notice += markdown;
    this.write(markdown);
  }

  /**
   * Turns the last part of the text into reasoning. Some models mark their reasoning only at its
   * end.
   */
  convertToThought(length: number): void {
    const { itemId, text } = this.writing;
    const remaining = text.slice(0, text.length - length);
    this.events.publish({ type: 'item.completed', itemType: 'assistant_text', itemId, text: '' });
    this.writing = { itemId: newId(), text: '' };
    this.think(text.slice(remaining.length));
    if (remaining) this.write(remaining);
  }

  /** Returns the parts of the finished message. The draft is cleared once the message is stored. */
  finish(): DraftParts {
    const { itemId } = this.writing;
    const text = this.text.trimEnd();
    const [reasoning, notice] = [this.reasoning.trim() || undefined, this.notice || undefined];
    // Cleared in the same transaction as the message is stored, so that the text cannot appear
    // twice after a crash.
    if (this.savedAt)
      this.w.db.run('UPDATE turns SET partialText = NULL WHERE id = ?', this.turnId);
    this.events.publish({ type: 'item.completed', itemType: 'assistant_text', itemId, text });
    this.w.db.afterCommit(() => {
      this.reasoning = '';
      this.notice = '';
      this.writing = { itemId: newId(), text: '' };
    });
    return { text, itemId, reasoning, notice };
  }

  /** Returns the events for a page that connects while the turn is running. */
  replayEvents(): Frame[] {
    return this.events.replay(this.writing);
  }

  private savePartial(): void {
    if (Date.now() - this.savedAt < SAVE_INTERVAL) return;
    this.savedAt = Date.now();
    const { itemId, text } = this.writing;
    const sql = 'UPDATE turns SET itemId = ?, partialText = ? WHERE id = ?';
    this.w.db.attempt(() => this.w.db.run(sql, itemId, text, this.turnId));
  }
}
