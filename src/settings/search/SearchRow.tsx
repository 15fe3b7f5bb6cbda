/*
 * Renders one search result as an option of the list: icon, title, badges, day, source and, if
 * there is one, a snippet. The type of the entry decides the label, the icon and how the snippet
 * is prepared, with helpers that are exported for use outside the row too. The row keeps no state.
 * A click passes the entry to `onOpen`, and pointer movement asks the parent through `onHover` to
 * make this index the active one.
 */
import {
  ChevronDown,
  CornerDownLeft,
  MessageCircle,
  MessagesSquare,
  NotebookText,
  Pin,
  Search,
  SlidersHorizontal,
  Sparkles,
} from 'lucide-react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import type { Bot } from '../../engine/records/types';
import { formatDay } from '../../i18n/formatTime';
import { highlightMatches, includesAllWords, parseSearchQuery } from '../../i18n/highlightMatches';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { formatShortcut } from '../../shell/device/formatShortcut';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { Spinner } from '../../shell/kit/Spinner';
import { SearchSnippet } from './SearchSnippet';
import type { SearchEntry } from './searchEntries';
import '../../shell/screens/BotMark.css';

/**
 * Has no `setting`, because the label of a setting depends on its group and comes from
 * `groupLabels`.
 */
const typeLabels = {
  bot: 'Бот',
  thread: 'Диалог',
  message: 'Сообщение',
  memory: 'Память',
  skill: 'Навык',
  more: '',
};
const groupLabels = { files: 'Файл', commands: 'Команда', places: '', settings: 'Настройка' };

/**
 * Returns the translated type of a result. A setting without a group counts as one of the group
 * `settings`. A thread with a `roomId` is labelled as a room, while other types ignore the
 * `roomId`.
 */
export function resultTypeLabel({ type, group590 = 'settings', roomId }: SearchEntry): string {
  // The early return also narrows `type` for the lookup in `typeLabels`, which has no key for
  // settings.
  if (type === 'setting') return translate(groupLabels[group590]);
  return translate(type === 'thread' && roomId ? 'Комната' : typeLabels[type]);
}

const icons = {
  bot: Search,
  thread: MessagesSquare,
  message: MessageCircle,
  memory: NotebookText,
  skill: Sparkles,
  setting: SlidersHorizontal,
  more: ChevronDown,
};

export function SearchResultIcon({ result }: { result: SearchEntry }) {
  // The icon of the entry's own place goes before the general one of its type.
  const Icon = result.place?.Icon ?? icons[result.type];
  return <Icon aria-hidden="true" />;
}

/**
 * Returns the text of a result with marked matches. The engine's texts are already marked. Those
 * of messages that are loaded in the page are marked here.
 */
export function getSnippet({ type, source, snippet }: SearchEntry, query: string): string {
  // Snippets from `fts` already contain marks, so marking them again could nest or break the tags.
  // Entries that are not messages keep their snippet unchanged.
  if (type !== 'message' || source === 'fts') return snippet;
  // A query can have several readings, each a list of words. The first reading whose words all
  // occur in the snippet is marked. If none fits, the list of words is empty.
  const readings = parseSearchQuery(query);
  return highlightMatches(
    snippet,
    readings.find((words) => includesAllWords(snippet, words)) ?? [],
  );
}

interface SearchRowProps {
  entry: SearchEntry;
  query: string;
  index: number;
  /** Undefined if the bot is archived or no longer exists. */
  bot: Bot | undefined;
  /** Distinguishes bots with the same name. */
  nameHint: string | undefined;
  isActive: boolean;
  isOpening: boolean;
  /**
   * True while any row is being opened, not only this one, so that a click can't open a second
   * result meanwhile.
   */
  isLocked: boolean;
  /** The number key that opens this bot. */
  digit: number | undefined;
  onOpen: (entry: SearchEntry) => void;
  onHover: (index: number) => void;
}

