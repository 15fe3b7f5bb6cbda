/*
 * Draws the form for a mail account with all server settings visible and sends it through the
 * workspace store. The parent owns the field values and the action, so both outlive the form. A
 * submit builds the payload from the fields, runs it as 'mail-add' and closes the form only on
 * success. Closing always wipes the password from the parent's state and keeps everything else for
 * the next account.
 */
import type { Dispatch, FormEvent, SetStateAction } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { bindTextField } from '../../../shell/kit/bindTextField';
import { SelectField } from '../../../shell/kit/SelectField';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import type { Action } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { buildMailAccountPayload, type MailboxFields } from './mailboxFields';

interface MailAccountFormProps {
  /**
   * Kept by the parent while the form is closed, because a second mail account often uses the
   * same servers.
   */
  fields: MailboxFields;
  setFields: Dispatch<SetStateAction<MailboxFields>>;
  action: Action;
  onClose: () => void;
}

/**
 * The browser enforces this range before it fires the submit event. Text that is not a number
 * reaches the state as an empty string, for which buildMailAccountPayload uses the default port.
 */
const portInputProps = { type: 'number', inputMode: 'numeric', min: 1, max: 65_535 } as const;

/** Adds a mail account. Shows all server settings. */
export function MailAccountForm({ fields, setFields, action, onClose }: MailAccountFormProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  // Any running action blocks the form, not just its own. The spinner on the submit button appears
  // only for 'mail-add'.
  const isBusy = action.running !== null;
  // The password is not trimmed, because spaces may be part of it: a single space counts as filled
  // in.
  const canSend = !isBusy && fields.address.trim() !== '' && fields.password !== '';
  const field = bindTextField(fields, setFields);
  // Takes the update as a function, because after a submit this runs later than the render it
  // belongs to. Spreading `fields` from that render could undo what was typed in the meantime.
  const close = () => {
    setFields((typed) => ({ ...typed, password: '' }));
    onClose();
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Repeats the condition of the submit button, so the handler does not depend on the button
    // being disabled.
    if (!canSend) return;
    const isAdded = await action.run(
      'mail-add',
      () => workspaceStore.addEmailAccount(buildMailAccountPayload(fields)),
      t('Почта проверена и подключена.'),
    );
    // After a failure the form stays open with the password still in it, so the user can correct a
    // field and try again.
    if (isAdded) close();
  };
  const optional = (label: string) => (
    <>
      {label} <small>{t('необязательно')}</small>
    </>
  );
  const autoDetectedText = t('Определится сам');
  return (
    <form className="apps-form" onSubmit={submit}>
      <TextField
        label={t('Почта')}
        type="email"
        required
        autoFocus
        autoComplete="username"
        {...field('address')}
      />
      <TextField
        label={t('Пароль приложения')}
        type="password"
        required
        autoComplete="new-password"
        {...field('password')}
      />
      <TextField
        label={optional(t('IMAP-сервер'))}
        placeholder={autoDetectedText}
        spellCheck={false}
        {...field('imapHost')}
      />
      <TextField label={t('Порт IMAP')} {...portInputProps} {...field('imapPort')} />
      <TextField
        label={optional(t('SMTP-сервер'))}
        placeholder={autoDetectedText}
        spellCheck={false}
        {...field('smtpHost')}
      />
      <TextField label={t('Порт SMTP')} {...portInputProps} {...field('smtpPort')} />
      <SelectField
        label={t('Защита SMTP')}
        value={fields.smtpSecurity}
        options={[
          ['tls', 'TLS'],
          ['starttls', 'STARTTLS'],
        ]}
        onChange={(smtpSecurity) => setFields((typed) => ({ ...typed, smtpSecurity }))}
      />
      <div className="apps-form__actions">
        <Button disabled={isBusy} onClick={close}>
          {t('Отмена')}
        </Button>
        <Button variant="primary" type="submit" disabled={!canSend}>
          {action.running === 'mail-add' && <Spinner />}
          {t('Проверить и подключить')}
        </Button>
      </div>
    </form>
  );
}
