/*
 * Keeps a strip on screen while this Mac is enrolled and viewing or control is enabled. A pause
 * does not hide it but changes its text and turns the stop button into one that resumes. A press
 * goes to the bridge adapter, after which the state is read again.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { getBridgeAdapter } from './macBridgeAdapter';
import { useMacBridgeState } from './useMacBridgeState';
import './macs.css';

/** A permanent banner while bots may use this Mac, with a stop button. */
export function MacBridgeBanner() {
  const { t } = useI18n();
  const { state, refresh } = useMacBridgeState();
  const { running, run } = useAction();
  const strip = useFocusAfterBusy(running !== null);
  const adapter = getBridgeAdapter();
  // Must stay below the hooks, since React needs the same hooks in the same order on each render.
  if (!adapter || !state?.enrolled || !(state.viewEnabled || state.controlEnabled)) return null;
  const { paused, viewEnabled, controlEnabled } = state;
  // A disabled permission leaves false in the array, and the filter drops it. With viewing alone
  // the result is one phrase without ' + '.
  const value0 = [
    viewEnabled && t('просмотр экрана'),
    controlEnabled && t('управление мышью и клавиатурой'),
  ]
    .filter(Boolean)
    .join(' + ');
  const togglePause = () =>
    run('press', async () => {
      // The state is read again even if the call fails, so the strip does not rely on the press
      // having worked. The error still reaches run.
      try {
        await (paused ? adapter.resume() : adapter.killSwitch());
      } finally {
        await refresh();
      }
    });
  return (
    <div
      ref={strip}
      className={`mac-r17-banner ${paused ? 'is-paused' : ''}`.trim()}
      role="status"
      tabIndex={-1}
      data-mac-banner-r17={paused ? 'paused' : 'active'}
    >
      <span className={`mac-r17__dot is-${paused ? 'paused' : 'online'}`} />
      <span>
        {paused
          ? t('Удалённый доступ к Mac на паузе ({value0}).', { value0 })
          : t('Облачный бот может использовать этот Mac: {value0}.', { value0 })}
      </span>
      <Button
        size="sm"
        variant={paused ? 'secondary' : 'danger'}
        disabled={running !== null}
        onClick={togglePause}
      >
        {running && <Spinner />}
        {paused ? t('Возобновить') : t('Пауза / Стоп')}
      </Button>
    </div>
  );
}
