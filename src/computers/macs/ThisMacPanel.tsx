/*
 * Renders one of three views for this Mac. Without an adapter from useThisMac it shows a fixed
 * message, without a state it shows a waiting line, and otherwise it shows the full panel.
 * macPanelState turns the state into a phase, and that phase picks LinkedMac or LinkThisMac. Both
 * get their actions from the single object that useThisMac returns, so one running operation and
 * one error serve the whole panel.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { LinkedMac } from './LinkedMac';
import { LinkThisMac } from './LinkThisMac';
import { macPanelState } from './macStates';
import { useThisMac } from './useThisMac';
import './macs.css';

/** The panel for the Mac that shows this page: link it, or control what bots may do. */
export function ThisMacPanel({ onChanged }: { onChanged?: () => void }) {
  const { t } = useI18n();
  const mac = useThisMac(onChanged);
  const { adapter, state, running, error } = mac;
  // This hook has to stay above the early returns, because React needs the same hooks in the same
  // order on each render. The tabIndex of -1 on the panel lets code focus it without adding a tab
  // stop.
  const panel = useFocusAfterBusy(running !== null);
  if (!adapter) {
    return (
      <p data-mac-local-r17="no-bridge">
        {t('Эта сборка Tolva.app ещё не умеет подключать Mac к Tolva. Обновите приложение.')}
      </p>
    );
  }
  if (!state) {
    return (
      <p className="mac-r17__wait" role="status" data-mac-local-r17="loading">
        <Spinner />
        {t('Проверяем этот Mac…')}
      </p>
    );
  }
  const phase = macPanelState(state);
  // Both phases mean a link exists. Any other phase, "rebind" included, leads to the link form.
  const isLinked = phase === 'ready' || phase === 'paused';
  return (
    <div ref={panel} className="mac-r17__local" tabIndex={-1} data-mac-local-r17={phase}>
      <h4>{t('Этот Mac')}</h4>
      {phase === 'rebind' && (
        <div className="mac-r17__alert" role="alert">
          <strong>{t('Этот Mac нужно привязать заново')}</strong>
          <p>
            {t(
              'macOS не смогла расшифровать ключ подключения из Связки ключей (например, после обновления или смены подписи). Мост остановлен, ошибки не будут повторяться в фоне.',
            )}
          </p>
        </div>
      )}
      {isLinked ? (
        <LinkedMac mac={mac} state={state} />
      ) : (
        <LinkThisMac
          isRelink={phase === 'rebind'}
          isBusy={running !== null}
          isLinking={running === 'enroll'}
          onLink={mac.link}
        />
      )}
      {error && <p role="alert">{error}</p>}
    </div>
  );
}
