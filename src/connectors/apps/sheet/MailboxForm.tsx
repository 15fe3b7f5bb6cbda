/*
 * Collects an address, an app password and optional server settings, and hands a validated payload
 * to `onSubmit`. The form owns the typed values, while `useAction` tracks the running request and
 * holds the error text. Validation errors and failed submissions share that one error slot, so one
 * message is shown at a time.
 */
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { bindText } from '../../../shell/kit/bindText';
import { FormError } from '../../../shell/kit/FormError';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import {
  type MailboxFields,
  type MailboxPayload,
  SAMPLE_ADDRESS,
  validateMailbox,
} from './mailboxFields';
import './MailboxForm.css';

interface MailboxFormProps {
  /**
   * Has to reject when the connection fails, because a resolved promise makes the form clear the
   * password.
   */
  onSubmit: (payload: MailboxPayload) => Promise<void>;
  onCancel: () => void;
}

/**
 * Ports are strings because text fields edit them. The hosts start empty, since the servers are
 * normally detected automatically.
 */
const emptyFields: MailboxFields = {
  address: '',
  password: '',
  imapHost: '',
  imapPort: '993',
  smtpHost: '',
  smtpPort: '465',
};

/** Connects a mailbox by its address and a password that is made for apps. */
export function MailboxForm({ onSubmit, onCancel }: MailboxFormProps) {
  const { t } = useI18n();
  const [fields, setFields] = useState(emptyFields);
  const { running, run, error, setError } = useAction();
  const isBusy = running !== null;

  // Gives the props that tie a text field to one key of `fields`, so each input below only names
  // its key.
  const field = bindText(fields, setFields);
  const send = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page. It comes before
    // the early returns so that it also applies to them.
    event.preventDefault();
    // Drops a repeated submit while the first is still running.
    if (isBusy) return;
    const checked = validateMailbox(fields);
    // Stops before anything is sent. The sample address fills the placeholder in messages that
    // contain one.
    if (!checked.ok) return setError(t(checked.error, { value0: SAMPLE_ADDRESS }));
    const isConnected = await run('connect', () => onSubmit(checked.payload));
    // Clears the password only after success, so a failed attempt can be corrected and sent again.
    // The updater form keeps edits made during the request, because the inputs are not disabled
    // meanwhile.
    if (isConnected) setFields((typed) => ({ ...typed, password: '' }));
  };

  // Both port fields show this same label, so their `aria-label` adds IMAP or SMTP to tell them
  // apart.
  const port = t('Порт');
  return (
    <form className="mailbox-form" onSubmit={send}>
      <TextField
        label={t('Почта')}
        type="email"
        required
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
      {error && <FormError>{error}</FormError>}
      <div className="mailbox-form__actions">
        <Button variant="ghost" disabled={isBusy} onClick={onCancel}>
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
