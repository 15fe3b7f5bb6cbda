import type { Message } from '../../engine/records/types';
import type { SearchResult } from '../../engine/records/workspaceTypes';
import type { Place } from '../places';

/** A row of the search results, from the engine or from the page itself. */
export interface SearchEntry extends Omit<SearchResult, 'type' | 'source'> {
  type: SearchResult['type'] | 'setting' | 'more';
  /**
   * "fts": the engine's full-text index. "local": data that is loaded in the page. "waiting": a
   * decision that the user has to make.
   */
  source: 'fts' | 'local' | 'waiting';
  settingTab?: string;
  /** The page event that a command or a file emits. */
  command590?: string;
  group590?: 'settings' | 'commands' | 'places' | 'files';
  place?: Place;
  /** Search keywords for settings, commands and places, in both languages. */
  keywords?: string;
  /** File names, which are not translated. */
  rawTitle590?: string;
  rawSnippet590?: string;
  filePath?: string;
  /** The bot is archived and has to be restored first. */
  isArchived?: boolean;
}

export const SEARCH_FILTERS = [
  { id: 'all', label: 'Все' },
  { id: 'bots', label: 'Боты' },
  { id: 'live', label: 'Живые диалоги' },
  { id: 'waiting', label: 'Ждут меня' },
  { id: 'no-cron', label: 'Без автозадач' },
  { id: 'messages', label: 'В сообщениях' },
  { id: 'settings', label: 'Настройки' },
] as const;

export type SearchFilter = (typeof SEARCH_FILTERS)[number]['id'];

/** Returns the same key for a result of the page and for the same result of the engine. */
export function searchResultKey(entry: SearchEntry): string {
  if (entry.type === 'setting') return entry.id;
  const { messageId, threadId, memoryPath, botId } = entry;
  return `${entry.type}:${messageId ?? threadId ?? memoryPath ?? botId}`;
}

export const searchResultScore = (entry: SearchEntry): number =>
  (entry.isMainThread ? 1000 : 0) +
  (entry.isPinned ? 500 : 0) +
  (entry.source === 'local' ? 20 : 0) +
  entry.score;

/**
 * Returns true if the message waits for a decision of the user. Actions that the bot has approved
 * automatically do not count.
 */
export function isOpenCard({ card }: Message): boolean {
  if (!card) return false;
  const { answered, answeredText, dismissed, expired, stopped, autoApplied } = card;
  const marks = [answered, answeredText, dismissed, expired, stopped, autoApplied];
  return marks.every((mark) => mark === undefined);
}

/** Default values for the fields of an entry. */
export const emptyEntry = {
  botId: '',
  botName: '',
  isCron: false,
  isPinned: false,
  isMainThread: false,
  source: 'local',
  updatedAt: 0,
  score: 0,
} as const;

/** The last row of a list that can show more results. */
export const showMoreEntry: SearchEntry = {
  ...emptyEntry,
  id: 'more',
  type: 'more',
  title: 'Показать ещё',
  snippet: '',
};
