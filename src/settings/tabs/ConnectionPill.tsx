import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Whether the engine can be reached, where a page tells of the session. */
export function ConnectionPill() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isAway = useStore(
    engine,
    ({ authPhase, livePhase }) =>
      authPhase === 'offline' || livePhase === 'offline' || livePhase === 'retrying',
  );
  return isAway ? (
    <Pill tone="warning">{t('Не в сети')}</Pill>
  ) : (
    <Pill tone="success">{t('Подключено')}</Pill>
  );
}
