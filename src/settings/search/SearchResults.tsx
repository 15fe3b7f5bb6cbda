import { type ReactNode, useMemo } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { SearchEntry, SearchFilter } from './entries';
import type { BotScope } from './localResults';
import { SearchRow } from './SearchRow';
import type { EngineHits, SearchSections } from './useGlobalSearch';

interface SearchResultsProps {
  sections: SearchSections;
  engineHits: EngineHits;
  query: string;
  filter: SearchFilter;
  scope: BotScope | null;
  activeIndex: number;
  openingId: string | null;
  onOpen: (entry: SearchEntry) => void;
  onHover: (index: number) => void;
  onScope: (botId: string) => void;
}

export function SearchResults({
  sections,
  engineHits,
  query,
  filter,
  scope,
  activeIndex,
  openingId,
  onOpen,
  onHover,
  onScope,
}: SearchResultsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const botById = useMemo(() => new Map(bots.map((bot) => [bot.id, bot])), [bots]);
  const { state, error, tookMs } = engineHits;
  const isTyped = query !== '';

  let next = 0;
  const section = (name: keyof SearchSections, title: string, aside: string, notes?: ReactNode) => {
    const entries = sections[name];
    const start = next;
    next += entries.length;
    if (entries.length === 0 && !notes) return null;
    return (
      <section data-search-section={name} aria-label={title}>
        <h3>
          {title} <span className="tolva-search-results__aside">{aside}</span>
        </h3>
        {entries.map((entry, at) => (
          <SearchRow
            key={entry.id}
            entry={entry}
            index={start + at}
            bot={botById.get(entry.botId)}
            isActive={start + at === activeIndex}
            isOpening={openingId === entry.id}
            isLocked={openingId !== null}
            digit={name === 'bots' && at < 5 ? at + 1 : undefined}
            onOpen={onOpen}
            onHover={onHover}
            onScope={onScope}
          />
        ))}
        {notes}
      </section>
    );
  };

  const tellContent = () => {
    if (!isTyped || filter === 'waiting') return null;
    if (state === 'loading') {
      return scope
        ? t('Ищем только внутри {value0}. Боты и диалоги остаются на виду.', { value0: scope.name })
        : t('Ищем по тексту. Боты и названия остаются выше.');
    }
    if (state === 'error') return `${error} ${t('Быстрые результаты сохранены.')}`;
    if (state !== 'ready' || sections.content.length > 0) return null;
    return scope
      ? t('Внутри этого бота совпадений в тексте нет.')
      : t('В тексте совпадений нет; боты и названия показаны выше.');
  };
  const contentTitle = () => {
    if (filter === 'waiting') return t('Ждут меня · загруженные карточки');
    if (scope) return t('Поиск по тексту внутри: {value0}', { value0: scope.name });
    return t('По тексту сообщений и памяти');
  };
  const contentAside = () => {
    if (state !== 'ready' || !isTyped) return '';
    const took = tookMs?.toLocaleString(uiLocale(), { maximumFractionDigits: 1 });
    return `${sections.content.length}${took ? t(' · {value0} мс', { value0: took }) : ''}`;
  };
  const searchesTitles = filter === 'live' || filter === 'no-cron';
  const searchesContent = ['all', 'messages', 'waiting'].includes(filter);
  const note = (text: string | null) => text && <p className="tolva-search-note">{text}</p>;
  return (
    <div
      id="tolva-search-results"
      className="tolva-search-results"
      role="listbox"
      tabIndex={-1}
      aria-label={t('Боты, затем диалоги, затем текст')}
    >
      {section('bots', t('Боты'), t('сразу · без ожидания индекса'))}
      {section(
        'threads',
        t('Диалоги / названия'),
        t('Основные и закреплённые первыми · без автозадач'),
      )}
      {searchesContent && section('content', contentTitle(), contentAside(), note(tellContent()))}
      {section('settings', t('Настройки'), String(sections.settings.length))}
      {searchesTitles &&
        isTyped &&
        state === 'loading' &&
        note(t('Ищем названия. Быстрые результаты остаются на виду.'))}
      {searchesTitles && isTyped && state === 'error' && note(error)}
      {filter === 'waiting' &&
        note(
          t(
            'Показаны только открытые карточки уже загруженных диалогов. Занятость бота — не ожидание.',
          ),
        )}
      {filter === 'settings' && note(t('Быстрый доступ к настоящим настройкам Web Shell.'))}
    </div>
  );
}
