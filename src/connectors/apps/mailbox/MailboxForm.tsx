/*
 * Draws the short form for a mail account, with the server settings folded away, and leaves the
 * sending to its parent. A submit passes through validateMailbox first. Only a valid payload
 * reaches onSubmit, and only a result of true closes the form. The field values live in the
 * parent, while the form itself holds just its validation error and the element that had the focus
 * before it opened.
 */
import { type Dispatch, type FormEvent, type SetStateAction, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { bindTextField } from '../../../shell/kit/bindTextField';
import { FormError } from '../../../shell/kit/FormError';
import { restoreFocus } from '../../../shell/kit/restoreFocus';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import {
  type MailboxFields,
  type MailboxPayload,
  SAMPLE_ADDRESS,
  validateMailbox,
} from './mailboxFields';
import './MailboxForm.css';

interface MailboxFormProps {
  /**
   * Kept by the parent while the form is closed, because a second mail account often uses the
   * same servers.
   */
  fields: MailboxFields;
  setFields: Dispatch<SetStateAction<MailboxFields>>;
  /**
   * True while the parent is sending. It disables both buttons and makes the form ignore another
   * submit.
   */
  isBusy: boolean;
  /**
   * The parent's own error, for example from a failed request. It is shown only if the form has no
   * validation error.
   */
  error?: string | null;
  /** Resolves to true if the engine has added the mail account. */
  onSubmit: (payload: MailboxPayload) => Promise<boolean>;
  onClose: () => void;
}

/** Adds a mail account with its address and an app password. The server settings are optional. */
export function MailboxForm(props: MailboxFormProps) {
  const { fields, setFields, isBusy, error, onSubmit, onClose } = props;
  const { t } = useI18n();
  const [validationError, setValidationError] = useState<string | null>(null);
  // Read in the state initializer, which runs during the first render. An effect would be too
  // late, because autoFocus has by then moved the focus to the address field.
  const [previousFocus] = useState(() => document.activeElement);

  const field = bindTextField(fields, setFields);
  // Used for both cancelling and success. The password is removed from the parent's state, since
  // that state outlives the form.
  const close = () => {
    setFields((typed) => ({ ...typed, password: '' }));
    // The element that opened the form may have left the page in the meantime, and then there is
    // nothing to return the focus to.
    if (previousFocus?.isConnected) restoreFocus(previousFocus);
    onClose();
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy) return;
    const validation = validateMailbox(fields);
    // A valid form clears the earlier message, which also lets an error from the parent show
    // again. SAMPLE_ADDRESS fills the {value0} placeholder, which only the message about the
    // address contains.
    setValidationError(validation.ok ? null : t(validation.error, { value0: SAMPLE_ADDRESS }));
    // The && keeps an invalid form from being sent. If onSubmit resolves to false, the form stays
    // open with all its values.
    if (validation.ok && (await onSubmit(validation.payload))) close();
  };

  // Both port fields show this same label, so each adds IMAP or SMTP in its aria-label to stay
  // distinguishable for screen readers.
  const port = t('Порт');
  const shownError = validationError ?? error;
  return (
    <form className="mailbox-form" onSubmit={submit}>
      <TextField
        label={t('Почта')}
        type="email"
        required
        autoFocus
        autoComplete="email"
        placeholder={SAMPLE_ADDRESS}
        {...field('address')}
      />
      <TextField
        label={t('mailbox.app_password')}
        type="password"
        required
        autoComplete="new-password"
        {...field('password')}
      />
      <details>
        <summary>{t('Дополнительно')}</summary>
        <p>{t('Обычно не нужно: серверы определяются автоматически.')}</p>
        <div className="mailbox-form__server">
          <TextField
            label={t('IMAP-сервер')}
            placeholder="imap.example.com"
            {...field('imapHost')}
          />
          <TextField
            label={port}
            aria-label={`${port} IMAP`}
            inputMode="numeric"
            {...field('imapPort')}
          />
          <TextField
            label={t('SMTP-сервер')}
            placeholder="smtp.example.com"
            {...field('smtpHost')}
          />
          <TextField
            label={port}
            aria-label={`${port} SMTP`}
            inputMode="numeric"
            {...field('smtpPort')}
          />
        </div>
      </details>
      {shownError && <FormError>{shownError}</FormError>}
      <div className="mailbox-form__actions">
        <Button variant="ghost" disabled={isBusy} onClick={close}>
          {t('Отмена')}
        </Button>
        <Button variant="primary" type="submit" disabled={isBusy}>
          {isBusy && <Spinner />}
          {isBusy ? t('Проверяем…') : t('Подключить')}
        </Button>
      </div>
      <small>{t('Пароль один раз уходит в движок и не хранится в браузере.')}</small>
    </form>
  );
}
