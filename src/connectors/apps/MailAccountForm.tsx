/*
 * Collects the details of a mailbox and hands them to the engine to be checked and added. The
 * caller owns the field values, so they can outlast the form; the form binds its inputs to them,
 * turns them into a request body on submit and runs the request through the caller's action.
 * Success and cancel end the same way, by clearing the password and closing, while a failure keeps
 * the form open.
 */
import type { Dispatch, FormEvent, SetStateAction } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { bindText } from '../../shell/kit/bindText';
import { Field } from '../../shell/kit/Field';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { PanelAction } from './usePanelAction';

/**
 * Ports are kept as text, as the inputs deliver them, and become numbers when the body is built.
 */
export const emptyMailAccount = {
  address: '',
  password: '',
  imapHost: '',
  imapPort: '993',
  smtpHost: '',
  smtpPort: '465',
  smtpSecurity: 'tls' as 'tls' | 'starttls',
};

export type MailAccountFields = typeof emptyMailAccount;

/** A server that is not named is found by the engine, and its port with it. */
export function mailAccountBody(fields: MailAccountFields): Record<string, string | number> {
  // The password is sent as typed, without trimming, because spaces may belong to it.
  const { password, smtpSecurity } = fields;
  const imapHost = fields.imapHost.trim();
  const smtpHost = fields.smtpHost.trim();
  // Spreading an empty string adds nothing, so a blank host leaves out its port too, and for SMTP
  // the security as well. Host `mail` with port `'993'` gives `imapHost: 'mail'` and `imapPort:
  // 993`.
  return {
    address: fields.address.trim(),
    password,
    ...(imapHost && { imapHost, imapPort: Number(fields.imapPort) }),
    ...(smtpHost && { smtpHost, smtpPort: Number(fields.smtpPort), smtpSecurity }),
  };
}

interface MailAccountFormProps {
  action: PanelAction;
  fields: MailAccountFields;
  setFields: Dispatch<SetStateAction<MailAccountFields>>;
  /** The password is gone by then. */
  onClose: () => void;
}

export function MailAccountForm({ action, fields, setFields, onClose }: MailAccountFormProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const isBusy = action.running !== null;
  const canSend = !isBusy && fields.address.trim() !== '' && fields.password !== '';

  const bind = bindText(fields, setFields);
  // `Number('')` is 0, which lies outside the range, so a port is marked as required.
  const port = { type: 'number', min: 1, max: 65_535, required: true } as const;
  const optional = (label: string) => (
    <>
      {label} <small>{t('необязательно')}</small>
    </>
  );
  // The updater changes just the password in the latest fields; the address and servers stay.
  // After a request this runs later than the render that created it, so spreading `fields` instead
  // could bring back old values.
  const close = () => {
    setFields((known) => ({ ...known, password: '' }));
    onClose();
  };
  const send = async (event: FormEvent) => {
    event.preventDefault();
    if (!canSend) return;
    // `run` takes the success message before the task here, and its result tells whether the form
    // may close.
    const isAdded = await action.run('mail-add', t('Движок проверил и подключил почту.'), () =>
      workspaceStore.addEmailAccount(mailAccountBody(fields)),
    );
    if (isAdded) close();
  };

  return (
    <form className="apps-form" onSubmit={send}>
      <TextField
        label={t('Почта')}
        type="email"
        required
        autoComplete="username"
        {...bind('address')}
      />
      <TextField
        label={t('Пароль приложения')}
        type="password"
        required
        autoComplete="new-password"
        {...bind('password')}
      />
      <TextField
        label={optional(t('IMAP-сервер'))}
        placeholder={t('Определить автоматически')}
        {...bind('imapHost')}
      />
      <TextField label={t('Порт IMAP')} {...port} {...bind('imapPort')} />
      <TextField
        label={optional(t('SMTP-сервер'))}
        placeholder={t('Определить автоматически')}
        {...bind('smtpHost')}
      />
      <TextField label={t('Порт SMTP')} {...port} {...bind('smtpPort')} />
      <Field label={t('Защита SMTP')}>
        {(control) => (
          <select
            {...control}
            className="text-input"
            value={fields.smtpSecurity}
            onChange={(event) => {
              // A select delivers a plain string. Anything but `starttls` becomes `tls`, which
              // gives the union type without a cast.
              const smtpSecurity = event.target.value === 'starttls' ? 'starttls' : 'tls';
              setFields((known) => ({ ...known, smtpSecurity }));
            }}
          >
            <option value="tls">{'TLS'}</option>
            <option value="starttls">{'STARTTLS'}</option>
          </select>
        )}
      </Field>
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
