/*
 * Renders one form for four jobs: adding or replacing a secret or a login. Plain fields live in
 * React state, while the password and TOTP stay in the DOM inputs and are read through refs at the
 * moment of saving. A submission goes from save through the parent's saving action to write, which
 * builds a body or a patch and hands it to the workspace store. Success closes the form; failure
 * wipes the secret inputs and leaves the other fields as typed.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { getVault } from '../../engine/endpoints/vault';
import type { VaultLogin, VaultSecret } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import type { Action } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { VaultBotAccess } from './VaultBotAccess';
import {
  isVaultBotsValid,
  loginPatch,
  secretPatch,
  type VaultBotsValue,
  vaultLoginBody,
  vaultSecretBody,
} from './vaultRules';

/** What the form edits: a new record, or an existing one whose value is replaced. */
export type VaultTarget =
  { kind: 'secret'; record?: VaultSecret } | { kind: 'login'; record?: VaultLogin };

interface VaultEditorProps {
  target: VaultTarget;
  /**
   * Owned by the parent, so its success message can outlive this form.
   */
  saving: Action;
  onClose: () => void;
}

/**
 * Creates a record or replaces its secret. Saved secrets are never loaded. The fields for secrets
 * are uncontrolled and masked, and are cleared whenever the form closes or fails.
 */
