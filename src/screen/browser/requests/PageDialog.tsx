/*
 * Shows the message of a page dialog and passes the user's choice to the driver. The text field
 * appears only for a prompt. Without control the message stays readable, but the field and both
 * buttons are disabled.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { TextField } from '../../../shell/kit/TextField';
import type { BrowserDriver } from '../browserDriver';
import type { BrowserPageDialog } from '../browserState';

interface PageDialogProps {
  dialog: BrowserPageDialog;
  driver: BrowserDriver | null;
  canAnswer: boolean;
  onAnswer: () => void;
}

/** An alert, confirm or prompt dialog of the page. The page is blocked until it is answered. */
export function PageDialog({ dialog, driver, canAnswer, onAnswer }: PageDialogProps) {
  const { t } = useI18n();
  // `defaultValue` is read on mount only, so the parent has to remount this component with a new
  // key when another dialog takes its place.
  const [answer, setAnswer] = useState(dialog.defaultValue);
  const isPrompt = dialog.type === 'prompt';
  // Text is sent only with an accepted prompt: OK after typing "Ann" sends (true, "Ann"), while
  // Cancel sends (false, undefined). `onAnswer` follows at once, without waiting for the driver.
  const reply = (accept: boolean) => {
    void driver?.dialog(accept, accept && isPrompt ? answer : undefined);
    onAnswer();
  };
  return (
    <section className="page-request" role="alertdialog" aria-label={t('Сообщение страницы')}>
      <strong>{t('Страница спрашивает')}</strong>
      <p>{dialog.message}</p>
      {isPrompt && (
        <TextField
          label={t('Ответ')}
          value={answer}
          disabled={!canAnswer}
          onChange={(event) => setAnswer(event.target.value)}
        />
      )}
      <div className="page-request__actions">
        <Button disabled={!canAnswer} onClick={() => reply(false)}>
          {t('Отмена')}
        </Button>
        <Button disabled={!canAnswer} onClick={() => reply(true)}>
          {t('ОК')}
        </Button>
      </div>
      {!canAnswer && <p>{t('Возьмите управление, чтобы ответить.')}</p>}
    </section>
  );
}
