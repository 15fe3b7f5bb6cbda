import type { Message } from '../../engine/records/types';
import type { SearchResult } from '../../engine/records/workspaceTypes';
import type { Place } from '../places';

/** One row of the search, whoever found it. */
export interface SearchEntry extends Omit<SearchResult, 'type' | 'source'> {
  type: SearchResult['type'] | 'setting' | 'more';
  /** The engine's index, a record that is loaded here, or a decision that waits for the user. */
  source: 'fts' | 'local' | 'waiting';
  settingTab?: string;
  /** The window event that a command or a file sends. */
  command590?: string;
  group590?: 'settings' | 'commands' | 'places' | 'files';
  place?: Place;
  /** What else a setting, command or place is called, in both languages. */
  words?: string;
  /** Names of files are shown as they are. */
  rawTitle590?: string;
  rawSnippet590?: string;
  filePath?: string;
  /** Its bot rests in the archive, from where it has to come back first. */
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

/** The same hit has the same key, also when the page and the engine both found it. */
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

/** The message waits for a decision of the user. What a bot has done by itself is finished. */
export function isOpenCard({ card }: Message): boolean {
  if (!card) return false;
  const { answered, answeredText, dismissed, expired, stopped, autoApplied } = card;
  const marks = [answered, answeredText, dismissed, expired, stopped, autoApplied];
  return marks.every((mark) => mark === undefined);
}

/** What the fields of an entry hold unless it says otherwise. */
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

/** The last row of a list that goes on. */
export const moreEntry: SearchEntry = {
  ...emptyEntry,
  id: 'more',
  type: 'more',
  title: 'Показать ещё',
  snippet: '',
};
