import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { Frame, MessageRecord } from '../../wire';
import type { Telling, Writing } from './telling';

const SAVE_EVERY = 1000;

type Written = Pick<MessageRecord, 'text' | 'itemId' | 'reasoning' | 'notice'>;

/** What a bot has thought and written so far of the message that comes next. */
export class Draft {
  private writing: Writing = { itemId: newId(), text: '' };
  private reasoning = '';
  private hasThought = false;
  private notice = '';
  private savedAt = 0;

  constructor(
    private readonly w: Workspace,
    private readonly turnId: string,
    private readonly telling: Telling,
  ) {}

  get text(): string {
    return this.writing.text;
  }

  write(delta: string): void {
    this.writing.text += delta;
    this.telling.write(this.writing, delta);
    this.savePartial();
  }

  think(delta: string): void {
    this.reasoning += delta;
    this.telling.tell({ type: 'content.delta', streamKind: 'reasoning_text', delta });
  }

  /** The next thought stands apart from those before it. */
  beginThought(): void {
    if (this.hasThought) this.think('\n\n');
    this.hasThought = true;
  }

  /** Puts a remark of the engine before what the model says next. */
  remark(text: string): void {
    const words = `*${text}*\n\n`;
    this.notice += words;
    this.write(words);
  }

  /** The last of what was written turns out to be a thought. */
  takeBack(length: number): void {
    const { itemId, text } = this.writing;
    const kept = text.slice(0, text.length - length);
    this.telling.tell({ type: 'item.completed', itemType: 'assistant_text', itemId, text: '' });
    this.writing = { itemId: newId(), text: '' };
    this.think(text.slice(kept.length));
    if (kept) this.write(kept);
  }

  /** Gives what the message holds. The next one begins once this one is stored. */
  finish(): Written {
    const { itemId } = this.writing;
    const text = this.text.trimEnd();
    const [reasoning, notice] = [this.reasoning.trim() || undefined, this.notice || undefined];
    // Stored with the message: after a power cut it must not be said a second time.
    if (this.savedAt)
      this.w.db.run('UPDATE turns SET partialText = NULL WHERE id = ?', this.turnId);
    this.telling.tell({ type: 'item.completed', itemType: 'assistant_text', itemId, text });
    this.w.db.afterCommit(() => {
      this.reasoning = '';
      this.notice = '';
      this.writing = { itemId: newId(), text: '' };
    });
    return { text, itemId, reasoning, notice };
  }

  /** What a page must hear that did not follow the turn from its start. */
  tellAgain(): Frame[] {
    return this.telling.again(this.writing);
  }

  private savePartial(): void {
    if (Date.now() - this.savedAt < SAVE_EVERY) return;
    this.savedAt = Date.now();
    const { itemId, text } = this.writing;
    const sql = 'UPDATE turns SET itemId = ?, partialText = ? WHERE id = ?';
    this.w.db.attempt(() => this.w.db.run(sql, itemId, text, this.turnId));
  }
}
