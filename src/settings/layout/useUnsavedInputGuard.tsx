/*
 * Delays closing a window while one of its forms holds text that was not saved. A watcher on the
 * document records the value of each text field when it is first focused and notes which forms
 * were submitted. `requestClose` compares the current values with the recorded ones and either
 * closes or shows the dialog, which the caller has to render.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';

type Field = HTMLInputElement | HTMLTextAreaElement;

/**
 * Search fields are left out because their text is never saved. Checkboxes and radio buttons keep
 * the same `value` when toggled, so comparing it would show nothing.
 */
const textFieldSelector =
  'textarea, input:not([type="checkbox"], [type="radio"], [type="range"], [type="file"], [type="search"])';

/** Watches the text fields of all forms, to detect unsaved input. */
function watchFormInput(page: Document) {
  const initialValues = new Map<Field, string>();
  // Forms submitted with no input since. Any later input in a form removes it again.
  const submittedForms = new Set<HTMLFormElement>();
  const listenersController = new AbortController();
  // Capturing on the document means the handlers run even if an element further down stops the
  // event. One `abort` removes all of them.
  const listen = (type: string, handle: (target: HTMLElement) => void) =>
    page.addEventListener(type, ({ target }) => handle(target as HTMLElement), {
      capture: true,
      signal: listenersController.signal,
    });

  listen('focusin', (target) => {
    const field = target as Field;
    // Only the first focus counts. Recording again on a later focus would make text already typed
    // look like the initial value.
    if (field.matches(textFieldSelector) && field.form && !initialValues.has(field))
      initialValues.set(field, field.value);
  });
  listen('input', (target) => {
    const { form } = target as Field;
    if (form) submittedForms.delete(form);
  });
  listen('submit', (form) => submittedForms.add(form as HTMLFormElement));

  // Whether the form was saved: it was submitted and shows no error, which would have the role
  // `alert`.
  const isSaved = (form: HTMLFormElement | null) =>
    form !== null && submittedForms.has(form) && form.querySelector('[role="alert"]') === null;
  return {
    hasUnsaved: () =>
      [...initialValues].some(
        ([field, value]) => field.isConnected && field.value !== value && !isSaved(field.form),
      ),
    stop: () => listenersController.abort(),
  };
}

/** Closes a window, but asks for confirmation first if a form contains unsaved input. */
export function useUnsavedInputGuard(close: () => void): {
  /**
   * Use this in place of `close` for the window's own close controls.
   */
  requestClose: () => void;
  confirmDialog: ReactNode;
} {
  const { t } = useI18n();
  const [isConfirming, setConfirming] = useState(false);
  // A ref, because recording input must not render the window again.
  const inputWatcher = useRef<ReturnType<typeof watchFormInput>>(null);
  useEffect(() => {
    const watcher = watchFormInput(document);
    inputWatcher.current = watcher;
    return watcher.stop;
  }, []);
  const continueEditing = () => setConfirming(false);
  return {
    // Before the effect has run there is no watcher, and the window closes without asking.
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
