/*
 * Edits the saved address and password of a remote desktop. On mount it fetches the saved address
 * to fill the field and to decide whether removal is offered. Saving and removing both go through
 * useAction, whose running name disables the buttons that would start another action; after
 * either, onDone is called only on a truthy result. Engine error codes are turned into texts by
 * formatDesktopError.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import {
  deleteDesktop,
  getDesktopAddress,
  saveDesktop,
} from '../../engine/endpoints/remoteDesktop';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';

function formatDesktopError(failure: unknown): string {
  // For anything but an EngineError the switch gets false, which matches no case, so the failure
  // falls to the general text.
  switch (failure instanceof EngineError && failure.code) {
    case 'desktop_bad_address':
      return translate('Адрес пишется так: имя или IP, двоеточие, порт.');
    case 'desktop_needs_password':
    case 'desktop_wrong_password':
      return translate('Компьютер не принимает этот пароль.');
    case 'desktop_unreachable':
    case 'desktop_refused':
      return translate('Компьютер не отвечает. Проверьте адрес и включён ли на нём доступ по VNC.');
    case 'not_a_desktop':
    case 'desktop_unknown_sign_in':
      return translate(
        'Tolva не знает способа входа этого компьютера. Включите на нём VNC с паролем.',
      );
    default:
      return engineErrorText(failure);
  }
}

/** Saves the address and password of a VNC desktop. */
export function DesktopForm({ onDone }: { onDone: () => void }) {
  const { t } = useI18n();
  const { api } = useWorkspace().engine;
  const { running, run, error } = useAction(formatDesktopError);
  const [address, setAddress] = useState('');
  // Kept apart from the field's text: the remove button depends on what is stored, not on what is
  // being typed.
  const [savedAddress, setSavedAddress] = useState<string | null>(null);
  // The password is read from the input at submit and not copied into React state, so typing it
  // causes no render here.
  const password = useRef<HTMLInputElement>(null);

  useEffect(() => {
    getDesktopAddress(api).then(
      (found) => {
        setSavedAddress(found);
        // The address may arrive after typing has begun; what was typed wins. With nothing typed
        // and "pc:5900" found, the field becomes "pc:5900"; with nothing found it stays empty.
        setAddress((typed) => typed || (found ?? ''));
      },
      () => {},
    );
  }, [api]);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Only the address is trimmed, as spaces can belong to a password. An empty password field is
    // sent as an empty string.
    const fields = { address: address.trim(), password: password.current?.value ?? '' };
    if (await run('save', () => saveDesktop(api, fields))) onDone();
  };
  const remove = async () => {
    if (await run('forget', () => deleteDesktop(api))) onDone();
  };

  return (
    <form className="live-screen__form" autoComplete="off" onSubmit={submit}>
      <p>
        {t(
          'Любой компьютер, который показывает свой экран по VNC: сервер, рабочая станция, Mac с общим экраном.',
        )}
      </p>
      <TextField
        label={t('Адрес')}
        value={address}
        placeholder="192.168.1.20:5900"
        autoCapitalize="none"
        spellCheck={false}
        autoFocus
        required
        onChange={(event) => setAddress(event.target.value)}
      />
      <TextField
        ref={password}
        label={t('Пароль')}
        hint={t('Хранится в сейфе на этом компьютере. Без пароля оставьте пустым.')}
        type="password"
        autoComplete="off"
      />
      {error && (
        <p className="live-screen__problem" role="alert">
          {error}
        </p>
      )}
      <footer className="dialog-actions">
        {savedAddress && (
          <Button variant="ghost" disabled={running !== null} onClick={remove}>
            {t('Убрать')}
          </Button>
        )}
        <Button onClick={onDone}>{t('Отмена')}</Button>
        <Button type="submit" variant="primary" disabled={running !== null || !address.trim()}>
          {running === 'save' && <Spinner />} {t('Подключить')}
        </Button>
      </footer>
    </form>
  );
}
