/*
 * Draws the bar of the live screen from two sources: the state of the screen connection, which
 * changes with the user's actions, and the computer's record. Both go into one badge, whose tone
 * also colours the bar. The buttons act on the screen object directly, except for disconnecting,
 * which asks first and is then left to the parent.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { StatusChip } from '../shared/ComputerStatusPill';
import type { ComputerRecord } from '../shared/computerRecord';
import type { StatusBadge } from '../shared/computerStatus';
import type { ComputerScreen, ComputerScreenState } from './createComputerScreen';

/**
 * The first match wins, so the order is the priority. A request for help is hidden while the user
 * is in control or the screen is paused, but it shows during "connecting". Only when nothing else
 * applies is the bot said to be working.
 */
function getStateBadge(
  { phase }: ComputerScreenState,
  { screenMode }: ComputerRecord,
): StatusBadge {
  if (phase === 'controlled') return { text: translate('Ты управляешь'), tone: 'blue' };
  if (phase === 'paused') return { text: translate('На паузе'), tone: 'grey' };
  if (screenMode === 'HANDOVER_REQUESTED') {
    return { text: translate('Нужна твоя помощь'), tone: 'orange' };
  }
  if (phase === 'connecting') return { text: translate('Подключаемся к экрану…'), tone: 'orange' };
  return { text: translate('Бот работает'), tone: 'green', pulse: true };
}

interface BarProps {
  screen: ComputerScreen;
  computer: ComputerRecord;
  onDisconnect: () => Promise<void>;
}

/** Shows who controls the computer, with buttons to take over, reconnect and disconnect. */
export function ComputerScreenBar({ screen, computer, onDisconnect }: BarProps) {
  const { t } = useI18n();
  // Has three states: undefined before the first question, true while it is asked, and false once
  // it is over. Only false gives the disconnect button the focus, so the bar doesn't grab it on
  // first display, yet the focus returns there after the question.
  const [isConfirming, setIsConfirming] = useState<boolean>();
  const state = useStore(screen, (now) => now);
  // While `isBusy`, every button is disabled except the one that cancels the question.
  const { phase, isBusy } = state;
  const chip = getStateBadge(state, computer);
  // Ends the question whether or not disconnecting worked, which brings the first button back for
  // another try.
  const disconnect = () => onDisconnect().finally(() => setIsConfirming(false));
  return (
    <div
      className={`t21-bar t21-bar--${chip.tone}`}
      aria-live="polite"
      data-t21-banner=""
      data-t21-livebar-seq54=""
    >
      <StatusChip {...chip} />
      <div className="t21-bar__buttons">
        {phase === 'controlled' ? (
          <Button
            size="sm"
            variant="primary"
            disabled={isBusy}
            onClick={() => screen.release('watching')}
          >
            {t('Вернуть боту')}
          </Button>
        ) : (
          <Button
            size="sm"
            variant="primary"
            disabled={isBusy || !computer.humanTakeover}
            onClick={screen.takeOver}
          >
            {t('Перехватить')}
          </Button>
        )}
        <Button size="sm" disabled={isBusy} onClick={screen.reconnect}>
          {t('Переподключить')}
        </Button>
        {isConfirming ? (
          <fieldset className="t21-bar__buttons" aria-label={t('Отключить')}>
            <Button size="sm" variant="danger" disabled={isBusy} onClick={disconnect}>
              {t('Да, отключить')}
            </Button>
            <Button size="sm" autoFocus onClick={() => setIsConfirming(false)}>
              {t('Отмена')}
            </Button>
          </fieldset>
        ) : (
          <Button
            size="sm"
            autoFocus={isConfirming === false}
            disabled={isBusy}
            onClick={() => setIsConfirming(true)}
          >
            {t('Отключить')}
          </Button>
        )}
      </div>
    </div>
  );
}
