/*
 * Reduces two phases of the engine store to one badge, which is a warning when either phase
 * reports a lost connection and a success badge otherwise.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Shows a label while the engine is not connected. */
export function ConnectionPill() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // `retrying` counts as offline for `livePhase` only.
  const isOffline = useStore(
    engine,
    ({ authPhase, livePhase }) =>
      authPhase === 'offline' || livePhase === 'offline' || livePhase === 'retrying',
  );
  return isOffline ? (
    <Pill tone="warning">{t('Не в сети')}</Pill>
  ) : (
    <Pill tone="success">{t('Подключено')}</Pill>
  );
}
