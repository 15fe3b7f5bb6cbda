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
  /** What is typed outlasts the form: a second mailbox is often at the same servers. */
  fields: MailboxFields;
  setFields: Dispatch<SetStateAction<MailboxFields>>;
  isBusy: boolean;
  error?: string | null;
  /** Resolves to whether the engine has taken the mailbox. */
  onSubmit: (payload: MailboxPayload) => Promise<boolean>;
  onClose: () => void;
}

/** Connects a mailbox by its address and a password that is made for apps. */
export function MailboxForm(props: MailboxFormProps) {
  const { fields, setFields, isBusy, error, onSubmit, onClose } = props;
  const { t } = useI18n();
  const [fault, setFault] = useState<string | null>(null);
  const [opener] = useState(() => document.activeElement);

  const field = bindTextField(fields, setFields);
  const close = () => {
    setFields((typed) => ({ ...typed, password: '' }));
    if (opener?.isConnected) restoreFocus(opener);
    onClose();
  };
  const send = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy) return;
    const checked = validateMailbox(fields);
    setFault(checked.ok ? null : t(checked.error, { value0: SAMPLE_ADDRESS }));
    if (checked.ok && (await onSubmit(checked.payload))) close();
  };

  const port = t('Порт');
  const problem = fault ?? error;
  return (
    <form className="mailbox-form" onSubmit={send}>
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
      {problem && <FormError>{problem}</FormError>}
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
