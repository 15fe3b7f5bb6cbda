/*
 * Renders the text input of the search and, while `scope` is set, a line below it that names the
 * bot and offers to lift the limit. It keeps no search state of its own: typed text leaves through
 * `onType` and comes back as `criteria.query`. The input is a combobox tied to the element with
 * the id `tolva-search-results`, which SearchResults renders.
 */
import { Search, X } from 'lucide-react';
import { type RefObject, useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { SearchCriteria } from './fetchEngineHits';

/** Not translated, because keyboards of all languages have this label. */
const escapeKey = 'Esc';

interface SearchFieldProps {
  criteria: SearchCriteria;
  input: RefObject<HTMLInputElement | null>;
  /**
   * Must equal the id that SearchRow gives to its option, such as `tolva-search-option-3`.
   * Otherwise assistive technology can't tell which row is active while the focus is in the input.
   */
  activeId: string | undefined;
  onType: (query: string) => void;
  onLeaveBot: () => void;
}

export function SearchField({ criteria, input, activeId, onType, onLeaveBot }: SearchFieldProps) {
  const { t } = useI18n();
  // Ties the hidden label to the input. A generated id stays unique even if the field is rendered
  // twice.
  const id = useId();
  const { query, scope } = criteria;
  return (
    <>
      <div className="tolva-search-input">
        <Search aria-hidden="true" />
        <label className="visually-hidden" htmlFor={id}>
          {scope
            ? t('Искать внутри бота {value0}', { value0: scope.name })
            : t('Сначала найти бота, потом искать текст')}
        </label>
        <input
          ref={input}
          id={id}
          role="combobox"
          aria-expanded="true"
          aria-controls="tolva-search-results"
          aria-activedescendant={activeId}
          autoComplete="off"
          spellCheck={false}
          placeholder={
            scope
              ? t('Текст у бота {value0}…', { value0: scope.name })
              : t('Сначала бот, потом текст…')
          }
          value={query}
          onChange={(event) => onType(event.target.value)}
        />
        <kbd>{escapeKey}</kbd>
      </div>
      {scope && (
        <p className="tolva-search-scope" data-testid="scoped-bot">
          {t('В боте:')} <strong>{scope.name}</strong>
          <button
            type="button"
            aria-label={t('Убрать ограничение ботом {value0}', { value0: scope.name })}
            onClick={onLeaveBot}
          >
            <X size={14} aria-hidden="true" />
          </button>
          <small>{t('диалоги · сообщения · память · без автозадач')}</small>
        </p>
      )}
    </>
  );
}
