/*
 * Adds a model server under a name and address, then tries to move bots to it. The chosen kind
 * fills in the name and address, and decides whether a key is asked for or fixed values are sent
 * instead. Adding the server and moving bots share one action, yet only a failure to add keeps the
 * dialog open. A server that was added without moving bots ends with a notice.
 */
import { useState } from 'react';
import { addOpenAICompatible } from '../../../engine/endpoints/providers';
import { asRecord, nonEmptyText } from '../../../engine/records/coerce';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { ServerAddressField } from '../../../shell/kit/ServerAddressField';
import { TextField } from '../../../shell/kit/TextField';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { SecretField } from '../../fields';
import { applyConnectedProvider } from '../applyConnectedProvider';
import { isWebAddress } from '../keySections';
import { DialogForm } from './FormDialog';
import type { Action } from './ways';

const aboutLocal =
  'Ollama и LM Studio используют стандартные локальные адреса. Их служебные значения — не ключи. Другому серверу нужен ваш API-ключ.';

/**
 * One entry per server kind, with the texts and the values that prefill the form. A non-null sent
 * replaces the typed key in the request and hides the key field; null means that the field is
 * shown.
 */
const kinds = {
  custom: {
    option: 'OpenAI-compatible',
    about:
      'Подойдёт любой сервер с API, совместимым с OpenAI. Список моделей Tolva возьмёт у него.',
    name: 'Мой сервер',
    url: '',
    sent: null,
  },
  ollama: {
    option: 'Ollama',
    about: aboutLocal,
    name: 'Ollama',
    url: 'http://127.0.0.1:11434/v1',
    sent: { key: 'ollama', catalog: 'ollama', local: true },
  },
  lmstudio: {
    option: 'LM Studio',
    about: aboutLocal,
    name: 'LM Studio',
    url: 'http://127.0.0.1:1234/v1',
    sent: { key: 'lm-studio', catalog: 'lmstudio', local: true },
  },
  google: {
    option: 'Google AI Studio',
    about:
      'Для Google AI Studio уже указан проверенный OpenAI-совместимый адрес, нужен только ваш ключ.',
    name: 'Google AI Studio',
    url: 'https://generativelanguage.googleapis.com/v1beta/openai',
    sent: null,
  },
};
export type ServerKind = keyof typeof kinds;

interface ServerFormProps {
  action: Action;
  /** What was chosen in the dialog, which is open already. */
  chosen?: ServerKind;
  onClose: () => void;
}

/** Connects a model server by its address. */
export function ServerForm({ action, chosen, onClose }: ServerFormProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The chosen kind only sets the starting value, so a later change of the prop doesn't reset the
  // form. The name and address below start from the same entry.
  const [kind, setKind] = useState(chosen ?? 'custom');
  const [typedName, setName] = useState(() => t(kinds[kind].name));
  const [typedUrl, setUrl] = useState(kinds[kind].url);
  const [typedKey, setKey] = useState('');
  const { sent, about } = kinds[kind];
  const [displayName, url, key] = [typedName.trim(), typedUrl.trim(), typedKey.trim()];
  // Only this kind demands a key. A custom server may be added without one, and the local kinds
  // send their fixed values.
  const needsKey = kind === 'google';

  // Replaces everything typed so far, because each value belongs to the previous kind. Clearing
  // the key keeps one typed for one server from being sent to another, and the old error goes too.
  const choose = (next: ServerKind) => {
    setKind(next);
    setName(t(kinds[next].name));
    setUrl(kinds[next].url);
    setKey('');
    action.setError(null);
  };
  const add = async () => {
    // Taken before the request, so applyConnectedProvider gets the bots as they were before the
    // server existed.
    const { bots } = engine.get();
    const isAdded = await action.run('add', async () => {
      // Fixed values win over a typed key, and an empty key spreads to nothing, leaving the field
      // out of the request. Example: Ollama sends key 'ollama', catalog 'ollama' and local true
      // next to the name and address, while a custom server with the typed key 'abc' sends just
      // key 'abc' beside them.
      const body = { displayName, url, ...(sent ?? (key && { key })) };
      const answer = asRecord(await addOpenAICompatible(engine.api, body));
      // An answer without a usable id gives null, which skips the move and leads to the notice
      // below.
      const instanceId = nonEmptyText(answer.instanceId);
      // The server is there, also when no bot can be moved to it.
      const hasMoved =
        instanceId !== null &&
        (await applyConnectedProvider(engine, instanceId, displayName, true, bots).catch(
          () => false,
        ));
      // Reached both when the move failed and when it reported nothing moved. The action still
      // succeeds, so the form closes and the server isn't added a second time by a retry.
      if (!hasMoved) {
        engine.setNotice(t('Сервер добавлен. Проверьте его модели в списке провайдеров.'));
      }
    });
    // Runs after success and failure alike, so a key has to be typed again before a retry.
    setKey('');
    if (isAdded) onClose();
  };

  return (
    <DialogForm
      action={action}
      submitText={t('Добавить сервер')}
      isComplete={displayName !== '' && isWebAddress(url) && (!needsKey || key !== '')}
      onSubmit={add}
      onClose={onClose}
    >
      <p>{t(about)}</p>
      <ServerAddressField
        label={t('Адрес API')}
        data-autofocus=""
        autoFocus={chosen === 'custom'}
        placeholder="https://…/v1"
        hint={
          kind === 'custom' && t('Начинается с http:// или https://, обычно заканчивается на /v1.')
        }
        value={typedUrl}
        onValue={setUrl}
      />
      {!sent && (
        <SecretField
          label={t('API-ключ')}
          autoFocus={chosen === 'google'}
          hint={!needsKey && t('Если серверу ключ не нужен, оставьте поле пустым.')}
          value={typedKey}
          onChange={setKey}
        />
      )}
      <TextField
        label={t('Название')}
        value={typedName}
        maxLength={80}
        onChange={(event) => setName(event.target.value)}
      />
      {chosen !== 'google' && (
        <SelectField
          label={t('Тип сервера')}
          value={kind}
          disabled={action.running !== null}
          options={Object.entries(kinds).map(([id, { option }]) => [id, option])}
          onChange={(id) => choose(id as ServerKind)}
        />
      )}
    </DialogForm>
  );
}
