/*
 * Takes a provider key, tests it on request and saves it to the provider configuration. Both
 * actions send the trimmed text of one password field and share one `useAction`, whose `running`
 * value disables both buttons while either is at work. A test is optional and only shows its
 * answer; saving sends the key first and then tells the parent through `onSaved`.
 */
import { type FormEvent, useState } from 'react';
import { testProviderKey } from '../../engine/endpoints/providers';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { isKeyTestable, providerKeyPayload } from './keySections';

interface KeyFormProps {
  /** The group of the configuration that holds the key. */
  section: string;
  submit: string;
  /** Told once the engine has the key. */
  onSaved: () => Promise<void>;
}

/** Takes a key of a maker. It goes to the engine and never comes back. */
export function KeyForm({ section, submit, onSaved }: KeyFormProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Also false while the configuration is not loaded yet.
  const isReplacing = useStore(settingsStore, ({ config }) =>
    Boolean(config?.keys[section as keyof typeof config.keys]?.configured),
  );
  const [key, setKey] = useState('');
  // Holds only good news. A rejected key goes to `error`, which is shown as an alert.
  const [verdict, setVerdict] = useState<string | null>(null);
  const { running, run, error, setError } = useAction();
  // Text made only of spaces becomes empty here, which disables both buttons.
  const sent = key.trim();

  const test = () =>
    run('test', async () => {
      // Otherwise an earlier success could stand next to a new error.
      setVerdict(null);
      const { ok, check, reason } = await testProviderKey(engine.api, {
        provider: section,
        key: sent,
      });
      // `||` instead of `??` makes an empty text from the engine fall back to the standard message
      // as well.
      if (ok) setVerdict(check || t('Провайдер принял ключ. Теперь сохраните его.'));
      else {
        const why = reason || t('провайдер отклонил ключ');
        setError(t('Ключ не прошёл проверку: {value0}', { value0: why }));
      }
    });
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!sent) return;
    await run('save', async () => {
      await settingsStore.saveProviderConfig(
        providerKeyPayload({ section, key: sent, isReplacing }),
      );
      // Reached only if saving did not throw.
      await onSaved();
    });
    setKey('');
  };
  return (
    <form className="provider-form" onSubmit={save}>
      <TextField
        label={t('API-ключ')}
        type="password"
        autoComplete="new-password"
        autoFocus
        placeholder={t('Вставьте ключ провайдера')}
        hint={
          isReplacing
            ? t(
                'Ключ уже сохранён. Новое значение заменит его только после успешного ответа движка.',
              )
            : undefined
        }
        value={key}
        onChange={(event) => {
          setKey(event.target.value);
          // The verdict was about the previous text and says nothing about an edited key.
          setVerdict(null);
        }}
      />
      {verdict && <p role="status">{verdict}</p>}
      {error && <p role="alert">{error}</p>}
      <div className="settings-card__actions">
        {isKeyTestable(section) && (
          <Button disabled={running !== null || !sent} onClick={test}>
            {running === 'test' && <Spinner />}
            {t('Проверить ключ')}
          </Button>
        )}
        <Button variant="primary" type="submit" disabled={running !== null || !sent}>
          {running === 'save' && <Spinner />}
          {submit}
        </Button>
      </div>
    </form>
  );
}
