/*
 * Lets the user rename model servers, edit their models and headers, check their connection and
 * disconnect them. The list picks the editable servers from the engine store and renders one card
 * for each. A card keeps unsaved input apart from the `instance` prop, so a reload can bring new
 * server data without wiping an edit. The actions of a card go through one shared
 * `useServerAction`, which sends the change, refreshes the instances and holds the single error or
 * success text shown at the bottom.
 */
import { useState } from 'react';
import { checkInstance, getInstances, patchInstance } from '../../../engine/endpoints/providers';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { mergeList } from '../../../shell/kit/formEdits';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { DisconnectButton } from '../dialogs/DisconnectButton';
import { isCloudSurface } from '../surface';
import { HeadersForm } from './HeadersForm';
import { SaveButton } from './SaveButton';
import { isCustomServer, isLocalModelUrl, parseModelLines } from './serverRules';
import { useServerAction } from './useServerAction';

const getModelIds = ({ models }: ProviderInstance) => models.options.map(({ id }) => id);

/** The settings of one model server. Unsaved input stays when the server list reloads. */
export function CustomServerCard({ instance }: { instance: ProviderInstance }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { instanceId, displayName, url } = instance;
  // The save buttons, the headers form and the disconnect button share this object, so while one
  // action runs the save buttons of this card are disabled. Other cards have their own.
  const server = useServerAction(instanceId);
  // The returned ref goes on the block with `tabIndex={-1}`, which code can focus although the Tab
  // key skips it.
  const fields = useFocusAfterBusy(server.action.running !== null);
  // Null means the field is untouched and follows `displayName`. An empty string is a real edit,
  // so clearing the field does not bring the old name back.
  const [typedName, setName] = useState<string | null>(null);
  /** The changed list, and the saved models at the start of the change. */
  const [typedModels, setModels] = useState<{ before: string[]; text: string } | null>(null);
  const name = (typedName ?? displayName).trim();
  const savedModels = getModelIds(instance);
  // Untouched text follows the saved list: models `a` and `b` show as two lines. Once edited, the
  // typed text is kept exactly as entered and is parsed only on saving.
  const models = typedModels?.text ?? savedModels.join('\n');
  // A server on `localhost` can only be reached if the engine runs on the same computer.
  const isUnreachable = isLocalModelUrl(url) && isCloudSurface() && !engine.loopbackEngine;

  // `typedName` is the value from the render in which the button was clicked, while `now` is the
  // current one. If `b` was sent and the field now holds `b2`, they differ and `b2` stays. If they
  // match, null makes the field follow the server again. A failed save changes nothing in the
  // field.
  const saveName = async () => {
    const isSaved = await server.save('name', { displayName: name }, t('Название сохранено.'));
    // Keeps what the user has typed during the request.
    if (isSaved) setName((now) => (now === typedName ? null : now));
  };
  // Saves the user's changes on top of the engine's current list instead of overwriting it.
  // Loading the list is part of the action, so if it fails, the error is shown like that of the
  // save itself.
  const saveModels = async () => {
    const save = async () => {
      const instances = await getInstances(engine.api);
      // Falls back to the rendered instance if the engine's list no longer has this id.
      const latest = instances.find((one) => one.instanceId === instanceId) ?? instance;
      // The list from when the edit began, kept through later keystrokes. A newer list here would
      // make models added elsewhere look as if the user had removed them.
      const before = typedModels?.before ?? savedModels;
      // With `a`, `c` in the engine, `a` before the edit and `b` typed, the result is `c`, `b`:
      // `a` was removed by the user, `c` was added elsewhere and stays.
      const merged = mergeList(getModelIds(latest), before, parseModelLines(models));
      await patchInstance(engine.api, instanceId, { models: merged });
    };
    // Compares object identity, which works because each change event creates a new object. Text
    // typed during the request therefore stays, together with its `before` list.
    if (await server.act('models', save, t('Модели сохранены.')))
      setModels((now) => (now === typedModels ? null : now));
  };

  return (
    <details className="parity-server-656" data-r19j-server={instanceId}>
      <summary>
        <strong>{displayName}</strong>
        {url && ` · ${url}`}
      </summary>
      <div ref={fields} tabIndex={-1} className="provider-form">
        {isUnreachable && (
          <p role="note" data-r19j-loopback-note="">
            {t(
              'Этот адрес указывает на ваш компьютер. Облачный Tolva до него не дотянется — запустите Tolva Desktop на том компьютере или откройте сервер по публичному адресу.',
            )}
          </p>
        )}
        <div className="provider-actions">
          <SaveButton
            kind="check"
            server={server}
            data-r19j-server-check=""
            onClick={() =>
              server.act(
                'check',
                () => checkInstance(engine.api, instanceId),
                t('Подключение проверено.'),
              )
            }
          >
            {t('Проверить подключение')}
          </SaveButton>
          <DisconnectButton instance={instance} action={server.action} />
        </div>
        <div className="provider-line">
          <TextField
            label={t('Название')}
            maxLength={80}
            value={typedName ?? displayName}
            onChange={(event) => setName(event.target.value)}
          />
          <SaveButton
            kind="name"
            server={server}
            disabled={!name || name === displayName}
            onClick={saveName}
          >
            {t('Сохранить название')}
          </SaveButton>
        </div>
        <HeadersForm instance={instance} server={server} />
        <TextArea
          label={t('Модели (по одной в строке)')}
          className="parity-models-656"
          data-r19j-server-models=""
          rows={4}
          spellCheck={false}
          value={models}
          onChange={(event) =>
            setModels({ before: typedModels?.before ?? savedModels, text: event.target.value })
          }
        />
        <div className="provider-actions">
          <SaveButton
            kind="models"
            server={server}
            disabled={!models.trim()}
            data-r19j-models-save=""
            onClick={saveModels}
          >
            {t('Сохранить модели')}
          </SaveButton>
        </div>
        {server.action.error && <p role="alert">{server.action.error}</p>}
        {server.action.done && (
          <p className="provider-good" role="status">
            {server.action.done}
          </p>
        )}
      </div>
    </details>
  );
}

/** The settings of the user's own model servers. */
export function CustomServersList() {
  const { t } = useI18n();
  const instances = useStore(useWorkspace().engine, (state) => state.instances);
  // Leaves out built-in providers as well as servers that are read-only or marked as missing,
  // since the cards offer changes to the server.
  const servers = instances.filter((one) => isCustomServer(one) && !one.readOnly && !one.missing);
  // Without a server to edit, the whole section disappears, heading included.
  if (servers.length === 0) return null;
  return (
    <section className="surface-card settings-card advanced-card" data-r19j-servers="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Ваши серверы')}</span>
        <h3>{t('Заголовки, модели и подключение')}</h3>
      </header>
      {servers.map((instance) => (
        <CustomServerCard key={instance.instanceId} instance={instance} />
      ))}
    </section>
  );
}
