/*
 * Draws a small status chip from the state of the desktop bridge. The status is reduced to one
 * chip state, and that state decides the label, the style, the spinner and whether a pause button
 * appears. A click on the label opens the settings, while a click on the pause button goes through
 * the shared bridge actions.
 */
import { Pause, Play } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { pauseOrResume } from './bridgeActions';
import { bridgeChipLabel, bridgeChipState } from './bridgeStatus';
import { useDesktopBridge } from './useDesktopBridge';
import './BridgeHeaderChip.css';

/**
 * Shows whether bots can reach this computer through the bridge (the connection of the desktop
 * app), with a button that pauses all access.
 */
export function BridgeHeaderChip({ onOpenSettings }: { onOpenSettings: () => void }) {
  const { t } = useI18n();
  const hook = useDesktopBridge();
  const state = hook.status && bridgeChipState(hook.status);
  // Without a status or a chip state the header shows nothing. This return has to stay below the
  // hooks, which React needs in the same order on each render.
  if (!state) return null;
  const label = bridgeChipLabel(state);
  // During a transition the spinner replaces the dot and the pause button is left out, so access
  // cannot be toggled from here halfway through.
  const isMoving = state === 'switching' || state === 'connecting';
  const isPaused = state === 'paused';
  // The icon stands for what a click will do, not for the current state: Play while paused.
  const PauseIcon = isPaused ? Play : Pause;
  const toggle = async () => {
    const ms = await pauseOrResume(hook, isPaused);
    // Leaves the rounded result on the root element as data-ub19f-pause-ms, so 123.6 becomes
    // "124".
    document.documentElement.dataset.ub19fPauseMs = String(Math.round(ms));
  };
  return (
    <span className={`ub19f-head ub19f-head--${state}`} data-ub19f-head={state}>
      <button
        type="button"
        className="ub19f-head__state"
        title={t('Мост Tolva Cloud · открыть настройки')}
        aria-label={`${t('Мост Tolva Cloud')}: ${label}`}
        onClick={onOpenSettings}
      >
        {isMoving ? <Spinner /> : <i className="ub19f-dot" />}
        <span className="ub19f-head__label">{label}</span>
      </button>
      {!isMoving && (
        <button
          type="button"
          aria-pressed={isPaused}
          aria-label={
            isPaused ? t('Продолжить работу моста') : t('Пауза: остановить экран и действия ботов')
          }
          title={isPaused ? t('Продолжить') : t('r20a.pause')}
          data-ub19f-head-pause=""
          onClick={toggle}
        >
          <i className="ub19f-dot" />
          <PauseIcon aria-hidden="true" />
          <span className="ub19f-head__label">{isPaused ? t('Продолжить') : t('r20a.pause')}</span>
        </button>
      )}
    </span>
  );
}
