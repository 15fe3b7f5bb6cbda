import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import {
  createRedactionCounter,
  type RedactionCounter,
  type RedactionReport,
} from '../../src/engine/migration/redaction';
import { runInSteps } from '../base/database/runInSteps';
import type { Workspace } from '../context';
import { readChat } from './readChat';
import { type ChatOwner, storeChat } from './storeChat';

/**
 * Imported messages get sequence numbers below all others, so that a search finds new messages
 * first. No export has more messages than this.
 */
const SEQUENCE_RANGE = 100_000_000;

export interface OwnedChat {
  owner: ChatOwner;
  agentId: string;
  chat: Uint8Array;
}

function* storeAll(
  w: Workspace,
  chats: OwnedChat[],
  counts: ArchiveCounts,
  secrets: RedactionCounter,
): Generator<void> {
  const first = w.db.first<{ seq: number | null }>('SELECT MIN(seq) AS seq FROM messages');
  let seq = Math.min(first?.seq ?? 0, 0) - SEQUENCE_RANGE;
  for (const { owner, agentId, chat } of chats) {
    const thread = yield* readChat(chat, agentId, secrets);
    if (thread?.messages.length) yield* storeChat(w, owner, thread, counts, () => seq++);
  }
}

/**
 * Stores the chats in small steps, because years of them take a while and the bots must go on
 * working.
 */
export async function importChats(
  w: Workspace,
  chats: OwnedChat[],
): Promise<{ archive: ArchiveCounts; report: RedactionReport }> {
  const archive: ArchiveCounts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };
  const secrets = createRedactionCounter();
  try {
    await runInSteps(w.db, storeAll(w, chats, archive, secrets));
  } finally {
    w.longTexts.start();
  }
  await w.longTexts.done;
  return { archive, report: secrets.report() };
}
