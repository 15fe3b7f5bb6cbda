import {
  countPart,
  type ImportContents,
  noteShortened,
} from '../../src/engine/migration/importContents';
import type { JsonItem } from '../../src/engine/migration/jsonStream';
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
import { hashText } from '../base/database/importedTexts';
import { runInSteps } from '../base/database/runInSteps';
import type { Workspace } from '../context';
import { findBot } from '../workspaces/bots/bots';
import { createImportedIds } from '../workspaces/threads/importedIds';
import { whileBotExists } from './importedParts';
import { readChat } from './readChat';
import { type ChatOwner, storeChat } from './storeChat';

/**
 * Imported messages get sequence numbers below all others, so that a search finds new messages
 * first. No export has more messages than this.
 */
const SEQUENCE_RANGE = 100_000_000;

export interface OwnedChat {
  /** Without a bot, only the new messages of known chats are stored. */
  owner: ChatOwner;
  agentId: string;
  chat: JsonItem;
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
interface ChatHome {
  botId: string;
  agentId: string;
}

export interface ChatSource {
  /** Identifies the account at the other assistant. Empty if each bot has its own. */
  account: string;
  /** All bots that have had chats of the account, with the ids of their agents. */
  bots: ReadonlyMap<string, string>;
  /** When the export was converted. Messages without a time have this one. */
  convertedAt: number;
}

/**
 * Returns a function that finds the bot of a chat. A chat stays where it is when the other assistant
 * moves it into a project, or deletes its project. One that was deleted with its bot returns only
 * with that bot.
 */
function createHomeFinder(w: Workspace, bots: ChatSource['bots']) {
  const unnoted = w.db
    .all<{ botId: string }>(
      'SELECT botId FROM importedParts WHERE accountId = ? AND hash = ?',
      ...[w.accountId, hashText('chat', '')],
    )
    .filter(({ botId }) => bots.has(botId) && findBot(w, botId))
    .map(({ botId }) => ({ botId, createId: createImportedIds(w, botId) }));
  return ({ source_thread_id }: ArchiveThread, hash: string, assigned: ChatHome) => {
    const homes = w.db.all<{ botId: string }>(
      'SELECT botId FROM importedParts WHERE accountId = ? AND hash = ? ORDER BY botId <> ?',
      ...[w.accountId, hash, assigned.botId],
    );
    const hasChat = ({ botId, createId }: (typeof unnoted)[number]) =>
      w.db.first(
        'SELECT 1 FROM threads WHERE id = ? AND botId = ?',
        ...[createId('chat', source_thread_id), botId],
      );
    const home = homes.find(({ botId }) => findBot(w, botId)) ?? unnoted.find(hasChat);
    if (home) return { botId: home.botId, agentId: bots.get(home.botId) ?? assigned.agentId };
    const isOfAgent = ({ botId }: { botId: string }) => bots.get(botId) === assigned.agentId;
    const isDeleted = homes.length > 0 && !homes.some(isOfAgent);
    return assigned.botId && !isDeleted ? assigned : undefined;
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
  { account, bots, convertedAt }: ChatSource,
  { archive, botIds }: Pick<StoredChats, 'archive' | 'botIds'>,
  secrets: RedactionCounter,
): Generator<void> {
  const findHome = createHomeFinder(w, bots);
  const nextSeq = createNumbering(w);
  for (const { owner, agentId, chat, contents } of chats) {
    const thread = yield* readChat(chat, agentId, secrets);
    if (!thread?.messages.length) {
      if (contents) countPart(contents.chats, 'empty');
      continue;
    }
    const source = JSON.stringify([account || owner.botId, thread.source_thread_id]);
    const hash = hashText('chat', source);
    const home = findHome(thread, hash, { botId: owner.botId, agentId });
    if (!home) {
      if (contents) countPart(contents.chats, 'kept');
      continue;
    }
    const place = { ...home, hash, maker: owner.maker, convertedAt };
    const work = storeChat(w, place, thread, archive, nextSeq);
    const result = yield* whileBotExists(w, home.botId, work);
    if (!result) continue;
    botIds.add(home.botId);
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
 * working. The search finds them a little later.
 */
export async function importChats(
  w: Workspace,
  chats: OwnedChat[],
  source: ChatSource = { account: '', bots: new Map(), convertedAt: 0 },
): Promise<StoredChats> {
  const archive: ArchiveCounts = { added: 0, updated: 0, unchanged: 0, total_in_archive: 0 };
  const secrets = createRedactionCounter();
  const botIds = new Set<string>();
  try {
    await runInSteps(w.db, storeAll(w, chats, source, { archive, botIds }, secrets));
  } finally {
    w.longTexts.start();
  }
  return { archive, report: secrets.report(), botIds };
}
