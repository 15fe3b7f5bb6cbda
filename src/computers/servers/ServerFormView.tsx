/*
 * Collects the address and the sign-in method of one SSH server, for adding as well as editing.
 * The values at opening are kept next to the typed ones, so saving can tell what the user really
 * changed. On submit the typed values are validated, and the parent receives a function instead of
 * a finished form. The parent calls it with the newest known server, which keeps changes made
 * elsewhere in the meantime. Faults stay hidden until the first submit.
 */
import { type FormEvent, useId, useState } from 'react';
import {
  type ServerField,
  type ServerForm,
  type SignInMethod,
  signInMethods,
  validateServerForm,
} from '../../engine/computers/validateServerForm';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { type FieldGroups, mergeForm } from '../../shell/kit/formEdits';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import type { VpsServer } from './serversApi';
import { faultTexts, methodTexts } from './serverTexts';

/**
 * The starting values for a new server, which are also the base of the merge when there is no
 * server to compare with.
 */
const emptyForm: ServerForm = {
  label: '',
  host: '',
  port: '22',
  username: '',
  authType: 'ssh_agent',
  keyPath: '',
  sshAlias: '',
};

/**
 * Turns a stored server into text field values: port 22 becomes "22", and a null `keyPath` or
 * `sshAlias` becomes an empty string, because controlled inputs need a string.
 */
const toServerForm = ({ port, keyPath, sshAlias, ...server }: VpsServer): ServerForm => ({
  ...server,
  port: String(port),
  keyPath: keyPath ?? '',
  sshAlias: sshAlias ?? '',
});

/** The address and the way to sign in belong together. */
const groups: FieldGroups<ServerForm> = [
  ['host', 'port', 'username', 'authType', 'keyPath', 'sshAlias'],
];

interface ServerFormViewProps {
  /** The server to edit, or null to add one. */
  server: VpsServer | null;
  /**
   * Blocks submitting, both on the button and in `submit`, but leaves the fields and the cancel
   * button usable.
   */
  isBusy: boolean;
  /** `getForm` adds the user's changes to the server as it is now. */
  onSave: (getForm: (latest: VpsServer | null) => ServerForm) => void;
  onCancel: () => void;
}

/** The address and the sign-in method of a server. Passwords are not supported. */
export function ServerFormView({ server, isBusy, onSave, onCancel }: ServerFormViewProps) {
  const { t } = useI18n();
  const methodId = useId();
  // Has no setter on purpose: this is the snapshot from the first render, and a later `server`
  // prop does not alter it. `getForm` depends on that to recognize the user's own edits. To show
  // another server, the form has to be mounted anew, which the panel does with a `key`.
  const [opened] = useState(server ? toServerForm(server) : emptyForm);
  const [form, setForm] = useState(opened);
  const [isSubmitted, setSubmitted] = useState(false);
  // Computed on each render, so after the first submit a message disappears as soon as its field
  // becomes valid.
  const faults = (isSubmitted && validateServerForm(form).faults) || {};

  // Merges into the latest state rather than the rendered one, so two changes before the next
  // render do not overwrite each other.
  const change = (part: Partial<ServerForm>) => setForm((known) => ({ ...known, ...part }));
  // Example: the form opened with the label "Home", the user changed only the sign-in method, and
  // the label is now "Renamed elsewhere". The result has the new label together with the chosen
  // method. The fields in `groups` are merged as one unit, so a host from one version is not
  // combined with a user name from another. With null, the snapshot serves as the latest version.
  const getForm = (latest: VpsServer | null) =>
    mergeForm(latest ? toServerForm(latest) : opened, { before: opened, typed: form }, groups);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault();
    setSubmitted(true);
    // Faults are switched on before this check, so an invalid form shows its messages and `onSave`
    // is not called. Pressing Enter in a field can also submit, hence the check of `isBusy` here.
    if (!isBusy && validateServerForm(form).payload) onSave(getForm);
  };
  // Gives the props that the text fields have in common. They are spread first, so a field can
  // replace one of them: the port has its own `onChange` that drops everything but digits, turning
  // "22a" into "22".
  const field = (name: ServerField) => {
    const fault = faults[name];
    return {
      value: form[name],
      error: fault && t(faultTexts[fault]),
      'data-vps-field': name,
      autoComplete: 'off',
      onChange: ({ target }: { target: HTMLInputElement }) => change({ [name]: target.value }),
    };
  };
  // Host, user name, path and alias are taken literally, so the keyboard must not capitalize them
  // and the spelling checker must not mark them.
  const codeInputProps = { autoCapitalize: 'none', spellCheck: false } as const;

  return (
    <form className="vps-form" noValidate onSubmit={submit} data-vps-form="">
      <h4>{server ? t('Изменить сервер') : t('Новый сервер')}</h4>
      <div className="vps-form__fields">
        <TextField
          {...field('label')}
          label={t('Название')}
          placeholder={t('например, Hetzner Helsinki')}
          maxLength={64}
          autoFocus
        />
        <TextField
          {...field('host')}
          {...codeInputProps}
          label={t('Хост')}
          placeholder="server.example.com"
        />
        <TextField
          {...field('port')}
          label={t('Порт')}
          inputMode="numeric"
          maxLength={5}
          onChange={({ target }) => change({ port: target.value.replace(/\D/g, '') })}
        />
        <TextField
          {...field('username')}
          {...codeInputProps}
          label={t('Имя пользователя')}
          placeholder="deploy"
        />
      </div>
      <div className="t21-part">
        <span id={methodId}>{t('Способ входа (без пароля)')}</span>
        <RadioGroup
          name="vps-auth"
          labelledBy={methodId}
          options={signInMethods.map((id) => ({ id, label: t(methodTexts[id]) }))}
          value={form.authType}
          onChoose={(id) => change({ authType: id as SignInMethod })}
        />
      </div>
      {form.authType === 'ssh_agent' && (
        <p className="t21-hint">
          {t(
            'Ключ, который этот компьютер держит наготове для SSH. Если не уверены, выберите «Путь к ключу».',
          )}
        </p>
      )}
      {form.authType === 'key_path' && (
        <TextField
          {...field('keyPath')}
          {...codeInputProps}
          label={t('Путь к приватному ключу')}
          placeholder="~/.ssh/id_ed25519"
          hint={t('Tolva хранит только путь. Сам ключ не копируется и никуда не отправляется.')}
        />
      )}
      {form.authType === 'ssh_alias' && (
        <TextField
          {...field('sshAlias')}
          {...codeInputProps}
          label={t('Алиас из ~/.ssh/config')}
          placeholder="my-vps"
          hint={t('Короткое имя, под которым сервер записан в этом файле.')}
        />
      )}
      <p className="t21-hint">
        {t(
          'Пароли SSH в Tolva не вводятся и не хранятся. Проверка идёт без shell, с изолированным known_hosts.',
        )}
      </p>
      <div className="settings-card__actions">
        <Button variant="ghost" onClick={onCancel}>
          {t('Отмена')}
        </Button>
        <Button variant="primary" type="submit" disabled={isBusy} data-vps-submit="">
          {isBusy && <Spinner />}
          {server ? t('Сохранить и проверить') : t('Добавить и проверить')}
        </Button>
      </div>
    </form>
  );
}
