/*
 * Draws the two buttons that choose between simple and advanced navigation. The pressed button is
 * taken from the navigation store and a click just calls onModeChange, so the highlight moves when
 * the store changes.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import type { NavigationMode } from '../../screens/preferences';
import { useWorkspace } from '../../screens/useWorkspace';
import './ModeSwitch.css';

interface ModeSwitchProps {
  place: 'sidebar' | 'drawer';
}

export function ModeSwitch({ place }: ModeSwitchProps) {
  const { t } = useI18n();
  const { navigation, callbacks } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  // Called as a function, not used as a component, so both buttons share the mode read above.
  // Clicking the active button reports the same value again.
  const choice = (value: NavigationMode, label: string) => (
    <button
      type="button"
      className={mode === value ? 'is-active' : undefined}
      aria-pressed={mode === value}
      onClick={() => callbacks.onModeChange(value)}
    >
      {label}
    </button>
  );
  // The place affects the styling hooks alone. An empty string writes the data attribute, and
  // undefined leaves it out.
  const isDrawer = place === 'drawer';
  return (
    <fieldset
      className={isDrawer ? 'shell-mode-switch drawer-mode-r12' : 'shell-mode-switch'}
      data-drawer-mode-r12={isDrawer ? '' : undefined}
      aria-label={t('Режим навигации')}
    >
      {choice('simple', t('mv4.view_simple'))}
      {choice('advanced', t('mv4.view_advanced'))}
    </fieldset>
  );
}
