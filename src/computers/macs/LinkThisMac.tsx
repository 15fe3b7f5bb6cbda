import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';

interface LinkThisMacProps {
  /** The app has lost its key, and the Mac was linked before. */
  isAgain: boolean;
  isBusy: boolean;
  isLinking: boolean;
  onLink: (viewOnly: boolean) => Promise<unknown>;
}

/** Links the Mac once its user has read what that allows. */
export function LinkThisMac({ isAgain, isBusy, isLinking, onLink }: LinkThisMacProps) {
  const { t } = useI18n();
  const [question, setQuestion] = useState<'open' | 'closed' | null>(null);
  const [isViewOnly, setViewOnly] = useState(false);
  if (question !== 'open') {
    return (
      <Button
        variant="primary"
        autoFocus={question === 'closed'}
        disabled={isBusy}
        onClick={() => setQuestion('open')}
      >
        {isAgain ? t('Привязать Mac заново') : t('Подключить этот Mac к облаку')}
      </Button>
    );
  }
  const link = async () => {
    await onLink(isViewOnly);
    setQuestion('closed');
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
          // biome-ignore lint/a11y/noAutofocus: the keyboard goes on where the question has opened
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
        <Button variant="ghost" disabled={isBusy} onClick={() => setQuestion('closed')}>
          {t('Отмена')}
        </Button>
      </div>
    </fieldset>
  );
}