/**
 * The button is no tab stop. The list refers to it with `aria-activedescendant`, so its id must
 * keep the form `tolva-search-option-` plus index that SearchResults builds. Hover is reported
 * only while the row is not active, so further movement within the active row causes no calls.
 */
export function SearchRow({
  entry,
  query,
  index,
  bot,
  nameHint,
  isActive,
  isOpening,
  isLocked,
  digit,
  onOpen,
  onHover,
}: SearchRowProps) {
  const { t } = useI18n();
  const isBot = entry.type === 'bot';
  // Must stay the same condition as in `BotScopeButtons`, because the class leaves its mark on
  // exactly those rows that have a scope button.
  const hasButton = isBot && !entry.isArchived;
  const isSetting = entry.type === 'setting';
  const isMore = entry.type === 'more';
  // The snippet of a setting is interface text: it is translated and its shortcuts are formatted,
  // unless the entry brings a raw text. Other snippets may contain `<mark>` and are therefore
  // rendered by `SearchSnippet` below.
  const snippet = isSetting
    ? (entry.rawSnippet590 ?? formatShortcut(t(entry.snippet)))
    : getSnippet(entry, query);
  // Only a bot that is not archived gets the hint about Tab, because an archived one can't be
  // searched inside. For a message of a bot named Ada the result is `Ada`, a dot and the type
  // label. Without a bot name `filter` drops the separator too.
  const describeSource = () => {
    if (isSetting || (isBot && entry.isArchived)) return resultTypeLabel(entry);
    if (isBot) return t('Бот · Enter открыть · Tab искать внутри');
    return [entry.botName, resultTypeLabel(entry)].filter(Boolean).join(' · ');
  };
  const sourceText = isMore ? '' : describeSource();
  // Is false for bots and for an `updatedAt` of 0, so that no day is shown instead of one in 1970.
  const day = !isBot && entry.updatedAt > 0 && formatDay(entry.updatedAt, Date.now());
  return (
    <div className={hasButton ? 'tolva-search-row tolva-search-bot-row' : 'tolva-search-row'}>
      <button
        type="button"
        role="option"
        id={`tolva-search-option-${index}`}
        className={`tolva-search-result${isBot ? ' tolva-search-result--bot' : ''}`}
        data-search-index={index}
        aria-selected={isActive}
        aria-keyshortcuts={digit ? `Meta+${digit} Control+${digit}` : undefined}
        tabIndex={-1}
        disabled={isLocked}
        onMouseDown={preventFocusLoss}
        onClick={() => onOpen(entry)}
        onPointerMove={() => !isActive && onHover(index)}
      >
        <span className="tolva-search-result__icon">
          {isBot && bot ? <ChatMascot bot={bot} size={32} /> : <SearchResultIcon result={entry} />}
        </span>
        <span className="tolva-search-result__copy">
          <span className="tolva-search-result__title">
            <strong>
              {entry.rawTitle590 ?? (isSetting || isMore ? t(entry.title) : entry.title)}
            </strong>
            {nameHint && <span className="bot-mark">{nameHint}</span>}
            {entry.isPinned && <Pin size={13} role="img" aria-label={t('Закреплён')} />}
            {entry.isMainThread && !isBot && <em>{t('Основной')}</em>}
            {entry.source === 'waiting' && <em className="is-waiting">{t('Ждёт')}</em>}
            {(entry.isArchived || entry.isPutAway) && <em>{t('В архиве')}</em>}
            {day && <time>{day}</time>}
            {sourceText && (
              <small className={entry.botName && !isBot ? 'is-source' : undefined}>
                {sourceText}
              </small>
            )}
          </span>
          {snippet && (
            <span className="tolva-search-result__snippet">
              {isSetting ? snippet : <SearchSnippet snippet={snippet} />}
            </span>
          )}
        </span>
        {digit && <kbd>{formatShortcut(`⌘${digit}`)}</kbd>}
        <span className="tolva-search-result__open">
          {isOpening ? <Spinner /> : <CornerDownLeft size={14} aria-hidden="true" />}
        </span>
      </button>
    </div>
  );
}
