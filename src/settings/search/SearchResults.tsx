/*
 * Renders the found bots, threads, text matches and settings as sections of one list, with the
 * scope buttons laid over it. `getRows` joins the sections into one flat order, and the index in
 * that order connects the active row, the element ids and the hover reports. The engine's progress
 * and errors appear in the notes and in the aside of the text section. The parent holds the
 * selection and does the opening and scoping.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { getDuplicateNameHints } from '../../shell/engineState/threads/duplicateBotNames';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { contentAside, contentNote, contentTitle, listNote } from './contentTexts';
import type { EngineHits, SearchCriteria } from './fetchEngineHits';
import { getRows, type JoinedResults, type SearchSections } from './joinResults';
import { SearchRow } from './SearchRow';
import type { SearchEntry } from './searchEntries';

interface BotScopeButtonsProps {
  bots: SearchEntry[];
  onScope: (botId: string) => void;
}

/**
 * Buttons that limit the search to a bot. They are positioned over the list, because a `listbox`
 * must not contain buttons.
 */
function BotScopeButtons({ bots, onScope }: BotScopeButtonsProps) {
  const { t } = useI18n();
  // Archived bots have no button. They are last in the list, so the other buttons stay beside
  // their bots.
  const activeBots = bots.filter(({ isArchived }) => !isArchived);
  return (
    <div className="tolva-search-insides">
      {activeBots.map(({ id, botId, title }) => (
        <button
          key={id}
          type="button"
          className="tolva-search-inside"
          aria-label={t('Искать внутри бота {value0}', { value0: title })}
          onMouseDown={preventFocusLoss}
          onClick={() => onScope(botId)}
        >
          {t('внутри')}
        </button>
      ))}
    </div>
  );
}

interface SearchResultsProps {
  sections: JoinedResults;
  engineHits: EngineHits;
  criteria: SearchCriteria;
  /**
   * Counts through the rows of all sections, not within one section.
   */
  activeIndex: number;
  /**
   * The entry that is being opened, or null. While it is set, all rows are disabled and only the
   * row with this id shows a spinner.
   */
  openingId: string | null;
  onOpen: (entry: SearchEntry) => void;
  onHover: (index: number) => void;
  onScope: (botId: string) => void;
}

/** The key creates a new element for each text, which restarts the delayed fade-in. */
const renderNote = (text: string) =>
  text && (
    <p key={text} className="tolva-search-note">
      {text}
    </p>
  );

export function SearchResults({
  sections,
  engineHits,
  criteria,
  activeIndex,
  openingId,
  onOpen,
  onHover,
  onScope,
}: SearchResultsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The name hints are computed from the whole list of bots and not from the found ones, because a
  // bot's namesake may be missing from the results.
  const allBots = useStore(engine, (state) => state.bots);
  const { query, filter } = criteria;
  const { bots, threads, content, settings, found } = sections;
  // This order must agree with the order in which the sections are rendered below. Otherwise the
  // indexes would not rise from top to bottom.
  const rows = getRows(sections);

  // A plain function and not a component. A component defined here would be a new type on each
  // render, and React would remount all its rows.
  const renderSection = (
    name: keyof SearchSections,
    title: string,
    aside: string,
    entries: SearchEntry[],
    more?: ReactNode,
  ) => {
    // `indexOf` compares by identity, so `getRows` must return the same entry objects that the
    // sections hold. If `rows` starts with 3 bots followed by 2 threads, the threads start at 3
    // and get the indexes 3 and 4. For a section without entries the 0 is never used, because
    // there is no row to number.
    const start = entries[0] ? rows.indexOf(entries[0]) : 0;
    return (
      // biome-ignore lint/a11y/useSemanticElements: a `listbox` may contain groups, but no `fieldset`
      <section data-search-section={name} role="group" aria-label={title}>
        <h3 role="presentation">
          {title} <span className="tolva-search-results__aside">{aside}</span>
        </h3>
        {entries.map((entry, at) => (
          <SearchRow
            key={entry.id}
            entry={entry}
            query={query}
            index={start + at}
            bot={allBots.find(({ id }) => id === entry.botId)}
            nameHint={getDuplicateNameHints(allBots).get(entry.botId)}
            isActive={start + at === activeIndex}
            isOpening={openingId === entry.id}
            isLocked={openingId !== null}
            digit={name === 'bots' && at < 5 ? at + 1 : undefined}
            onOpen={onOpen}
            onHover={onHover}
          />
        ))}
        {more}
      </section>
    );
  };

  // Under the other filters the text section is left out, together with its note.
  const searchesContent = ['all', 'messages', 'waiting'].includes(filter);
  // Role, tab stop and `aria-activedescendant` depend on this together, so that a list without
  // rows never points to an option that does not exist.
  const hasRows = rows.length > 0;
  // With a query the section appears even without matches, because its note tells whether the
  // search is still running, has failed or has found nothing. With an empty query it appears only
  // if it has entries.
  const hasContent = searchesContent && (content.length > 0 || query !== '');
  return (
    <div className="tolva-search-results">
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both possible roles allow a label */}
      <div
        id="tolva-search-results"
        // Without results it is not a `listbox`, because it would only contain headings and
        // notes.
        role={hasRows ? 'listbox' : 'group'}
        // The keyboard can focus the list and scroll it.
        tabIndex={hasRows ? 0 : -1}
        aria-activedescendant={hasRows ? `tolva-search-option-${activeIndex}` : undefined}
        aria-label={t('Боты, затем диалоги, затем текст')}
      >
        {bots.length > 0 &&
          renderSection('bots', t('Боты'), t('сразу · без ожидания индекса'), bots)}
        {threads.length > 0 &&
          renderSection(
            'threads',
            t('Диалоги / названия'),
            t('Основные и закреплённые первыми · без автозадач'),
            threads,
          )}
        {hasContent &&
          renderSection(
            'content',
            contentTitle(criteria),
            contentAside(criteria, engineHits, found),
            content,
            renderNote(contentNote(criteria, engineHits, found, bots.length + threads.length > 0)),
          )}
        {settings.length > 0 &&
          renderSection('settings', t('Настройки'), String(settings.length), settings)}
        {renderNote(listNote(criteria, engineHits))}
      </div>
      <BotScopeButtons bots={bots} onScope={onScope} />
    </div>
  );
}
