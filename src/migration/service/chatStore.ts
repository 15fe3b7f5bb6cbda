import { utf8ToBytes } from '@noble/hashes/utils.js';
import { messageDedupKey } from '../../engine/migration/buildDocument';
import type { MessageFingerprint } from '../../engine/migration/ledger';
import type { ArchiveThread } from '../../engine/migration/migrationDocument';
import { createRedactionCounter, redactImportSecrets } from '../../engine/migration/redaction';

/** The approximate size of each chunk in a Blob, in bytes. */
const CHUNK_SIZE = 4 * 1024 * 1024;
const KEY_LENGTH = 24;
const HASH_LENGTH = 20;

interface StoredRange {
  from: number;
  to: number;
  fingerprints: string;
}

/**
 * Stores the chats of one agent as JSON in a Blob. Browsers can keep Blobs outside the page's
 * memory, which the chats of several years would fill. The document then contains the chats
 * without their messages.
 */
class ChatBlob {
  private readonly chunks: Blob[] = [];
  private buffer: Uint8Array<ArrayBuffer>[] = [];
  private bufferSize = 0;
  private size = 0;

  add(json: string): { from: number; to: number } {
    const bytes = utf8ToBytes(`,${json}`) as Uint8Array<ArrayBuffer>;
    const from = this.size + 1;
    this.size += bytes.length;
    this.bufferSize += bytes.length;
    this.buffer.push(bytes);
    if (this.bufferSize >= CHUNK_SIZE) this.flush();
    return { from, to: this.size };
  }

  private flush(): void {
    this.chunks.push(new Blob(this.buffer));
    [this.buffer, this.bufferSize] = [[], 0];
  }

  toBlob(): Blob {
    if (this.bufferSize > 0) this.flush();
    return new Blob(this.chunks);
  }
}

export class ChatStore {
  private readonly blobs = new Map<string, ChatBlob>();
  private readonly ranges = new WeakMap<ArchiveThread, StoredRange & { agentId: string }>();
  private readonly secrets = createRedactionCounter();

  /** Redacts a thread once more and stores its messages. Returns the thread without messages. */
  save(agentId: string, thread: ArchiveThread): ArchiveThread {
    const redacted = redactImportSecrets(thread, 'history', this.secrets);
    const blob = this.blobs.get(agentId) ?? new ChatBlob();
    this.blobs.set(agentId, blob);
    const prints = redacted.messages
      .map(({ dedup, revisions }) => {
        const hash = revisions.at(-1)?.content_hash ?? '';
        return (
          messageDedupKey(dedup).slice(0, KEY_LENGTH) +
          hash.slice(0, HASH_LENGTH).padEnd(HASH_LENGTH)
        );
      })
      .join('');
    const savedThread: ArchiveThread = { ...redacted, messages: [] };
    this.ranges.set(savedThread, {
      ...blob.add(JSON.stringify(redacted)),
      fingerprints: prints,
      agentId,
    });
    return savedThread;
  }

  /** Reports the secrets that the converter had missed. */
  report() {
    return this.secrets.report();
  }

  count(thread: ArchiveThread): number {
    return (this.ranges.get(thread)?.fingerprints.length ?? 0) / (KEY_LENGTH + HASH_LENGTH);
  }

  *getFingerprints(thread: ArchiveThread): Generator<MessageFingerprint> {
    const prints = this.ranges.get(thread)?.fingerprints ?? '';
    for (let at = 0; at < prints.length; at += KEY_LENGTH + HASH_LENGTH) {
      const end = at + KEY_LENGTH;
      yield { key: prints.slice(at, end), hash: prints.slice(end, end + HASH_LENGTH).trim() };
    }
  }

  /** Returns the stored threads as parts of a JSON array. */
  buildJsonList(threads: ArchiveThread[]): (string | Blob)[] {
    const ranges = threads.flatMap((thread) => this.ranges.get(thread) ?? []);
    const [first] = ranges;
    if (!first) return ['[]'];
    const blob = this.blobs.get(first.agentId)?.toBlob() ?? new Blob();
    const mergedRanges: { from: number; to: number }[] = [];
    for (const { from, to } of ranges) {
      const last = mergedRanges.at(-1);
      // Two threads that were stored one after the other are separated only by a comma. So they
      // can be copied as a single range.
      if (last && last.to + 1 === from) last.to = to;
      else mergedRanges.push({ from, to });
    }
    return [
      '[',
      ...mergedRanges.flatMap(({ from, to }, at) => [at > 0 ? ',' : '', blob.slice(from, to)]),
      ']',
    ];
  }
}

/**
 * Converts an object that contains a document to JSON, and inserts the chats, which are stored
 * outside the document.
 */
export function jsonBody(value: object, chats: ChatStore): Blob {
  const lists: ArchiveThread[][] = [];
  const placeholder = `chats ${Math.random()} ${Math.random()} `;
  const text = JSON.stringify(value, (key, content) =>
    key === 'archive_threads' && Array.isArray(content)
      ? placeholder + String(lists.push(content) - 1)
      : content,
  );
  const parts = text.split(new RegExp(`"${placeholder}\\d+"`));
  return new Blob(
    parts.flatMap((part, at) =>
      at > 0 ? [...chats.buildJsonList(lists[at - 1] ?? []), part] : [part],
    ),
  );
}
