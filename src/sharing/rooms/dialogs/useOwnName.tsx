import { useState } from 'react';
import { giveName } from '../../../engine/endpoints/devices';
import { useI18n } from '../../../i18n/I18nProvider';
import { TextField } from '../../../shell/kit/TextField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

/** Asks those who invite others and have no name yet what to call them; they may leave it empty. */
export function useOwnName() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isNameless = useStore(
    engine,
    ({ session }) => session && !('name' in session && session.name),
  );
  const [name, setName] = useState('');
  const given = name.trim();
  return {
    field: isNameless && (
      <TextField
        label={t('Ваше имя')}
        hint={t('Так вас увидят те, кого вы пригласите. Можно не указывать.')}
        placeholder={t('seq73.sponsor_name_ph')}
        autoComplete="nickname"
        maxLength={80}
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
    ),
    /** Comes before the invitation, which names its sender. */
    save: async () => {
      if (!isNameless || !given) return;
      await giveName(engine.api, given);
      await engine.checkSession();
    },
  };
}
