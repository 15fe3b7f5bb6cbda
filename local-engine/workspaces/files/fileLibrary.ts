import { createPacer } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { type Bot, listBots, requireBot } from '../bots/bots';
import { extractPages } from '../threads/extractPages';
import { findFileByPath, folderPathOf, HAS_FILES, listUnsentFiles } from './files';

interface Origin {
  threadId: string;
  messageId: string;
  at: number;
  botId: string;
  botName: string;
  threadTitle: string;
}

interface LibraryQuery {
  /** Absent: the files of all bots. */
  botId?: string;
  withHidden: boolean;
  limit: number;
}

const listBotFolder = (w: Workspace, { id, threadId, settings }: Bot) =>
  listUnsentFiles(w, id).map(({ name, mime, bytes, createdAt }) => ({
    path: folderPathOf(name),
    mime,
    bytes,
    at: createdAt,
    threadId,
    botId: id,
    botName: settings.name,
  }));

/** SQL condition for messages that can contain pages. There is an index for it. */
const HAS_PAGES = `(instr(messages.record, '"html":') OR messages.record LIKE '%\`\`\`html%')`;

/** A message can contain megabytes. */
const MESSAGES_PER_STEP = 20;

/**
 * Finds items in the messages, newest first. Others are answered in between, because most of the
 * messages may be those of another bot. There must be an index by time for `hasItems`.
 */
async function findInMessages<Item>(
  w: Workspace,
  hasItems: string,
  readItems: (message: MessageRecord) => Item[],
  { botId, withHidden, limit }: LibraryQuery,
): Promise<(Origin & Item)[]> {
  const sql = `SELECT messages.threadId, messages.id AS messageId, messages.at, bots.id AS botId,
      bots.record ->> 'name' AS botName, threads.title AS threadTitle, messages.seq,
      CASE WHEN bots.id = COALESCE(?, bots.id) AND (? OR NOT COALESCE(bots.record ->> 'hidden', 0))
        THEN messages.record END AS record
    FROM messages LEFT JOIN threads ON threads.id = messages.threadId
      LEFT JOIN bots ON bots.id = threads.botId
    WHERE messages.accountId = ? AND ${hasItems} AND (messages.at, messages.seq) < (?, ?)
    ORDER BY messages.at DESC, messages.seq DESC LIMIT ${MESSAGES_PER_STEP}`;
  const found: (Origin & Item)[] = [];
  const pace = createPacer();
  for (let [at, seq] = [Number.MAX_SAFE_INTEGER, 0]; found.length < limit; ) {
    await pace();
    const rows = w.db.all<Origin & { seq: number; record: string | null }>(
      sql,
      ...[botId || null, Number(withHidden), w.accountId, at, seq],
    );
    if (rows.length === 0) break;
    for (const { seq: rowSeq, record, ...origin } of rows) {
      [at, seq] = [origin.at, rowSeq];
      const items = record ? readItems(JSON.parse(record)) : [];
      for (const item of items) found.push({ ...origin, ...item });
    }
  }
  return found.slice(0, limit);
}

const readFiles = ({ kind, attachments = [] }: MessageRecord) =>
  kind === 'screen' ? [] : attachments.map((file) => ({ attachments: [file] }));

const readPages = (message: MessageRecord) =>
  extractPages(message).map(({ html, ...page }) => ({
    ...page,
    bytes: Buffer.byteLength(html),
    isApp: /<script\b/i.test(html),
  }));

/**
 * Returns the files in messages, the pages that bots have created in them, and the files in the
 * bots' folders, newest first.
 */
export async function listFileLibrary(w: Workspace, query: LibraryQuery) {
  const files = await findInMessages(w, HAS_FILES, readFiles, query);
  const generated = await findInMessages(w, HAS_PAGES, readPages, query);
  const folders = query.botId
    ? [requireBot(w, query.botId)]
    : listBots(w).filter(({ settings }) => query.withHidden || !settings.hidden);
  const folderFiles = [];
  const pace = createPacer();
  for (const bot of folders) {
    await pace();
    folderFiles.push(...listBotFolder(w, bot));
  }
  return {
    pages: generated.filter(({ isApp }) => !isApp),
    apps: generated.filter(({ isApp }) => isApp),
    files: files.map((file) => ({
      ...file,
      bytes: findFileByPath(w, file.attachments[0]?.path ?? '')?.bytes,
    })),
    folderFiles,
  };
}
