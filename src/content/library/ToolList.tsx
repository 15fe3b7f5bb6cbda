/*
 * Shows the saved tools with a search field and a switch between active and archived ones. Search
 * text and switch live in the library view, so they survive a visit to the other tab. Each change
 * there renders the list again, filters the tools through queryTools and gives every match a row,
 * or explains why there is none.
 */
import { Archive, Search, Wrench } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { autofillOffField, autofillOffForm } from '../forms/autofillFields';
import type { LibraryView } from './libraryView';
import { ToolRow } from './ToolRow';
import { queryTools } from './toolRules';

const searchForm = { role: 'search', ...autofillOffForm };

/**
 * The order of the checks matters: the archive has its own text, and the invitation to start with
 * a template appears only if the account has no tools at all, archived ones included.
 */
function NoTools({ library }: { library: LibraryView }) {
  const { t } = useI18n();
  // Reads the state without subscribing. That is enough because ToolList subscribes to the whole
  // state and renders this component again with it.
  const { tools, isArchive } = library.view.get();
  if (isArchive) return <p className="canvas-seq78__muted">{t('Архив пуст.')}</p>;
  if (tools.length > 0) return <p className="canvas-seq78__muted">{t('Ничего не нашлось.')}</p>;
  return (
    <div className="canvas-seq78__empty">
      <Wrench aria-hidden />
      <p>
        {t(
          'Здесь будут ваши инструменты. Откройте приложение в Canvas и нажмите «Сохранить в „Мои инструменты“» — или начните с шаблона.',
        )}
      </p>
      <Button variant="primary" onClick={() => library.view.set({ tab: 'templates' })}>
        {t('Шаблоны')}
      </Button>
    </div>
  );
}

export function ToolList({ library }: { library: LibraryView }) {
  const { t } = useI18n();
  const { view } = library;
  const { tools, search, isArchive } = useStore(view, (state) => state);
  // Yields only tools on the chosen side of the archive switch. The count on the switch ignores
  // the search: with five tools, two of them archived, it shows 2 whatever is typed.
  const found = queryTools(tools, search, isArchive);
  const label = t('Поиск по инструментам');
  // Filtering happens on every keystroke, so submitting has nothing to do and is cancelled;
  // otherwise Enter would reload the page. The archive switch also clears both form ids, or a
  // rename or data form left open would reappear on returning to the active tools.
  return (
    <div data-library-tools-seq78="">
      <form
        className="canvas-seq78__searchrow"
        onSubmit={(event) => event.preventDefault()}
        {...searchForm}
      >
        <span className="canvas-seq78__search">
          <Search aria-hidden />
          <input
            {...autofillOffField('tolva-tool-search')}
            className="text-input canvas-seq78__input"
            placeholder={label}
            aria-label={label}
            value={search}
            onChange={(event) => view.set({ search: event.target.value })}
            data-library-search-seq78=""
          />
        </span>
        <Button
          className="canvas-seq78__btn"
          variant={isArchive ? 'secondary' : 'ghost'}
          aria-pressed={isArchive}
          onClick={() => view.set({ isArchive: !isArchive, renamedId: null, dataId: null })}
          data-library-archived-seq78=""
        >
          <Archive aria-hidden />
          {t('Архив')} · {tools.filter((tool) => tool.archived).length}
        </Button>
      </form>
      {found.length === 0 ? (
        <NoTools library={library} />
      ) : (
        <ul className="canvas-seq78__tools">
          {found.map((tool) => (
            <ToolRow key={tool.id} tool={tool} library={library} />
          ))}
        </ul>
      )}
    </div>
  );
}
