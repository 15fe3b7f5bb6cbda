import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { watchFormInput } from './watchFormInput';

/** Closes a window, but asks for confirmation first if a form contains unsaved input. */
export function useUnsavedInputGuard(close: () => void): {
  requestClose: () => void;
  confirmDialog: ReactNode;
} {
  const { t } = useI18n();
  const [isConfirming, setConfirming] = useState(false);
  const inputWatcher = useRef<ReturnType<typeof watchFormInput>>(null);
  useEffect(() => {
    const watcher = watchFormInput(document);
    inputWatcher.current = watcher;
    return watcher.stop;
  }, []);
  const continueEditing = () => setConfirming(false);
  return {
    requestClose: () => (inputWatcher.current?.hasUnsaved() ? setConfirming(true) : close()),
    confirmDialog: isConfirming && (
      <AppModal title={t('Закрыть без сохранения?')} onClose={continueEditing}>
        <p>{t('Вы ввели в настройках то, что ещё не сохранено.')}</p>
        <footer className="dialog-actions">
          <Button variant="ghost" onClick={close}>
            {t('Закрыть без сохранения')}
          </Button>
          <Button variant="primary" onClick={continueEditing}>
            {t('Продолжить ввод')}
          </Button>
        </footer>
      </AppModal>
    ),
  };
}
