import { listRowRanges } from '../../base/database/listRowRanges';
import { createPacer } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { type Bot, listBots, requireBot } from '../bots/bots';
import { extractPages } from '../threads/extractPages';
import { folderPathOf, HAS_FILES, listUnsentFiles } from './files';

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

const originColumns = `messages.threadId, messages.id AS messageId, messages.at, bots.id AS botId,
  bots.record ->> 'name' AS botName, threads.title AS threadTitle`;
const botJoins = `CROSS JOIN threads ON threads.id = messages.threadId
  CROSS JOIN bots ON bots.id = threads.botId`;
const botFilter = `messages.accountId = ? AND (? IS NULL OR bots.id = ?)
  AND (? OR NOT COALESCE(bots.record ->> 'hidden', 0))
  AND messages.seq BETWEEN ? AND ?`;

const MESSAGES_PER_STEP = 100;

/**
 * Finds rows in the messages, newest first. No index contains the pages in messages, and the order
 * of imported messages is not that of their times, so all are read, with others answered in between.
 */
async function findInMessages<Row extends Origin>(
  w: Workspace,
  sql: string,
  { botId = '', withHidden, limit }: LibraryQuery,
): Promise<Row[]> {
  let newest: Row[] = [];
  const pace = createPacer();
  for (const range of listRowRanges(w.db, 'messages', MESSAGES_PER_STEP)) {
    await pace();
    const values = [w.accountId, botId || null, botId || null, Number(withHidden)];
    const found = w.db.all<Row>(sql, ...values, ...range);
    if (found.length === 0) continue;
    newest = [...found, ...newest].toSorted((one, other) => other.at - one.at).slice(0, limit);
  }
  return newest;
}

/**
 * Returns the files in messages, the pages that bots have created in them, and the files in the
 * bots' folders, newest first.
 */
export async function listFileLibrary(w: Workspace, query: LibraryQuery) {
  const files = await findInMessages<Origin & { attachment: string; bytes: number | null }>(
    w,
    `SELECT ${originColumns}, part.value AS attachment, files.bytes
      FROM messages CROSS JOIN json_each(messages.record, '$.attachments') AS part ${botJoins}
      LEFT JOIN files
        ON files.accountId = messages.accountId AND files.path = part.value ->> 'path'
      WHERE ${botFilter} AND ${HAS_FILES} AND messages.record ->> 'kind' IS NOT 'screen'
      ORDER BY messages.seq DESC`,
    query,
  );
  const messages = await findInMessages<Origin & { record: string }>(
    w,
    `SELECT ${originColumns}, messages.record FROM messages ${botJoins}
      WHERE ${botFilter} AND messages.record ->> 'role' = 'bot'
        AND (messages.record -> 'html' IS NOT NULL OR messages.record LIKE '%\`\`\`html%')
      ORDER BY messages.seq DESC`,
    query,
  );
  const generated = messages.flatMap(({ record, ...row }) =>
    extractPages(JSON.parse(record) as MessageRecord).map(({ html, ...page }) => ({
      ...row,
      ...page,
      bytes: Buffer.byteLength(html),
      isApp: /<script\b/i.test(html),
    })),
  );
  const folders = query.botId
    ? [requireBot(w, query.botId)]
    : listBots(w).filter(({ settings }) => query.withHidden || !settings.hidden);
  return {
    pages: generated.filter(({ isApp }) => !isApp),
    apps: generated.filter(({ isApp }) => isApp),
    files: files.map(({ attachment, bytes, ...row }) => ({
      ...row,
      ...(bytes !== null && { bytes }),
      attachments: [JSON.parse(attachment) as AttachmentRecord],
    })),
    folderFiles: folders.flatMap((bot) => listBotFolder(w, bot)),
  };
}