export function VaultEditor({ target, saving, onClose }: VaultEditorProps) {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const workspaceBots = useStore(engine, (state) => state.bots);
  const { kind, record } = target;
  const [name, setName] = useState('');
  const [site, setSite] = useState('');
  const [username, setUsername] = useState('');
  const [bots, setBots] = useState<VaultBotsValue>(null);
  // Null means the user has not touched the checkbox. That differs from a chosen true or false,
  // and loadExactHost relies on the difference.
  const [chosenExactHost, setExactHost] = useState<boolean | null>(null);
  // The rule starts ticked unless the stored login explicitly says false, so a new login and a
  // record without the field both begin with true.
  const exactHost =
    chosenExactHost ?? (target.kind === 'secret' || target.record?.exactHost !== false);
  // The inputs are uncontrolled, so these flags record only whether they hold text. They let
  // canSave update without copying a secret into React state.
  const [hasValue, setHasValue] = useState(false);
  const [hasTotp, setHasTotp] = useState(false);
  const value = useRef<HTMLInputElement>(null);
  const totp = useRef<HTMLInputElement>(null);
  const { running, error } = saving;
  const busy = running !== null;

  const clearSecretFields = () => {
    // Assigning to a DOM input does not trigger onChange, so the two flags below must be reset by
    // hand. Otherwise the save button could stay enabled over an empty field. The TOTP ref is null
    // for a secret, hence the check.
    for (const field of [value.current, totp.current]) if (field) field.value = '';
    setHasValue(false);
    setHasTotp(false);
  };
  useEffect(() => {
    // The nodes are captured at mount, because React has already set the refs to null when the
    // cleanup runs on unmount.
    const fields = [value.current, totp.current];
    return () => {
      for (const field of fields) if (field) field.value = '';
    };
  }, []);

  const isReplacing = record !== undefined;
  // Moves the focus to this form, because the pressed button may be far below.
  useEffect(() => {
    if (!isReplacing) return;
    // Remembers what had the focus before the form takes it and gives it back on close. This runs
    // after the parent has focused its Add button, so that button keeps the focus only if the
    // opener is no longer on the page.
    const opener = document.activeElement as HTMLElement | null;
    value.current?.focus();
    return () => opener?.focus();
  }, [isReplacing]);

  // What a new record must be named by: a name for a secret, or both site and username for a
  // login. Text made of spaces does not count.
  const hasIdentity =
    kind === 'secret' ? name.trim() !== '' : site.trim() !== '' && username.trim() !== '';
  const hasChange =
    hasIdentity || [name, site, username].some((text) => text.trim()) || hasValue || hasTotp;
  // A new record needs its identity, a value and a valid choice of bots. For a replacement one
  // typed field is enough, because blank fields are left out of the patch.
  const canSave = !busy && (record ? hasChange : hasIdentity && hasValue && isVaultBotsValid(bots));

  /** Returns the latest value, unless the user has changed it here. */
  const loadExactHost = async (): Promise<boolean> => {
    if (chosenExactHost !== null) return chosenExactHost;
    const { logins } = await getVault(engine.api);
    // A login that is missing from the fresh listing gives undefined, which counts as true. If the
    // listing cannot be loaded, the rejection stops the save before the login is updated.
    return logins.find(({ id }) => id === record?.id)?.exactHost !== false;
  };
  const write = async (): Promise<void> => {
    // The secrets are read before anything is awaited, so the patch holds what was typed at
    // submission even if the inputs are cleared while the vault is loading.
    const typed = value.current?.value ?? '';
    const fields = { site, username, password: typed, totp: totp.current?.value ?? '', exactHost };
    if (kind === 'secret') {
      return record
        ? workspaceStore.updateVaultSecret(record.id, secretPatch(name, typed))
        : workspaceStore.addVaultSecret(vaultSecretBody(name, typed, bots));
    }
    // Only a login replacement asks the vault first. loginPatch sends exactHost every time, so
    // using the form's own copy could undo a change made elsewhere in the meantime.
    return record
      ? workspaceStore.updateVaultLogin(
          record.id,
          loginPatch({ ...fields, exactHost: await loadExactHost() }),
        )
      : workspaceStore.addVaultLogin(vaultLoginBody(fields, bots));
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Repeats the button's condition, so a submission that does not come from the button cannot
    // start a second save or send an incomplete record.
    if (!canSave) return;
    const successText = record
      ? t('Запись обновлена. Старое значение не показывалось.')
      : t('Добавлено в сейф. Значение больше не показывается.');
    // Closing unmounts the form, and the cleanup above then clears the inputs. On failure the form
    // stays open, so they are cleared here, and a new record cannot be saved again until its value
    // is retyped.
    if (await saving.run('save', write, successText)) onClose();
    else clearSecretFields();
  };

  const keepHint = t('Оставить как есть');
  const label = kind === 'secret' ? t('Ключ или секрет') : t('Вход');
  const recordName = target.kind === 'secret' ? target.record?.name : target.record?.site;
  const valueLabel = record ? t('Новое значение') : kind === 'secret' ? t('Секрет') : t('Пароль');
  return (
    <form className="settings-card vault-editor-r13" onSubmit={save}>
      <header className="settings-card__head">
        <span className="eyebrow">
          {record ? t('Замена без показа') : t('Новая запись в сейфе')}
        </span>
        <h3>{recordName ?? label}</h3>
      </header>
      {kind === 'secret' ? (
        <TextField
          label={t('Название')}
          placeholder={record ? keepHint : t('Например, API сервиса')}
          autoComplete="off"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      ) : (
        <>
          <TextField
            label={t('Сайт')}
            placeholder={record ? keepHint : 'example.com'}
            autoComplete="off"
            value={site}
            onChange={(event) => setSite(event.target.value)}
          />
          <TextField
            label={t('Логин')}
            placeholder={record ? keepHint : t('Имя аккаунта')}
            autoComplete="off"
            value={username}
            onChange={(event) => setUsername(event.target.value)}
          />
        </>
      )}
      <TextField
        ref={value}
        type="password"
        autoComplete="new-password"
        label={valueLabel}
        placeholder={t('Не остаётся в интерфейсе')}
        data-vault-value-r13=""
        onChange={(event) => setHasValue(event.target.value !== '')}
      />
      {kind === 'login' && (
        <TextField
          ref={totp}
          type="password"
          autoComplete="off"
          label={`TOTP · ${t('необязательно')}`}
          data-vault-totp-r13=""
          onChange={(event) => setHasTotp(event.target.value !== '')}
        />
      )}
      {!record && <VaultBotAccess bots={workspaceBots} value={bots} onChange={setBots} />}
      {kind === 'login' && (
        <>
          <label className="vault-check-r13">
            <input
              type="checkbox"
              checked={exactHost}
              onChange={(event) => setExactHost(event.target.checked)}
            />
            {t('Только для этого точного адреса')}
          </label>
          <small>{t('Например, на bank.com, но не на shop.bank.com.')}</small>
        </>
      )}
      <small>
        {t('Сохранённые значения здесь не показываются. После сохранения поле очистится.')}
      </small>
      {error && (
        <p role="alert">
          {error} {t('Введённое значение стёрто, введите его снова.')}
        </p>
      )}
      <div className="settings-card__actions">
        <Button disabled={busy} data-vault-editor-cancel-r13="" onClick={onClose}>
          {t('Отмена')}
        </Button>
        <Button type="submit" variant="primary" disabled={!canSave} data-vault-save-r13="">
          {busy && <Spinner />}
          {record ? t('Сохранить замену') : t('Добавить в сейф')}
        </Button>
      </div>
    </form>
  );
}
