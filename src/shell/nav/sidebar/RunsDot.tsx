import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { useStore } from '../../kit/useStore';
import { routinesStatusRollup } from './routinesStatusRollup';

/** Tells beside the way to the automations that one runs or has failed. */
export function RunsDot({ engine, className }: { engine: EngineState; className: string }) {
  const { t } = useI18n();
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
