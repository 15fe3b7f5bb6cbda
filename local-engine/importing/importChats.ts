import { countPart, type ImportContents } from '../../src/engine/migration/importContents';
import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import type { ArchiveMessage, ArchiveThread } from '../../src/engine/migration/migrationDocument';
import {
  createRedactionCounter,
  type RedactionCounter,
  type RedactionReport,
} from '../../src/engine/migration/redaction';
import { runInSteps } from '../base/database/runInSteps';
import type { Workspace } from '../context';
import { createImportedIds } from '../workspaces/threads/importedIds';
import { readChat } from './readChat';
import { type ChatOwner, storeChat } from './storeChat';

/**
 * Imported messages get sequence numbers below all others, so that a search finds new messages
 * first. No export has more messages than this.
 */
const SEQUENCE_RANGE = 100_000_000;

export interface OwnedChat {
  /** Without a bot, the chat is only updated where it is already. */
  owner: ChatOwner;
  agentId: string;
  chat: Uint8Array;
  /** Counts what is stored. */
  contents?: ImportContents;
}

/** Only files whose text the export has are stored, each within its message. */
function countChat(
  { chats, files }: ImportContents,
  { messages }: ArchiveThread,
  { isNew, added }: { isNew: boolean; added: ArchiveMessage[] },
): void {
  countPart(chats, isNew ? 'stored' : 'known');
  const newMessages = new Set(added);
  for (const message of messages) {
    const outcome = newMessages.has(message) ? 'stored' : 'known';
    for (const { status, text } of message.attachments ?? []) {
      const isRefused = status === 'redacted_refused';
      countPart(files, isRefused ? 'secret' : text ? outcome : 'name_only');
    }
  }
}

/** A bot, and the agent under which it has received chats. */
export interface ChatHome {
  botId: string;
  agentId: string;
}

interface ChatSource {
  /** All bots with chats of the same account. */
  homes: ChatHome[];
  /** When the export was converted. Messages without a time have this one. */
  convertedAt: number;
}

/**
 * Returns a function that finds where a chat is. A chat stays there when the other assistant moves
 * it into a project, or deletes its project.
 */
function createHomeFinder(w: Workspace, homes: ChatHome[]) {
  const creators = new Map<string, ReturnType<typeof createImportedIds>>();
  return ({ source_thread_id }: ArchiveThread, assigned: ChatHome): ChatHome | undefined => {
    const hasChat = ({ botId }: ChatHome) => {
      const createId = creators.get(botId) ?? createImportedIds(w, botId);
      creators.set(botId, createId);
      const id = createId('chat', source_thread_id);
      return w.db.first('SELECT 1 FROM threads WHERE id = ?', id) !== undefined;
    };
    return [assigned, ...homes].find(hasChat) ?? (assigned.botId ? assigned : undefined);
  };
}

function* storeAll(
  w: Workspace,
  chats: OwnedChat[],
  { homes, convertedAt }: ChatSource,
  { archive, botIds }: Pick<StoredChats, 'archive' | 'botIds'>,
  secrets: RedactionCounter,
): Generator<void> {
  const findHome = createHomeFinder(w, homes);
  const first = w.db.first<{ seq: number | null }>('SELECT MIN(seq) AS seq FROM messages');
  let seq = Math.min(first?.seq ?? 0, 0) - SEQUENCE_RANGE;
  for (const { owner, agentId, chat, contents } of chats) {
    const thread = yield* readChat(chat, agentId, secrets);
    if (!thread?.messages.length) {
      if (contents) countPart(contents.chats, 'empty');
      continue;
    }
    const home = findHome(thread, { botId: owner.botId, agentId });
    if (!home) continue;
    botIds.add(home.botId);
    const place = { ...home, maker: owner.maker, convertedAt };
    const result = yield* storeChat(w, place, thread, archive, () => seq++);
    if (contents) countChat(contents, thread, result);
  }
}

interface StoredChats {
  archive: ArchiveCounts;
  report: RedactionReport;
  /** The bots that have the chats now. */
  botIds: Set<string>;
}

/**
 * Stores the chats in small steps, because years of them take a while and the bots must go on
 * working.
 */
export async function importChats(
  w: Workspace,
  chats: OwnedChat[],
  source: ChatSource = { homes: [], convertedAt: 0 },
): Promise<StoredChats> {
  const archive: ArchiveCounts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };
  const secrets = createRedactionCounter();
  const botIds = new Set<string>();
  try {
    await runInSteps(w.db, storeAll(w, chats, source, { archive, botIds }, secrets));
  } finally {
    w.longTexts.start();
  }
  await w.longTexts.done;
  return { archive, report: secrets.report(), botIds };
}
