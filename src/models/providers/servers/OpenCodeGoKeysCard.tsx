/*
 * Lists the names of the saved gateway keys and lets the user add or delete one. The names come
 * from the settings config, and the card is shown only while the engine has the `opencodeGo`
 * instance. Adding and deleting both use `save`, where an empty value means deletion. After the
 * config is stored, the media models are loaded again. The name of the key also serves as the name
 * of the running action, which decides where the spinner appears.
 */
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Row } from '../../../shell/kit/Row';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { normalizeOpenCodeKeyName, openCodeKeyPayload } from './serverRules';

const gateway = 'OpenCode Go';
/**
 * One shared array, so the selector below returns the same value each time. A new `[]` on each
 * call would be a different object and could look like a change of the store.
 */
const none: string[] = [];

/**
 * Saves API keys for the OpenCode Go gateway, which passes requests on to other providers. Each
 * key is identified by the name of its environment variable.
 */
export function OpenCodeGoKeysCard() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const isOffered = useStore(engine, ({ instances }) =>
    instances.some(({ instanceId }) => instanceId === 'opencodeGo'),
  );
  const saved = useStore(settingsStore, (s) => s.config?.parity656.opencodeProviderKeys ?? none);
  const [typedName, setName] = useState('');
  const [typedValue, setValue] = useState('');
  const { running, run, error } = useAction();
  // Null while the typed text is not a valid name, which disables the add button and shows the
  // hint. `OPEN-ROUTER KEY` becomes `OPEN_ROUTER_KEY`, so the saved name can differ from the text
  // in the field.
  const name = normalizeOpenCodeKeyName(typedName);
  const value = typedValue.trim();
  // Stays below the hooks, which must run in the same order whether or not the card is shown.
  if (!isOffered) return null;

  // Adds, replaces or deletes one key, depending on whether `keyValue` is empty. The order of the
  // steps decides what is left in the form.
  const save = async (keyName: string, keyValue: string) => {
    await run(keyName, async () => {
      await settingsStore.saveProviderConfig(openCodeKeyPayload(keyName, keyValue));
      // Runs only once the key is stored, so after a failed save the name is still there for
      // another try. It comes before the media models load, so a failure there does not bring the
      // name back. A deletion skips it, because the field may hold the name of another key.
      if (keyValue) setName('');
      await settingsStore.loadMediaModels();
    });
    // The secret leaves the field after a success, a failure or a deletion, so the user has to
    // enter it again to retry.
    setValue('');
  };
  const add = (event: FormEvent) => {
    event.preventDefault();
    // An empty value must not get through here, because `save` would treat it as a deletion of the
    // named key.
    if (name && value) void save(name, value);
  };

  // While an action runs, its key name picks the spinner: a name already in `saved` marks that
  // row, and a new name marks the add button. All the buttons stay disabled until it ends.
  return (
    <section className="surface-card settings-card advanced-card" data-r19j-opencode-keys="">
      <header className="settings-card__head">
        <span className="eyebrow">{gateway}</span>
        <h3>{t('Ключи провайдеров OpenCode')}</h3>
      </header>
      <p>
        {t(
          'OpenCode берёт ключ по имени переменной (например, OPENROUTER_API_KEY). После сохранения значение не показывается.',
        )}
      </p>
      {saved.length === 0 ? (
        <p>{t('Ключей пока нет.')}</p>
      ) : (
        <ul className="rows rows--plain parity-list-656">
          {saved.map((key) => (
            <Row
              as="li"
              key={key}
              title={<code>{key}</code>}
              end={<Pill tone="success">{t('Ключ сохранён')}</Pill>}
              actions={
                <Button
                  variant="ghost"
                  size="sm"
                  data-r19j-opencode-remove={key}
                  aria-label={`${t('Удалить')}: ${key}`}
                  disabled={running !== null}
                  onClick={() => save(key, '')}
                >
                  {running === key && <Spinner />}
                  {t('Удалить')}
                </Button>
              }
            />
          ))}
        </ul>
      )}
      <form className="provider-form" onSubmit={add}>
        <TextField
          label={t('Имя переменной')}
          placeholder="OPENROUTER_API_KEY"
          maxLength={64}
          autoComplete="off"
          spellCheck={false}
          data-r19j-opencode-name=""
          value={typedName}
          hint={
            typedName && !name ? (
              <span role="status">
                {t('Только латиница, цифры и _, от 2 символов, начинается с буквы.')}
              </span>
            ) : undefined
          }
          onChange={(event) => setName(event.target.value.toUpperCase())}
        />
        <TextField
          label={t('Ключ')}
          type="password"
          autoComplete="new-password"
          data-r19j-opencode-value=""
          value={typedValue}
          onChange={(event) => setValue(event.target.value)}
        />
        {error && <p role="alert">{error}</p>}
        <div className="provider-actions">
          <Button type="submit" disabled={running !== null || !name || !value}>
            {running !== null && !saved.includes(running) && <Spinner />}
            {t('Добавить ключ')}
          </Button>
        </div>
      </form>
    </section>
  );
}
