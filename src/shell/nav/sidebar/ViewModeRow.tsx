/*
 * Offers the choice between the simple and the advanced view as two toggle buttons. The current
 * mode comes from the navigation store and a click goes to onModeChange, so the buttons hold no
 * state and show a new mode once the store has it.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import './ViewModeRow.css';

interface ViewModeRowProps {
  place: 'sidebar' | 'home';
}

export function ViewModeRow({ place }: ViewModeRowProps) {
  const { t } = useI18n();
  const { navigation, callbacks } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  // Any mode other than 'advanced' marks the simple button as pressed, so exactly one of the two
  // is pressed.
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
        <button
          type="button"
          aria-pressed={!isAdvanced}
          onClick={() => callbacks.onModeChange('simple')}
        >
          {t('mv4.view_simple')}
        </button>
        <button
          type="button"
          aria-pressed={isAdvanced}
          onClick={() => callbacks.onModeChange('advanced')}
        >
          {t('mv4.view_advanced')}
        </button>
      </span>
    </fieldset>
  );
}
