/*
 * Gathers what an account's bots have produced: pages and apps found in their messages, files
 * attached to messages, and files still unsent in their folders. Two queries share one set of
 * joins, one filter and one list of values, so these must change together. The folder lists are
 * fetched bot by bot, and the limit does not reach them.
 */
import type { Workspace } from '../../context';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { type Bot, findBot, listBots } from '../bots/bots';
import { madePages } from '../threads/madePages';
import { folderPathOf, listUnsentFiles } from './files';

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

/** What a bot has made and not sent. */
const listFolder = (w: Workspace, { id, threadId, settings }: Bot) =>
  listUnsentFiles(w, id).map(({ name, mime, bytes, createdAt }) => ({
    path: folderPathOf(name),
    mime,
    bytes,
    at: createdAt,
    threadId,
    botId: id,
    botName: settings.name,
  }));

const origin = `messages.threadId, messages.id AS messageId, messages.at, bots.id AS botId,
  bots.record ->> 'name' AS botName, threads.title AS threadTitle`;
const bots = `JOIN threads ON threads.id = messages.threadId
  JOIN bots ON bots.id = threads.botId`;
/**
 * A null bot id makes the second test true for each bot, and 1 in the last placeholder switches
 * off the test for hidden ones.
 */
const ofWantedBots = `messages.accountId = ? AND (? IS NULL OR bots.id = ?)
  AND (? OR NOT COALESCE(bots.record ->> 'hidden', 0))`;

/** The files that messages carry and the pages that bots made in them, the newest first. */
export function listLibrary(w: Workspace, { botId = '', withHidden, limit }: LibraryQuery) {
  // The order follows the question marks: four in the filter, then LIMIT.
  const wanted = [w.accountId, botId || null, botId || null, Number(withHidden), limit];
  // LIMIT counts attachments here: a message with three takes three places. The LEFT JOIN keeps an
  // attachment that has no row in files, with null bytes. IS NOT also keeps messages without a
  // kind, which <> would drop.
  const files = w.db.all<Origin & { attachment: string; bytes: number | null }>(
    `SELECT ${origin}, part.value AS attachment, files.bytes
      FROM messages JOIN json_each(messages.record, '$.attachments') AS part ${bots}
      LEFT JOIN files
        ON files.accountId = messages.accountId AND files.path = part.value ->> 'path'
      WHERE ${ofWantedBots} AND messages.record ->> 'kind' IS NOT 'screen'
      ORDER BY messages.seq DESC LIMIT ?`,
    ...wanted,
  );
  // LIMIT counts messages here, before madePages takes the pages out of each.
  const messages = w.db.all<Origin & { record: string }>(
    `SELECT ${origin}, messages.record FROM messages ${bots}
      WHERE ${ofWantedBots} AND messages.record ->> 'role' = 'bot'
        AND (messages.record -> 'html' IS NOT NULL OR messages.record LIKE '%\`\`\`html%')
      ORDER BY messages.seq DESC LIMIT ?`,
    ...wanted,
  );
  const made = messages.flatMap(({ record, ...row }) =>
    madePages(JSON.parse(record) as MessageRecord).map(({ html, ...page }) => ({
      ...row,
      ...page,
      bytes: Buffer.byteLength(html),
      isApp: /<script\b/i.test(html),
    })),
  );
  const folders = botId
    ? [findBot(w, botId)]
    : listBots(w).filter(({ settings }) => withHidden || !settings.hidden);
  return {
    pages: made.filter(({ isApp }) => !isApp),
    apps: made.filter(({ isApp }) => isApp),
    files: files.map(({ attachment, bytes, ...row }) => ({
      ...row,
      ...(bytes !== null && { bytes }),
      attachments: [JSON.parse(attachment) as AttachmentRecord],
    })),
    folderFiles: folders.flatMap((bot) => listFolder(w, bot)),
  };
}
