import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useUnsentCount } from '../session/useUnsentCount';

/** Ends this browser's session, after a question that names what is not sent yet. */
export function SignOut({ onDone }: { onDone: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run } = useAction();
  /** Null before the first press; each button that takes the place of another takes its focus. */
  const [isAsking, setIsAsking] = useState<boolean | null>(null);
  const unsent = useUnsentCount();
  const isBusy = running !== null;
  const leave = () =>
    run('leave', async () => {
      if (await engine.logout()) onDone();
    });
  return (
    <section className="account-dialog__part">
      <p>{t('Выход завершит только сессию этого браузера.')}</p>
      {isAsking ? (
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
            <Button variant="danger" disabled={isBusy} onClick={leave}>
              {isBusy && <Spinner />}
              {t('Да, выйти')}
            </Button>
            <Button autoFocus disabled={isBusy} onClick={() => setIsAsking(false)}>
              {t('Остаться')}
            </Button>
          </div>
        </>
      ) : (
        <Button autoFocus={isAsking === false} onClick={() => setIsAsking(true)}>
          {t('Выйти из аккаунта')}
        </Button>
      )}
    </section>
  );
}
