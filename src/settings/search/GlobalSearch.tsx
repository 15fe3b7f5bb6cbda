/*
 * Implements the search window. `useSearchCriteria` holds the query, filter and bot scope,
 * `useSearchResults` turns them into sections, and `getRows` flattens the sections into the list
 * that the active index counts. Keyboard and mouse both end in the same `open`, which passes the
 * entry to `useOpenEntry`. `GlobalSearch` connects the window to the workspace, while
 * `GlobalSearchModal` takes its callbacks as props and can be rendered with others.
 */
import { type KeyboardEvent, useEffect, useLayoutEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getRows } from './joinResults';
import { openEntry } from './openEntry';
import { SearchField } from './SearchField';
import { SearchResults } from './SearchResults';
import { getSnippet } from './SearchRow';
import { SearchStatus } from './SearchStatus';
import { SEARCH_FILTERS, type SearchEntry, type SearchFilter } from './searchEntries';
import { findKeyAction } from './searchKeys';
import { type OpenEntryProps, useOpenEntry } from './useOpenEntry';
import { useSearchCriteria } from './useSearchCriteria';
import { useSearchResults } from './useSearchResults';
import './GlobalSearch.css';

interface SearchFiltersProps {
  filter: SearchFilter;
  onFilter: (filter: SearchFilter) => void;
}

function SearchFilters({ filter, onFilter }: SearchFiltersProps) {
  const { t } = useI18n();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <div className="tolva-search-filters" role="group" aria-label={t('Фильтры поиска')}>
      {SEARCH_FILTERS.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          aria-pressed={filter === id}
          onMouseDown={preventFocusLoss}
          onClick={() => onFilter(id)}
        >
          {t(label)}
        </button>
      ))}
    </div>
  );
}

interface SearchEmptyProps {
  /**
   * Selects the hint: with a bot scope, removing that limit may already help.
   */
  isScoped: boolean;
  onReset: () => void;
}

function SearchEmpty({ isScoped, onReset }: SearchEmptyProps) {
  const { t } = useI18n();
  return (
    <div className="tolva-search-empty">
      <strong>{t('Совпадений пока нет')}</strong>
      <p>
        {isScoped
          ? t('Измените текст или снимите ограничение ботом.')
          : t(
              'Попробуйте имя или роль бота кириллицей или латиницей. По тексту поиск идёт отдельно ниже.',
            )}
      </p>
      <Button size="sm" onClick={onReset}>
        {t('Сбросить поиск')}
      </Button>
    </div>
  );
}

interface ArchivedChatNoteProps {
  /**
   * Disables the button while any entry is being opened, not only this one.
   */
  isOpening: boolean;
  onOpen: () => void;
}

/** Explains that the selected chat is archived, and offers to restore and open it. */
function ArchivedChatNote({ isOpening, onOpen }: ArchivedChatNoteProps) {
  const { t } = useI18n();
  return (
    <p className="tolva-search-put-away" role="status">
      <span>{t('Этот чат в архиве.')}</span>
      <Button
        size="sm"
        variant="primary"
        disabled={isOpening}
        onMouseDown={preventFocusLoss}
        onClick={onOpen}
      >
        {t('Вернуть и открыть')}
      </Button>
    </p>
  );
}

/** Not translated, because keyboards of all languages have these labels. */
const keys = { enter: 'Enter', tab: 'Tab' };

/** Lists the keyboard shortcuts of the search. */
function SearchFooter() {
  // Hidden from screen readers, as it is only a visual reminder. The keys themselves are handled
  // by `onKeyDown` in the modal.
  const { t } = useI18n();
  return (
    <footer className="tolva-search-foot" aria-hidden="true">
      <span>
        <kbd>↑</kbd>
        <kbd>↓</kbd> {t('выбор')}
      </span>
      <span>
        <kbd>{keys.enter}</kbd> {t('открыть')}
      </span>
      <span>
        <kbd>{keys.tab}</kbd> {t('внутрь бота')}
      </span>
      <span>{formatShortcut(t('⌘1–5 · быстрый выбор бота'))}</span>
    </footer>
  );
}

/**
 * The field's `activeId` and the scroll effect must refer to the same element, so both build the
 * id here. The index counts across all sections.
 */
const optionId = (index: number) => `tolva-search-option-${index}`;

