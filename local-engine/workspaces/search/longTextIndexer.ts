import type { Database } from '../../base/database/database';
import { readRecord } from '../../base/database/readRecord';
import { asFields } from '../../base/http/input';
import { letOthersPass } from '../../base/letOthersPass';

/** In characters. Indexing one piece takes about 20 ms. */
const PIECE_LENGTH = 50_000;
/** Longer than a word that people search, so that each word is whole in one of the pieces. */
const OVERLAP = 1000;

interface UnindexedText {
  seq: number;
  /** Where the next piece begins. */
  start: number;
}

/**
 * Adds long messages to the search indexes, piece by piece and with other requests served in
 * between. The database notes which texts are missing, so nothing is lost when the engine stops.
 */
export class LongTextIndexer {
  /** Resolves when all stored texts are indexed. */
  done: Promise<void> = Promise.resolve();

  /** The text that is being indexed. Reading a long record for each of its pieces would be slow. */
  private current = { seq: 0, text: '' };

  constructor(private readonly db: Database) {
    this.start();
  }

  /** Call it after messages were stored or changed. */
  start(): void {
    this.db.afterCommit(() => {
      this.done = this.done.then(() => this.indexAll()).catch(console.error);
    });
  }

  private async indexAll(): Promise<void> {
    do await letOthersPass();
    while (await this.db.retryUntilStored(() => this.indexNextPiece()));
  }

  /** Returns false if there was nothing to index. */
  private indexNextPiece(): boolean {
    const next = this.db.first<UnindexedText>('SELECT seq, start FROM unindexedTexts LIMIT 1');
    if (next) this.db.transaction(() => this.indexPiece(next));
    return next !== undefined;
  }

  private indexPiece({ seq, start }: UnindexedText): void {
    // A changed message begins at 0 again.
    if (start === 0 || this.current.seq !== seq) this.current = { seq, text: this.readText(seq) };
    const { text } = this.current;
    const end = start + PIECE_LENGTH;
    const piece = text
      .slice(start, end + OVERLAP)
      .replaceAll('ё', 'е')
      .replaceAll('Ё', 'Е');
    // These ids are above all sequence numbers, and too large for JavaScript.
    this.db.run(
      'INSERT INTO textPieces (id, seq) SELECT IFNULL(MAX(id), 1 << 60) + 1, ? FROM textPieces',
      seq,
    );
    for (const index of ['messageIndex', 'wordIndex'])
      this.db.run(`INSERT INTO ${index} (rowid, text) SELECT MAX(id), ? FROM textPieces`, piece);
    if (end < text.length) {
      this.db.run('UPDATE unindexedTexts SET start = ? WHERE seq = ?', end, seq);
    } else {
      this.db.run('DELETE FROM unindexedTexts WHERE seq = ?', seq);
      this.current = { seq: 0, text: '' };
    }
  }

  private readText(seq: number): string {
    const row = this.db.first<{ record: string }>('SELECT record FROM messages WHERE seq = ?', seq);
    const { text, card } = readRecord(row?.record ?? '');
    const { title, subtitle } = asFields(card);
    return [text, title, subtitle].filter(Boolean).join('\n');
  }
}
