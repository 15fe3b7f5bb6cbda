/*
 * Finds bots, threads, messages, settings and files in data that is already in memory, without a
 * request. `localSearchResults` turns the typed text into variants once and hands them to one
 * finder per kind of record. Each finder applies the filter and the scope itself and returns
 * entries with a rank. All ranks share one scale, because a single sort at the end mixes the
 * kinds, so changing one number can move an entry past those of another finder.
 */
import { getDisplayText } from '../../chat/message/displayText';
import type { Bot, Message, Thread } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineValues } from '../../shell/engineState/types';
import { type Haystack, makeHaystack, matchesHaystack, searchVariants } from './matching';
import { emptyEntry, isOpenCard, type SearchEntry, type SearchFilter } from './searchEntries';
import { botFilesIndex, listOtherEntries, SETTINGS_SEARCH_INDEX } from './settingsIndex';

export interface BotScope {
  id: string;
  name: string;
}

/**
 * `rank` orders the local results only and is dropped before they are returned. It is separate
 * from the `score` of the entry, which stays 0 here.
 */
interface RankedEntry {
  entry: SearchEntry;
  rank: number;
}

/**
 * `typed` tells whether anything was entered, `variants` what to look for. They can disagree: "…"
 * is not empty but yields no variants, and an empty list matches every record.
 */
interface LocalQuery {
  typed: string;
  variants: string[];
  filter: SearchFilter;
  isScoped: boolean;
}

// Caches the normalized texts, because each keystroke searches all records again. Records are
// immutable.
const haystacks = new WeakMap<Bot | Thread | Message, Haystack>();

/**
 * The fields are read only the first time an object is seen, so each kind of record needs one
 * fixed choice of fields. An updated record must be a new object, or its old text stays
 * searchable.
 */
function getHaystack<Item extends Bot | Thread | Message>(
  item: Item,
  getFields: (item: Item) => (string | undefined)[],
): Haystack {
  let haystack = haystacks.get(item);
  if (!haystack) {
    haystack = makeHaystack(...getFields(item));
    haystacks.set(item, haystack);
  }
  return haystack;
}

const archiveNote = 'История, память и рутины ботов из архива сохраняются.';

/**
 * Inside a bot it returns nothing, because the bot is already chosen.
 */
function findBot(
  bot: Bot,
  { variants, filter, isScoped }: LocalQuery,
  isArchived = false,
): RankedEntry[] {
  const matchesFilter = !isScoped && ['all', 'bots', 'no-cron'].includes(filter);
  const haystack =
    matchesFilter && getHaystack(bot, ({ name, description }) => [name, description]);
  if (!haystack || !matchesHaystack(variants, haystack)) return [];
  // The cached text joins name and description, so the name is normalized on its own. "anna" also
  // has the variant "анна" and thus counts as the start of "Анна".
  const name = makeHaystack(bot.name).text;
  const isPrefix = variants.some((variant) => name.startsWith(variant));
  const entry: SearchEntry = {
    ...emptyEntry,
    id: `local:bot:${bot.id}`,
    type: 'bot',
    botId: bot.id,
    botName: bot.name,
    title: bot.name,
    snippet: bot.description || translate(isArchived ? archiveNote : 'Открыть основной диалог'),
    threadId: getMainThreadId(bot),
    isMainThread: true,
    ...(isArchived && { isArchived }),
  };
  // A match at the start of the name gives 130, below an open card with 160. Any other match gives
  // 30, below a busy thread with 40.
  return [{ entry, rank: isArchived ? 0 : 30 + (isPrefix ? 100 : 0) }];
}

function describeThread({ activity, busy }: Thread, isMain: boolean): string {
  if (activity) return activity;
  if (busy) return translate('Сейчас в работе');
  return translate(isMain ? 'Основной диалог' : 'Загруженный диалог');
}

export function localThreadResult(bot: Bot, thread: Thread, isMain: boolean): SearchEntry {
  return {
    ...emptyEntry,
    id: `local:thread:${thread.threadId}`,
    type: 'thread',
    botId: bot.id,
    botName: bot.name,
    title: thread.title,
    snippet: describeThread(thread, isMain),
    threadId: thread.threadId,
    threadTitle: thread.title,
    isPinned: thread.pinned === true,
    isMainThread: isMain,
    updatedAt: thread.updatedAt ?? thread.createdAt,
  };
}

/**
 * Inside a bot the query is ignored and all its active threads are listed. Elsewhere the title or
 * the activity has to match.
 */
