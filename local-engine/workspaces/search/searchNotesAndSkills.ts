/*
 * Searches the notes and skills of an account's bots for entries that contain all words. Both
 * generators list the keys first, then load and test one text per step until the limit or the end
 * of the list. The hits are the return value and are not yielded, so a caller must run the
 * generator to its end, as `yield*` does.
 */
import { highlightMatches, includesAllWords } from '../../../src/i18n/highlightMatches';
import type { Workspace } from '../../context';
import type { Bot } from '../bots/bots';
import { isLog } from '../memory/memory';
import { withoutFrontMatter } from '../skills/skillText';
import type { SearchQuery } from './searchQuery';

/**
 * Both searches read one text at a time and pause after it: all notes and skills together may not
 * fit into the memory.
 */
type TextSearch = Generator<void, object[]>;

export function* searchNotes(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
  limit: number,
): TextSearch {
  // Notes are stored per bot, not per thread, so a search within one thread has none to offer.
  if (query.threadId) return [];
  // The bot id is bound twice: null makes the first test true, which lets the notes of all the
  // account's bots through.
  const rows = w.db.all<{ botId: string; path: string; modifiedAt: number }>(
    `SELECT botId, path, modifiedAt FROM notes
      WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND (? IS NULL OR botId = ?)
      ORDER BY modifiedAt DESC`,
    w.accountId,
    query.botId ?? null,
    query.botId ?? null,
  );
  const hits = [];
  for (const { botId, path, modifiedAt } of rows) {
    if (hits.length >= limit) break;
    const bot = bots.get(botId);
    // A search in everything skips daily logs. They quote messages, which the search finds
    // anyway.
    if (!bot || (query.scope === 'all' && isLog(path))) continue;
    const sql = 'SELECT text FROM notes WHERE botId = ? AND path = ?';
    // A note can disappear during a pause after the list was read; its text is then undefined and
    // it is skipped.
    const text = w.db.first<{ text: string }>(sql, botId, path)?.text;
    // Path and text are tested together: the words “plan” and “tea” match a note `plan.md` that
    // mentions tea.
    if (text !== undefined && includesAllWords(`${path}\n${text}`, words)) {
      hits.push({
        id: `memory:${botId}:${path}`,
        type: 'memory',
        botId,
        botName: bot.settings.name,
        memoryPath: path,
        title: path,
        snippet: highlightMatches(text, words),
        updatedAt: modifiedAt,
        score: 0,
      });
    }
    yield;
  }
  return hits;
}

/** Also finds disabled skills, because the documents of imported projects are stored as skills. */
export function* searchSkills(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
  limit: number,
): TextSearch {
  if (query.threadId) return [];
  const rows = w.db.all<{ botId: string; name: string }>(
    `SELECT botId, name FROM skills
      WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND (? IS NULL OR botId = ?)
      ORDER BY name`,
    w.accountId,
    query.botId ?? null,
    query.botId ?? null,
  );
  const hits = [];
  for (const { botId, name } of rows) {
    if (hits.length >= limit) break;
    const bot = bots.get(botId);
    const sql = 'SELECT text FROM skills WHERE botId = ? AND name = ?';
    const text = w.db.first<{ text: string }>(sql, botId, name)?.text;
    if (bot && text !== undefined && includesAllWords(`${name}\n${text}`, words)) {
      hits.push({
        id: `skill:${botId}:${name}`,
        type: 'skill',
        botId,
        botName: bot.settings.name,
        title: name,
        snippet: highlightMatches(withoutFrontMatter(text), words),
        updatedAt: 0,
        score: 0,
      });
    }
    // Pauses after a miss too, so that a long run without matches is also split into steps.
    yield;
  }
  return hits;
}
