import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { getDuplicateNameHints } from '../../shell/engineState/threads/duplicateBotNames';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { EngineHits, Look } from './askEngine';
import { BotButtons } from './BotButtons';
import { contentAside, contentNote, contentTitle, listNote } from './contentTexts';
import type { SearchEntry } from './entries';
import { type JoinedResults, rowsOf, type SearchSections } from './joinResults';
import { SearchRow } from './SearchRow';

interface SearchResultsProps {
  sections: JoinedResults;
  engineHits: EngineHits;
  look: Look;
  activeIndex: number;
  openingId: string | null;
  onOpen: (entry: SearchEntry) => void;
  onHover: (index: number) => void;
  onScope: (botId: string) => void;
}

/** A new text is another element, so that it can wait a moment before it shows. */
const note = (text: string) =>
  text && (
    <p key={text} className="tolva-search-note">
      {text}
    </p>
  );

export function SearchResults({
  sections,
  engineHits,
  look,
  activeIndex,
  openingId,
  onOpen,
  onHover,
  onScope,
}: SearchResultsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const allBots = useStore(engine, (state) => state.bots);
  const { query, filter } = look;
  const { bots, threads, content, settings, found } = sections;
  const rows = rowsOf(sections);

  const section = (
    name: keyof SearchSections,
    title: string,
    aside: string,
    entries: SearchEntry[],
    more?: ReactNode,
  ) => {
    const start = entries[0] ? rows.indexOf(entries[0]) : 0;
    return (
      // biome-ignore lint/a11y/useSemanticElements: a list of options holds groups, no fieldsets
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
            mark={getDuplicateNameHints(allBots).get(entry.botId)}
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

  const searchesContent = ['all', 'messages', 'waiting'].includes(filter);
  const hasRows = rows.length > 0;
  const hasContent = searchesContent && (content.length > 0 || query !== '');
  return (
    <div className="tolva-search-results">
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles may have a name */}
      <div
        id="tolva-search-results"
        // A list of options without any would hold nothing but foreign texts.
        role={hasRows ? 'listbox' : 'group'}
        // A long list can be reached and walked through by itself.
        tabIndex={hasRows ? 0 : -1}
        aria-activedescendant={hasRows ? `tolva-search-option-${activeIndex}` : undefined}
        aria-label={t('Боты, затем диалоги, затем текст')}
      >
        {bots.length > 0 && section('bots', t('Боты'), t('сразу · без ожидания индекса'), bots)}
        {threads.length > 0 &&
          section(
            'threads',
            t('Диалоги / названия'),
            t('Основные и закреплённые первыми · без автозадач'),
            threads,
          )}
        {hasContent &&
          section(
            'content',
            contentTitle(look),
            contentAside(look, engineHits, found),
            content,
            note(contentNote(look, engineHits, found, bots.length + threads.length > 0)),
          )}
        {settings.length > 0 &&
          section('settings', t('Настройки'), String(settings.length), settings)}
        {note(listNote(look, engineHits))}
      </div>
      <BotButtons bots={bots} onScope={onScope} />
    </div>
  );
}
