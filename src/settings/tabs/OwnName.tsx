/*
 * Holds a draft of the name, sends it trimmed to the engine and then checks the session again.
 * `useAction` covers both steps, so the button stays locked until the second one ends.
 */
import { type FormEvent, useState } from 'react';
import { giveName } from '../../engine/endpoints/devices';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Lets whoever is signed in say what others shall call them. */
export function OwnName({ known }: { known: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  // `known` only fills the first draft; a later change of the prop does not replace what is typed.
  const [name, setName] = useState(known);
  const save = (event: FormEvent) => {
    event.preventDefault();
    void run('name', async () => {
      // The order matters: the session is checked after the name is stored, and not at all if
      // storing fails.
      await giveName(engine.api, name.trim());
      await engine.checkSession();
    });
  };
  // Spaces around an otherwise unchanged name do not enable the button.
  return (
    <form className="settings-card own-name" onSubmit={save}>
      <TextField
        label={t('Ваше имя')}
        hint={t('Так вас видят в общих комнатах и те, с кем вы делитесь ботами.')}
        placeholder={t('seq73.sponsor_name_ph')}
        autoComplete="nickname"
        maxLength={80}
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <Button type="submit" disabled={running !== null || name.trim() === known}>
        {t('Сохранить')}
      </Button>
      {error && <FormError>{error}</FormError>}
    </form>
  );
}
