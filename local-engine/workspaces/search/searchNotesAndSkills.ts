import { highlightMatches, includesAllWords } from '../../../src/i18n/highlightMatches';
import type { Workspace } from '../../context';
import type { Bot } from '../bots/bots';
import { isLog } from '../memory/memory';
import { withoutFrontMatter } from '../skills/skillText';
import type { SearchQuery } from './searchQuery';

interface NoteRow {
  botId: string;
  path: string;
  text: string;
  modifiedAt: number;
}

export function searchNotes(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
) {
  if (query.threadId) return [];
  const rows = w.db.all<NoteRow>(
    `SELECT botId, path, text, modifiedAt FROM notes
      WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND (? IS NULL OR botId = ?)
      ORDER BY modifiedAt DESC`,
    w.accountId,
    query.botId ?? null,
    query.botId ?? null,
  );
  return rows.flatMap(({ botId, path, text, modifiedAt }) => {
    const bot = bots.get(botId);
    // A search in everything skips daily logs. They quote messages, which the search finds
    // anyway.
    const isDuplicate = query.scope === 'all' && isLog(path);
    if (!bot || isDuplicate || !includesAllWords(`${path}\n${text}`, words)) return [];
    return [
      {
        id: `memory:${botId}:${path}`,
        type: 'memory',
        botId,
        botName: bot.settings.name,
        memoryPath: path,
        title: path,
        snippet: highlightMatches(text, words),
        updatedAt: modifiedAt,
        score: 0,
      },
    ];
  });
}

/** Also finds disabled skills, because the documents of imported projects are stored as skills. */
export function searchSkills(
  w: Workspace,
  bots: Map<string, Bot>,
  words: string[],
  query: SearchQuery,
) {
  if (query.threadId) return [];
  const rows = w.db.all<{ botId: string; name: string; text: string }>(
    `SELECT botId, name, text FROM skills
      WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND (? IS NULL OR botId = ?)
      ORDER BY name`,
    w.accountId,
    query.botId ?? null,
    query.botId ?? null,
  );
  return rows.flatMap(({ botId, name, text }) => {
    const bot = bots.get(botId);
    if (!bot || !includesAllWords(`${name}\n${text}`, words)) return [];
    return [
      {
        id: `skill:${botId}:${name}`,
        type: 'skill',
        botId,
        botName: bot.settings.name,
        title: name,
        snippet: highlightMatches(withoutFrontMatter(text), words),
        updatedAt: 0,
        score: 0,
      },
    ];
  });
}
