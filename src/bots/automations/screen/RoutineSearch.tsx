/*
 * A search field without state of its own: typing goes out through onChange, and the field shows
 * the value that the parent passes back.
 */
import { Search, X } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';

interface RoutineSearchProps {
  value: string;
  onChange: (value: string) => void;
}

export function RoutineSearch({ value, onChange }: RoutineSearchProps) {
  const { t } = useI18n();
  // Used as the aria-label as well, since the placeholder disappears once there is text.
  const label = t('Поиск автоматизаций');
  return (
    <div className="auto578-search">
      <Search className="auto578-search__icon" aria-hidden="true" />
      <input
        className="text-input"
        data-search578=""
        placeholder={label}
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {value !== '' && (
        <IconButton label={t('Очистить поиск')} onClick={() => onChange('')}>
          <X size={15} aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
}
