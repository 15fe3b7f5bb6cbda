/*
 * Asks for consent before this Mac is linked. One button opens a question with a view-only
 * checkbox, and confirming passes the choice to onLink. Only the open or closed question and the
 * checkbox are kept here; the linking and the busy flags belong to the caller.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';

interface LinkThisMacProps {
  /** Whether the Mac was linked before, but the desktop app has lost its key. */
  isRelink: boolean;
  isBusy: boolean;
  /**
   * Only adds the spinner; isBusy is what disables the controls.
   */
  isLinking: boolean;
  onLink: (viewOnly: boolean) => Promise<unknown>;
}

/** Links this Mac after the user has confirmed what bots may then do. */
export function LinkThisMac({ isRelink, isBusy, isLinking, onLink }: LinkThisMacProps) {
  const { t } = useI18n();
  // Null means that the question was never opened, so the button does not take the focus when the
  // page appears. After 'closed' it does, because the control that had the focus is gone.
  const [confirmation, setConfirmation] = useState<'open' | 'closed' | null>(null);
  // Kept outside the question, so a ticked box is still ticked after a cancel and a second
  // opening.
  const [isViewOnly, setViewOnly] = useState(false);
  if (confirmation !== 'open') {
    return (
      <Button
        variant="primary"
        autoFocus={confirmation === 'closed'}
        disabled={isBusy}
        onClick={() => setConfirmation('open')}
      >
        {isRelink ? t('Привязать Mac заново') : t('Подключить этот Mac к облаку')}
      </Button>
    );
  }
  // The question stays on screen, with its spinner, until onLink resolves. If the promise rejects,
  // it stays open.
  const link = async () => {
    await onLink(isViewOnly);
    setConfirmation('closed');
  };
  return (
    <fieldset className="mac-r17__confirm" aria-label={t('Подтвердите подключение этого Mac')}>
      <p>
        {t(
          'Облачный бот сразу сможет видеть экран и управлять этим Mac — в пределах прав macOS. Остановить можно в 1 клик: «Пауза / Стоп» здесь или в баннере.',
        )}
      </p>
      <label className="mac-r17__choice">
        <input
          type="checkbox"
          // biome-ignore lint/a11y/noAutofocus: this question replaces the button that had the focus
          autoFocus
          checked={isViewOnly}
          disabled={isBusy}
          onChange={({ target }) => setViewOnly(target.checked)}
        />
        {t('Только просмотр (без управления)')}
      </label>
      <div className="mac-r17__actions">
        <Button variant="primary" disabled={isBusy} onClick={link}>
          {isLinking && <Spinner />}
          {t('Подключить')}
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={() => setConfirmation('closed')}>
          {t('Отмена')}
        </Button>
      </div>
    </fieldset>
  );
}
