/*
 * Shows whether a cloud computer key is stored and lets the user replace or delete it. The stored
 * state comes from the `box` part of the settings config, while the typed key lives only in this
 * component until it is submitted. Saving and deleting take the same path through `save`, which
 * sends a token to the settings store, and an empty token means deletion. `useAction` supplies the
 * running state that disables the buttons and the error text under the field.
 */
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { CLOUD_KEY_PREFIX, needsCloudKeyPrefixWarning } from './serverRules';

const service = 'Boat';

/** Saves the key of the cloud computer service. */
export function CloudComputerKeyCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // Undefined while no config is loaded, in which case the card renders nothing.
  const box = useStore(settingsStore, ({ config }) => config?.parity656.box);
  const [typedKey, setKey] = useState('');
  const [isSaved, setSaved] = useState(false);
  const { running, run, error } = useAction();
  const isBusy = running !== null;
  // The trimmed key is what gets checked, warned about and sent, so a field with only spaces
  // counts as empty and keeps the save button disabled.
  const key = typedKey.trim();
  // This return has to stay below the hooks, because React needs the same hooks to run in the same
  // order on each render.
  if (!box?.present) return null;

  // The order of the cases matters: a computer included in the plan needs no key, so that text
  // wins even if a key is configured.
  const about = () => {
    if (box.included) return t('Облачный компьютер включён в ваш тариф.');
    if (!box.configured) {
      return t('Добавьте ключ Boat, чтобы боты могли работать на облачном компьютере.');
    }
    // With the hint `ab12` the text ends in ` (…ab12)`.
    return t('Ключ Boat сохранён{value0}.', { value0: box.hint && ` (…${box.hint})` });
  };
  // Hides the earlier success message first, so it can't be mistaken for the result of this
  // request. The field is emptied after a failure as well as after a success, so a secret does not
  // stay in the form, and deleting also discards a key that was typed but not saved.
  const save = async (token: string) => {
    setSaved(false);
    setSaved(await run('save', () => settingsStore.saveProviderConfig({ box: { token } })));
    setKey('');
  };
  return (
    <section className="surface-card settings-card advanced-card" data-r19j-boat="">
      <header className="settings-card__head">
        <span className="eyebrow">{service}</span>
        <h3>{t('Облачный компьютер')}</h3>
      </header>
      <p>{about()}</p>
      <form
        className="provider-form"
        onSubmit={(event: FormEvent) => {
          event.preventDefault();
          // Repeats the button's check for an empty key, because an empty token sent from here
          // would delete the saved one.
          if (key) void save(key);
        }}
      >
        <TextField
          label={t('Ключ Boat')}
          type="password"
          autoComplete="new-password"
          placeholder={`${CLOUD_KEY_PREFIX}…`}
          data-r19j-boat-token=""
          value={typedKey}
          hint={
            needsCloudKeyPrefixWarning(key) ? (
              <span role="status" data-r19j-boat-warning="">
                {t(
                  'Обычно ключ начинается с {value0}. Проверьте, что он скопирован целиком; сохранить можно и так.',
                  { value0: CLOUD_KEY_PREFIX },
                )}
              </span>
            ) : undefined
          }
          onChange={(event) => setKey(event.target.value)}
        />
        {error && <p role="alert">{error}</p>}
        <div className="provider-actions">
          <Button type="submit" disabled={isBusy || !key}>
            {isBusy && <Spinner />}
            {t('Сохранить ключ')}
          </Button>
          {box.configured && (
            <Button variant="ghost" disabled={isBusy} onClick={() => save('')}>
              {t('Удалить')}
            </Button>
          )}
          {isSaved && <span role="status">{t('Сохранено')}</span>}
        </div>
      </form>
    </section>
  );
}
