import {
  countPart,
  type ImportContents,
  noteShortened,
} from '../../src/engine/migration/importContents';
import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import {
  type ArchiveMessage,
  type ArchiveThread,
  MAX_FILE_TEXT,
} from '../../src/engine/migration/migrationDocument';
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
  /** Without a bot, a new chat goes to the main bot of its account, if that has any bot here. */
  owner: ChatOwner;
  agentId: string;
  chat: Uint8Array;
  /** Counts what is stored. */
  contents?: ImportContents;
}

/** Only files whose text the export has are stored, each within its message. */
function countChat(
  contents: ImportContents,
  { messages }: ArchiveThread,
  { isNew, added }: { isNew: boolean; added: ArchiveMessage[] },
): void {
  const { chats, files } = contents;
  countPart(chats, isNew ? 'stored' : 'known');
  const newMessages = new Set(added);
  for (const message of messages) {
    const outcome = newMessages.has(message) ? 'stored' : 'known';
    for (const { name, status, text } of message.attachments ?? []) {
      const isRefused = status === 'redacted_refused';
      countPart(files, isRefused ? 'secret' : text ? outcome : 'name_only');
      if (!isRefused && text) noteShortened(contents, { kind: 'files', name }, text, MAX_FILE_TEXT);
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
  /** Finds or creates the main bot of the account. It gets the chats of agents without a bot. */
  openMainBot?: () => Generator<undefined, ChatHome>;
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

/**
 * Returns a function that numbers the messages of new chats. Its range begins below all messages
 * that are there when the first one is stored, because others may import at the same time.
 */
function createNumbering({ db }: Workspace): () => number {
  let next: number | undefined;
  const findLowest = () =>
    db.first<{ seq: number | null }>('SELECT MIN(seq) AS seq FROM messages')?.seq ?? 0;
  return () => {
    next ??= Math.min(findLowest(), 0) - SEQUENCE_RANGE;
    return next++;
  };
}

function* storeAll(
  w: Workspace,
  chats: OwnedChat[],
  { homes, convertedAt, openMainBot }: ChatSource,
  { archive, botIds }: Pick<StoredChats, 'archive' | 'botIds'>,
  secrets: RedactionCounter,
): Generator<void> {
  const findHome = createHomeFinder(w, homes);
  const nextSeq = createNumbering(w);
  let mainHome: ChatHome | undefined;
  for (const { owner, agentId, chat, contents } of chats) {
    const thread = yield* readChat(chat, agentId, secrets);
    if (!thread?.messages.length) {
      if (contents) countPart(contents.chats, 'empty');
      continue;
    }
    let home = findHome(thread, { botId: owner.botId, agentId });
    if (!home && openMainBot && homes.length > 0) home = mainHome ??= yield* openMainBot();
    if (!home) continue;
    botIds.add(home.botId);
    const place = { ...home, maker: owner.maker, convertedAt };
    const result = yield* storeChat(w, place, thread, archive, nextSeq);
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
