import { Search, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { getLibrary } from '../../engine/endpoints/library';
import { engineErrorText } from '../../engine/errorTexts';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { SEARCH_FILTERS, type SearchEntry, type SearchFilter } from './entries';
import type { BotScope } from './localResults';
import { openEntry } from './openEntry';
import { SearchResults } from './SearchResults';
import { SearchStatus } from './SearchStatus';
import { setBotFilesIndex } from './settingsIndex';
import { useResults } from './useGlobalSearch';
import './GlobalSearch.css';

/** As they are printed on keyboards of every language. */
const keys = { escape: 'Esc', enter: 'Enter', tab: 'Tab' };

interface GlobalSearchModalProps {
  onClose: () => void;
  /** Resolves to whether the entry could be opened. */
  onSelect: (entry: SearchEntry) => Promise<boolean>;
  onOpenSetting: (tab: string) => void;
}

/** The files of the selected bot join the results as soon as the engine has told them. */
function useBotFiles(engine: EngineState): void {
  const botId = useStore(engine, (state) => state.selection?.botId);
  useEffect(() => {
    if (!botId) return;
    let isWanted = true;
    getLibrary(engine.api, botId).then(
      ({ files, folderFiles }) => {
        if (!isWanted) return;
        const named = [...files, ...folderFiles].map(({ id, name, path = '' }) => ({
          id,
          name: name || path.split('/').at(-1) || path,
          path,
        }));
        setBotFilesIndex(botId, named);
      },
      // Without them the search finds everything else.
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [engine, botId]);
}

export function GlobalSearchModal({ onClose, onSelect, onOpenSetting }: GlobalSearchModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const input = useRef<HTMLInputElement>(null);
  const inputId = useId();
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<SearchFilter>('all');
  const [scope, setScope] = useState<BotScope | null>(null);
  const [active, setActive] = useState(0);
  const [openingId, setOpeningId] = useState<string | null>(null);
  const [openError, setOpenError] = useState('');
  useBotFiles(engine);
  const { engineHits, sections } = useResults(engine, query, filter, scope);
  const rows = [...sections.bots, ...sections.threads, ...sections.content, ...sections.settings];
  const activeIndex = Math.min(active, Math.max(0, rows.length - 1));

  useEffect(() => input.current?.focus(), []);
  useEffect(() => {
    document
      .getElementById(`tolva-search-option-${activeIndex}`)
      ?.scrollIntoView({ block: 'nearest' });
  }, [activeIndex]);

  const look = (next: { query?: string; filter?: SearchFilter; scope?: BotScope | null }) => {
    if (next.query !== undefined) setQuery(next.query);
    if (next.filter) setFilter(next.filter);
    if (next.scope !== undefined) setScope(next.scope);
    setActive(0);
    setOpenError('');
  };
  const focusInput = (isSelecting = false) =>
    requestAnimationFrame(() => {
      input.current?.focus();
      if (isSelecting) input.current?.select();
    });
  const enterBot = (botId: string) => {
    const bot = engine.get().bots.find(({ id }) => id === botId);
    if (!bot) return;
    look({ scope: { id: bot.id, name: bot.name }, filter: 'all' });
    focusInput(true);
  };
  const leaveBot = () => {
    look({ scope: null, filter: 'all' });
    focusInput();
  };

  const open = async (entry: SearchEntry) => {
    if (openingId) return;
    setOpenError('');
    const { command590 } = entry;
    if (command590) {
      onClose();
      setTimeout(() => window.dispatchEvent(new CustomEvent(command590)));
      return;
    }
    if (entry.type === 'setting') return onOpenSetting(entry.settingTab ?? 'general');
    setOpeningId(entry.id);
    try {
      if (await onSelect(entry)) return onClose();
      setOpenError(
        t(
          'Не удалось открыть результат. Обновите список ботов и попробуйте ещё раз; запрос сохранён.',
        ),
      );
    } catch (error) {
      setOpenError(engineErrorText(error));
    } finally {
      setOpeningId(null);
    }
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const take = (action: () => unknown) => {
      event.preventDefault();
      action();
    };
    const row = rows[activeIndex];
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape' && scope) return take(leaveBot);
    if ((event.metaKey || event.ctrlKey) && /^[1-5]$/.test(event.key)) {
      const bot = sections.bots[Number(event.key) - 1];
      if (bot) take(() => open(bot));
      return;
    }
    const isInInput = event.target === input.current;
    if (event.key === 'Tab' && !event.shiftKey && isInInput && row?.type === 'bot') {
      return take(() => enterBot(row.botId));
    }
    if (isInInput && event.key === 'Backspace' && scope && query === '') return take(leaveBot);
    if (isInInput && event.key === 'Enter' && row) return take(() => open(row));
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step && rows.length > 0) {
      take(() => setActive((activeIndex + step + rows.length) % rows.length));
    }
  };

  return (
    <AppModal
      title={t('Поиск')}
      className="tolva-search-modal tolva-search-modal--bot-first"
      onClose={onClose}
      onKeyDown={onKeyDown}
    >
      <div className="tolva-search-input">
        <Search aria-hidden="true" />
        <label className="visually-hidden" htmlFor={inputId}>
          {scope
            ? t('Искать внутри бота {value0}', { value0: scope.name })
            : t('Сначала найти бота, потом искать текст')}
        </label>
        <input
          ref={input}
          id={inputId}
          role="combobox"
          aria-expanded="true"
          aria-controls="tolva-search-results"
          aria-activedescendant={rows.length > 0 ? `tolva-search-option-${activeIndex}` : undefined}
          autoComplete="off"
          spellCheck={false}
          placeholder={
            scope
              ? t('Текст внутри {value0}…', { value0: scope.name })
              : t('Сначала бот, потом текст…')
          }
          value={query}
          onChange={(event) => look({ query: event.target.value })}
        />
        <kbd>{keys.escape}</kbd>
      </div>
      {scope && (
        <p className="tolva-search-scope" data-testid="scoped-bot">
          {t('В боте:')} <strong>{scope.name}</strong>
          <button
            type="button"
            aria-label={t('Убрать ограничение ботом {value0}', { value0: scope.name })}
            onClick={leaveBot}
          >
            <X size={14} aria-hidden="true" />
          </button>
          <small>{t('диалоги · сообщения · память · без автозадач')}</small>
        </p>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a legend and its own box */}
      <div className="tolva-search-filters" role="group" aria-label={t('Фильтры поиска')}>
        {SEARCH_FILTERS.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-pressed={filter === id}
            onClick={() =>
              look({
                filter: id,
                ...(['bots', 'waiting', 'settings'].includes(id) && { scope: null }),
              })
            }
          >
            {t(label)}
          </button>
        ))}
      </div>
      <SearchStatus scope={scope} />
      <SearchResults
        {...{ sections, engineHits, query, filter, scope, activeIndex, openingId }}
        onOpen={open}
        onHover={setActive}
        onScope={enterBot}
      />
      {rows.length === 0 && engineHits.state !== 'loading' && (
        <div className="tolva-search-empty">
          <strong>{t('Совпадений пока нет')}</strong>
          <p>
            {scope
              ? t('Измените текст или снимите ограничение ботом.')
              : t(
                  'Попробуйте имя или роль бота кириллицей или латиницей. Текст ищется отдельно ниже.',
                )}
          </p>
          <Button size="sm" onClick={() => look({ query: '', scope: null, filter: 'all' })}>
            {t('Сбросить поиск')}
          </Button>
        </div>
      )}
      {openError && (
        <p className="form-error" role="alert">
          {openError}
        </p>
      )}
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
        <span>{t('⌘1–5 · быстрый выбор бота')}</span>
      </footer>
    </AppModal>
  );
}

/** One box that finds bots, then threads, then words in messages and notes. */
export function GlobalSearch({ onClose }: { onClose: () => void }) {
  const { engine, ways } = useWorkspace();
  return (
    <GlobalSearchModal
      onClose={onClose}
      onSelect={(entry) => openEntry(engine, entry)}
      onOpenSetting={(tab) => {
        onClose();
        ways.onOpenSettings(tab);
      }}
    />
  );
}