export function GlobalSearchModal(props: OpenEntryProps) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  // The row last chosen by key or pointer. It can lie beyond the end after the results shrink, so
  // use `activeIndex` for reading.
  const [active, setActive] = useState(0);
  const { openingId, openError, archivedEntry, forget, ...opening } = useOpenEntry(props);
  // The callback belongs to a change of the criteria: the selection returns to the first row, and
  // the error or archived entry of the earlier search is dropped.
  const { criteria, input, ...searchActions } = useSearchCriteria(
    engine,
    navigation.get().searchText,
    () => {
      setActive(0);
      forget();
    },
  );
  const { engineHits, sections, showMore } = useSearchResults(engine, criteria);
  // Marks the matches in the snippet, because the chat highlights them after it has opened.
  const open = (entry: SearchEntry) =>
    void opening.open({ ...entry, snippet: getSnippet(entry, criteria.query) }, showMore);
  // Must have the same order as the rendered sections, because the index alone links a row to its
  // option.
  const rows = getRows(sections);
  // Keeps the index within the list. With `active` at 5 and three rows it is min(5, 2) = 2, and
  // without rows it is 0.
  const activeIndex = Math.min(active, Math.max(0, rows.length - 1));

  // Focuses the field before the browser paints. A later focus could lose the next keystroke.
  useLayoutEffect(() => input.current?.focus(), [input]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the first row again when `criteria` change
  useEffect(() => {
    // Without rows there is no element with this id, and nothing scrolls. `nearest` leaves a row
    // alone that is already visible.
    document.getElementById(optionId(activeIndex))?.scrollIntoView({ block: 'nearest' });
  }, [activeIndex, criteria]);

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrow keys belong to it. Enter would
    // otherwise open a row instead of confirming the text.
    if (isComposingKey(event.nativeEvent)) return;
    // Only decides what the key means, and the branches below carry it out. `isInInput` is false
    // for keys pressed on a button, such as a filter.
    const action = findKeyAction(event, {
      sections,
      activeIndex,
      query: criteria.query,
      isScoped: criteria.scope !== null,
      isInInput: (event.target as Element).matches('input, [role="listbox"]'),
    });
    // Keys without an action keep their default behavior. Calling `preventDefault` for them would
    // block typing in the field.
    if (!action) return;
    event.preventDefault();
    if (action.do === 'open') open(action.entry);
    else if (action.do === 'choose') setActive(action.index);
    else if (action.do === 'enterBot') searchActions.enterBot(action.botId);
    else searchActions.leaveBot();
  };

  // The empty message waits until the engine is no longer loading, since hits may still arrive. It
  // also appears when the engine has failed and there are no local rows. For an archived entry,
  // the note's button calls `open` with that same entry again, which serves as the confirmation.
  return (
    <AppModal
      title={t('Поиск')}
      className="tolva-search-modal tolva-search-modal--bot-first"
      onClose={props.onClose}
      onKeyDown={onKeyDown}
    >
      <SearchField
        criteria={criteria}
        input={input}
        activeId={rows.length > 0 ? optionId(activeIndex) : undefined}
        onType={searchActions.setQuery}
        onLeaveBot={searchActions.leaveBot}
      />
      <SearchFilters filter={criteria.filter} onFilter={searchActions.filterBy} />
      <SearchStatus scope={criteria.scope} />
      {rows.length === 0 && engineHits.state !== 'loading' && (
        <SearchEmpty isScoped={criteria.scope !== null} onReset={searchActions.reset} />
      )}
      <SearchResults
        {...{ sections, engineHits, criteria, activeIndex, openingId }}
        onOpen={open}
        onHover={setActive}
        onScope={searchActions.enterBot}
      />
      {archivedEntry && (
        <ArchivedChatNote isOpening={openingId !== null} onOpen={() => open(archivedEntry)} />
      )}
      {openError && <FormError>{openError}</FormError>}
      <SearchFooter />
    </AppModal>
  );
}

/** Searches bots, threads, messages, notes and settings. */
export function GlobalSearch({ onClose }: { onClose: () => void }) {
  // Both callbacks come from the workspace, so this wrapper adds no state of its own.
  const { engine, callbacks } = useWorkspace();
  return (
    <GlobalSearchModal
      onClose={onClose}
      onSelect={(entry) => openEntry(engine, entry)}
      onOpenSetting={(tab) => {
        // The modal does not close itself for a setting, so this has to happen here, before the
        // settings open.
        onClose();
        callbacks.onOpenSettings(tab);
      }}
    />
  );
}
