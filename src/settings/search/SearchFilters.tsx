/*
 * Renders a toggle button for each of `SEARCH_FILTERS` and marks the one whose id equals `filter`
 * as pressed. The parent holds the choice: a click only reports the id through `onFilter`, and the
 * pressed state changes when the new `filter` comes back.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { SEARCH_FILTERS, type SearchFilter } from './searchEntries';

interface SearchFiltersProps {
  filter: SearchFilter;
  onFilter: (filter: SearchFilter) => void;
}

export function SearchFilters({ filter, onFilter }: SearchFiltersProps) {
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
