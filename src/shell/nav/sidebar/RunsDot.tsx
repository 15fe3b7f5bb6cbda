import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { routinesStatusRollup } from './routinesStatusRollup';

/** A dot that shows that an automation is running or has failed. */
export function RunsDot({ className }: { className: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const status = useStore(engine, (state) => routinesStatusRollup(state.routines, state.runs));
  if (status !== 'active' && status !== 'error') return null;
  return (
    <span
      className={className}
      data-dot578={status}
      role="img"
      aria-label={status === 'error' ? t('Запуск не удался') : t('Идёт запуск')}
    />
  );
}
