/*
 * Ends the session in two steps: the first button only opens a question, and the red button in it
 * calls `engine.logout()`. Both answers are disabled while the logout runs. `onDone` tells the
 * parent that the session has ended and is called only when the logout reports success.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useUnsentCount } from '../session/useUnsentCount';

/** Ends this browser's session. Asks first, and mentions unsent messages. */
export function SignOut({ onDone }: { onDone: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run } = useAction();
  /**
   * Whether the confirmation is open. Null before the first click, so that no button takes the
   * focus when the dialog opens.
   */
  const [isConfirming, setIsConfirming] = useState<boolean | null>(null);
  // Mentioned only inside the confirmation and only above zero, so with 0 unsent messages the
  // question stands alone.
  const unsent = useUnsentCount();
  const isBusy = running !== null;
  const signOut = () =>
    run('leave', async () => {
      // A falsy result leaves the confirmation open and does not tell the parent that anything has
      // ended.
      if (await engine.logout()) onDone();
    });
  // The two branches replace each other, which removes the button that had the focus. Opening the
  // question therefore focuses the harmless answer, and going back sets `isConfirming` to false,
  // so the first button takes the focus when it is mounted again.
  return (
    <section className="account-dialog__part">
      <p>{t('Выход завершит только сессию этого браузера.')}</p>
      {isConfirming ? (
        <>
          <strong>{t('Завершить эту сессию?')}</strong>
          {unsent > 0 && (
            <p role="status">
              {t(
                'Ещё не отправлено: {value0}. Эти сообщения останутся на устройстве и уйдут, когда вы снова войдёте.',
                {
                  value0: unsent,
                },
              )}
            </p>
          )}
          <div className="account-dialog__actions">
            <Button variant="danger" disabled={isBusy} onClick={signOut}>
              {isBusy && <Spinner />}
              {t('Да, выйти')}
            </Button>
            <Button autoFocus disabled={isBusy} onClick={() => setIsConfirming(false)}>
              {t('Остаться')}
            </Button>
          </div>
        </>
      ) : (
        <Button autoFocus={isConfirming === false} onClick={() => setIsConfirming(true)}>
          {t('Выйти из аккаунта')}
        </Button>
      )}
    </section>
  );
}
