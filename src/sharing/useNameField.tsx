/*
 * Keeps the typed name apart from the saved one, which comes from the engine's session, and writes
 * it back on request.
 */
import { useState } from 'react';
import { setOwnName } from '../engine/endpoints/devices';
import { getUserName } from '../engine/session';
import { useI18n } from '../i18n/I18nProvider';
import { TextField } from '../shell/kit/TextField';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';

/** Returns a text field for the name that other people see, and a function that saves it. */
export function useNameField(hint: string) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const savedName = useStore(engine, ({ session }) => getUserName(session));
  // Null until the user types, so the field follows the saved name. An empty string means that the
  // user has cleared it.
  const [typed, setTyped] = useState<string | null>(null);
  const name = typed ?? savedName;
  const isChanged = name.trim() !== savedName;
  return {
    savedName,
    isChanged,
    field: (
      <TextField
        label={t('Ваше имя')}
        hint={hint}
        placeholder={t('seq73.sponsor_name_ph')}
        autoComplete="nickname"
        maxLength={80}
        value={name}
        onChange={({ target }) => setTyped(target.value)}
      />
    ),
    save: async () => {
      if (!isChanged) return;
      await setOwnName(engine.api, name.trim());
      // Must follow the save, since `savedName` is read from the session. If saving fails, this is
      // skipped and the caller gets the error.
      await engine.checkSession();
    },
  };
}
