import { utf8ToBytes } from '@noble/hashes/utils.js';
import { messageDedupKey } from '../../engine/migration/buildDocument';
import type { MessageFingerprint } from '../../engine/migration/ledger';
import type { ArchiveThread } from '../../engine/migration/migrationDocument';
import { createRedactionCounter, redactImportSecrets } from '../../engine/migration/redaction';

/** The browser is handed the chats in pieces of about this size. */
const PIECE = 4 * 1024 * 1024;
const KEY = 24;
const HASH = 20;

interface Place {
  from: number;
  to: number;
  prints: string;
}

/** The chats of one agent as JSON, which the browser keeps outside of the page's memory: those of
 * years would fill it. In the document they stand without their messages. */
class Shelf {
  private readonly pieces: Blob[] = [];
  private open: Uint8Array<ArrayBuffer>[] = [];
  private openSize = 0;
  private size = 0;

  add(json: string): { from: number; to: number } {
    const bytes = utf8ToBytes(`,${json}`) as Uint8Array<ArrayBuffer>;
    const from = this.size + 1;
    this.size += bytes.length;
    this.openSize += bytes.length;
    this.open.push(bytes);
    if (this.openSize >= PIECE) this.store();
    return { from, to: this.size };
  }

  private store(): void {
    this.pieces.push(new Blob(this.open));
    [this.open, this.openSize] = [[], 0];
  }

  whole(): Blob {
    if (this.openSize > 0) this.store();
    return new Blob(this.pieces);
  }
}

export class ChatStore {
  private readonly shelves = new Map<string, Shelf>();
  private readonly places = new WeakMap<ArchiveThread, Place & { agentId: string }>();
  private readonly secrets = createRedactionCounter();

  /** Puts the messages of a chat away, cleared of secrets once more. */
  keep(agentId: string, thread: ArchiveThread): ArchiveThread {
    const cleared = redactImportSecrets(thread, 'history', this.secrets);
    const shelf = this.shelves.get(agentId) ?? new Shelf();
    this.shelves.set(agentId, shelf);
    const prints = cleared.messages
      .map(({ dedup, revisions }) => {
        const hash = revisions.at(-1)?.content_hash ?? '';
        return messageDedupKey(dedup).slice(0, KEY) + hash.slice(0, HASH).padEnd(HASH);
      })
      .join('');
    const kept: ArchiveThread = { ...cleared, messages: [] };
    this.places.set(kept, { ...shelf.add(JSON.stringify(cleared)), prints, agentId });
    return kept;
  }

  /** What was found in the chats beyond what their converter had seen. */
  report() {
    return this.secrets.report();
  }

  count(thread: ArchiveThread): number {
    return (this.places.get(thread)?.prints.length ?? 0) / (KEY + HASH);
  }

  *prints(thread: ArchiveThread): Generator<MessageFingerprint> {
    const prints = this.places.get(thread)?.prints ?? '';
    for (let at = 0; at < prints.length; at += KEY + HASH) {
      const end = at + KEY;
      yield { key: prints.slice(at, end), hash: prints.slice(end, end + HASH).trim() };
    }
  }

  /** The list of these chats as JSON. */
  list(threads: ArchiveThread[]): (string | Blob)[] {
    const places = threads.flatMap((thread) => this.places.get(thread) ?? []);
    const [first] = places;
    if (!first) return ['[]'];
    const whole = this.shelves.get(first.agentId)?.whole() ?? new Blob();
    const runs: { from: number; to: number }[] = [];
    for (const { from, to } of places) {
      const last = runs.at(-1);
      // One comma lies between neighbours.
      if (last && last.to + 1 === from) last.to = to;
      else runs.push({ from, to });
    }
    return [
      '[',
      ...runs.flatMap(({ from, to }, at) => [at > 0 ? ',' : '', whole.slice(from, to)]),
      ']',
    ];
  }
}
