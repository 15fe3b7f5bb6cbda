/*
 * Renders the two-button choice of the view mode from its props alone. The parent owns the mode: a
 * click only reports the wanted value, and the pressed button changes when the parent passes a new
 * mode.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import type { NavigationMode } from '../../root/preferences';
import './ViewRow.css';

interface ViewRowProps {
  mode: NavigationMode;
  onModeChange: (mode: NavigationMode) => void;
  place: 'sidebar' | 'home';
}

export function ViewRow({ mode, onModeChange, place }: ViewRowProps) {
  const { t } = useI18n();
  // Both aria-pressed values derive from this one boolean, so they are always opposite.
  const isAdvanced = mode === 'advanced';
  return (
    <fieldset
      className="r18-viewrow"
      aria-label={t('Режим навигации')}
      data-r18-sb-view={place === 'sidebar' ? '' : undefined}
      data-r18-home-view={place === 'home' ? '' : undefined}
    >
      <span>{t('mv4.view')}</span>
      <span className="r18-viewrow__choice">
        <button type="button" aria-pressed={!isAdvanced} onClick={() => onModeChange('simple')}>
          {t('mv4.view_simple')}
        </button>
        <button type="button" aria-pressed={isAdvanced} onClick={() => onModeChange('advanced')}>
          {t('mv4.view_advanced')}
        </button>
      </span>
    </fieldset>
  );
}
