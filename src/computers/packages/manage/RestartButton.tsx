/*
 * Restarts the computer and reports the outcome in the line below the button. A managed computer
 * restarts at the first press; any other opens a confirmation whose button calls the same restart
 * function. An error takes precedence over the success text, and that over the idle text.
 */
import { RotateCw } from 'lucide-react';
import { useRef, useState } from 'react';
import { EngineError } from '../../../engine/errors';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { type ComputerRecord, computerRowTitle } from '../../shared/computerRecord';
import { restartSafely } from '../packagesApi';

/**
 * A function, so the text is looked up at each use and not once at import. The restore dialog
 * shows it for status 409 too.
 */
export const screenInUseText = () =>
  translate('Сейчас экраном управляешь ты — верни управление боту и попробуй ещё раз.');

function formatRestartError(failure: unknown): string {
  // A failure of another class gets an empty code and status 0, which leads to the general
  // message.
  const { code, status } = failure instanceof EngineError ? failure : { code: '', status: 0 };
  if (code === 'restart_not_allowed') {
    return translate('Этому пользователю нельзя перезапускать сервер. Разреши это через sudo.');
  }
  return status === 409
    ? screenInUseText()
    : translate('Не получилось перезапустить. Попробуй ещё раз.');
}

/**
 * Restarts a computer. The user's own servers need a confirmation, because other programs run on
 * them too.
 */
export function RestartButton({ computer }: { computer: ComputerRecord }) {
  const { t } = useI18n();
  const { managed } = computer;
  const [isDone, setDone] = useState(false);
  const [isConfirming, setConfirming] = useState(false);
  const { running, run, error } = useAction(formatRestartError);

  const frame = useFocusAfterBusy(running !== null);
  const button = useRef<HTMLButtonElement>(null);

  function closeConfirmation(): void {
    // Focus moves first, while the button is still enabled and the pressed one still exists. Once
    // the restart runs, the main button is disabled and could not take focus.
    button.current?.focus();
    setConfirming(false);
  }

  async function restart(): Promise<void> {
    closeConfirmation();
    // Clears the success text of an earlier restart, which would otherwise stay visible during
    // this one and after a cancelled error.
    setDone(false);
    if (await run('restart', () => restartSafely(computer))) setDone(true);
  }

  const idleText = managed
    ? t('Входы на сайты и открытые вкладки сохранятся.')
    : t('Перезапустится весь сервер «{value0}», вместе с другими программами на нём.', {
        value0: computerRowTitle(computer),
      });
  const doneText = managed
    ? t('Перезапускаем. Входы на сайты сохранены; экран вернётся через ~15 секунд.')
    : t('Перезапускаем. Сервер вернётся через минуту-две.');
  return (
    <div ref={frame} tabIndex={-1} className="manage-remedy">
      <Button
        ref={button}
        disabled={running !== null}
        aria-expanded={managed ? undefined : isConfirming}
        onClick={managed ? restart : () => setConfirming(true)}
      >
        {running ? <Spinner /> : <RotateCw aria-hidden="true" />}
        {managed ? t('Перезапустить без потери входов') : t('Перезапустить сервер')}
      </Button>
      <small role="status">{error ?? (isDone ? doneText : idleText)}</small>
      {isConfirming && (
        <div className="t21-actions">
          <Button size="sm" variant="danger" onClick={restart}>
            {t('Да, перезапустить')}
          </Button>
          <Button size="sm" variant="ghost" autoFocus onClick={closeConfirmation}>
            {t('Отмена')}
          </Button>
        </div>
      )}
    </div>
  );
}
