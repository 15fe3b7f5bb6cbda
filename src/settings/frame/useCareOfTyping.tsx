/*
 * Guards the closing of a window by asking first if typed text is unsaved. The caller uses leave
 * in place of close and has to render question, or the dialog would not appear.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { watchTyping } from './watchTyping';

/** Closes a window at once, or with a question where something typed in it would be lost. */
export function useCareOfTyping(close: () => void): { leave: () => void; question: ReactNode } {
  const { t } = useI18n();
  const [isAsking, setAsking] = useState(false);
  // A ref, since a new watcher needs no render. It is filled after mounting; while it is still
  // null, leave closes at once.
  const typing = useRef<ReturnType<typeof watchTyping>>(null);
  useEffect(() => {
    const watched = watchTyping(document);
    typing.current = watched;
    // Removes the watcher's listeners from the document when the window unmounts.
    return watched.stop;
  }, []);
  const stay = () => setAsking(false);
  return {
    leave: () => (typing.current?.hasUnsaved() ? setAsking(true) : close()),
    question: isAsking && (
      <AppModal title={t('Закрыть без сохранения?')} onClose={stay}>
        <p>{t('Вы ввели в настройках то, что ещё не сохранено.')}</p>
        <footer className="dialog-actions">
          <Button variant="ghost" onClick={close}>
            {t('Закрыть без сохранения')}
          </Button>
          <Button variant="primary" onClick={stay}>
            {t('Продолжить ввод')}
          </Button>
        </footer>
      </AppModal>
    ),
  };
}