function findThreads(bot: Bot, { typed, variants, filter, isScoped }: LocalQuery): RankedEntry[] {
  if (!['all', 'live', 'no-cron'].includes(filter)) return [];
  return bot.tasks.flatMap((thread) => {
    const isMain = thread.threadId === getMainThreadId(bot);
    // The archive wins over everything else: even a pinned or main thread is left out once it is
    // archived.
    if (thread.archivedAt || !(isMain || thread.pinned || thread.busy)) return [];
    const haystack = getHaystack(thread, ({ title, activity }) => [title, activity]);
    if (!isScoped && !matchesHaystack(variants, haystack)) return [];
    // Without the check for an empty query, every thread would count as a title match, since no
    // variants match everything.
    const isTitle = typed !== '' && matchesHaystack(variants, makeHaystack(thread.title));
    // The parts add up, so a busy thread with a matching title has 60, the same as a pinned one
    // without. The newer of the two then comes first.
    const rank =
      (isMain ? 80 : 0) + (thread.pinned ? 60 : 0) + (thread.busy ? 40 : 0) + (isTitle ? 20 : 0);
    return [{ entry: localThreadResult(bot, thread, isMain), rank }];
  });
}

/**
 * The messages of a bot are all attributed to its main thread. Open cards are listed even without
 * a query, other messages only when something is typed.
 */
function findMessages(bot: Bot, { typed, variants, filter }: LocalQuery): RankedEntry[] {
  if (!['all', 'messages', 'waiting'].includes(filter)) return [];
  const threadId = getMainThreadId(bot);
  const main = bot.tasks.find((thread) => thread.threadId === threadId);
  return bot.messages.flatMap((message) => {
    const { id, card, role, at } = message;
    const isWaiting = isOpenCard(message);
    if (!isWaiting && (filter === 'waiting' || typed === '')) return [];
    const text = getDisplayText(message);
    // The title and subtitle of the card are included so that a message without text can be found.
    const haystack = getHaystack(message, () => [text, card?.title, card?.subtitle]);
    if (!matchesHaystack(variants, haystack)) return [];
    const entry: SearchEntry = {
      ...emptyEntry,
      id: `local:message:${id}`,
      type: 'message',
      botId: bot.id,
      botName: bot.name,
      messageId: id,
      role,
      threadId,
      threadTitle: main?.title ?? translate('Основной чат'),
      isMainThread: true,
      updatedAt: at,
      title: isWaiting ? card?.title || translate('Нужно ваше решение') : bot.name,
      snippet: isWaiting
        ? card?.subtitle || translate('Открытая карточка в загруженном диалоге')
        : text || card?.title || '',
      source: isWaiting ? 'waiting' : 'local',
    };
    // Open cards come before a bot with 130, and ordinary messages come after settings with 10.
    return [{ entry, rank: isWaiting ? 160 : 5 }];
  });
}

function findSettings(
  { typed, variants, filter, isScoped }: LocalQuery,
  index: SearchEntry[],
): RankedEntry[] {
  if (isScoped || typed === '' || !['all', 'settings'].includes(filter)) return [];
  return index.flatMap((entry) => {
    // File names are compared as they are. Titles and snippets of other entries are translated
    // first, so the query matches what the user reads.
    const fields = entry.rawTitle590
      ? [entry.rawTitle590, entry.rawSnippet590]
      : [translate(entry.title), translate(entry.snippet), entry.keywords];
    if (!matchesHaystack(variants, makeHaystack(...fields))) return [];
    // Commands and places precede settings by 2 points. With the filter `settings` all get the
    // same rank, and the order of the index remains.
    const defaultRank = ['commands', 'places'].includes(entry.group590 ?? '') ? 12 : 10;
    return [{ entry, rank: filter === 'settings' ? 80 : defaultRank }];
  });
}

/** Searches the data that is loaded in the page. */
export function localSearchResults(
  {
    bots,
    selection,
    archivedBots = [],
  }: Pick<EngineValues, 'bots' | 'selection'> & Partial<Pick<EngineValues, 'archivedBots'>>,
  typed: string,
  filter: SearchFilter,
  scope: BotScope | null,
): SearchEntry[] {
  // This is the shared index itself, not a copy, so callers must not change it.
  if (filter === 'settings' && !scope && typed === '') return SETTINGS_SEARCH_INDEX;
  const query = { typed, variants: searchVariants(typed), filter, isScoped: scope !== null };
  const files = botFilesIndex(selection?.botId);
  const botResults = bots
    .filter(({ id }) => !scope || id === scope.id)
    .flatMap((bot) => [
      ...findBot(bot, query),
      ...findThreads(bot, query),
      ...findMessages(bot, query),
    ]);
  const archived = typed === '' ? [] : archivedBots.flatMap((bot) => findBot(bot, query, true));
  const staticEntries = [...SETTINGS_SEARCH_INDEX, ...listOtherEntries(), ...files];
  // Equal ranks are sorted by time, newest first. Entries that tie on both keep the order in which
  // they were collected, because the sort is stable.
  return [...botResults, ...archived, ...findSettings(query, staticEntries)]
    .sort((one, other) => other.rank - one.rank || other.entry.updatedAt - one.entry.updatedAt)
    .map(({ entry }) => entry);
}
