/*
 * Registers a model server from a preset or from an address typed by the user. The chosen kind
 * fills in the name and address and decides whether a key must be typed or fixed values are sent
 * instead. On submit the server is added, the instance list is refreshed and a notice is set, all
 * inside one action whose error and running state the form shows.
 */
import { useState } from 'react';
import { addOpenAICompatible } from '../../../engine/endpoints/providers';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { ServerAddressField } from '../../../shell/kit/ServerAddressField';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { SecretField } from '../../formFields';
import { isWebAddress } from '../keySections';
import { FormDialog } from './FormDialog';

/**
 * The sent field separates two groups. An object holds fixed values for a local server, so no key
 * field appears; null means that the user has to enter a key. Name and url are only starting
 * values and can be edited.
 */
const kinds = {
  ollama: {
    option: 'Ollama',
    name: 'Ollama',
    url: 'http://127.0.0.1:11434/v1',
    sent: { key: 'ollama', catalog: 'ollama', local: true },
  },
  lmstudio: {
    option: 'LM Studio',
    name: 'LM Studio',
    url: 'http://127.0.0.1:1234/v1',
    sent: { key: 'lm-studio', catalog: 'lmstudio', local: true },
  },
  google: {
    option: 'Google AI Studio',
    name: 'Google AI Studio',
    url: 'https://generativelanguage.googleapis.com/v1beta/openai',
    sent: null,
  },
  custom: { option: 'OpenAI-compatible', name: 'Мой сервер', url: '', sent: null },
};
type ServerKind = keyof typeof kinds;

/** Connects a model server by its address. */
export function AddServerDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [kind, setKind] = useState<ServerKind>('ollama');
  const [typedName, setName] = useState(kinds.ollama.name);
  const [typedUrl, setUrl] = useState(kinds.ollama.url);
  const [typedKey, setKey] = useState('');
  const action = useAction();
  const { sent } = kinds[kind];
  // The trimmed values are the ones validated and sent, while the fields keep the raw text, so
  // typing a space is not undone. A name of spaces alone counts as empty and blocks the submit.
  const [displayName, url, key] = [typedName.trim(), typedUrl.trim(), typedKey.trim()];

  // Resets everything that depends on the kind. In particular, a key entered for one server is not
  // carried over to the address of another, and an old error does not remain beside new values.
  const choose = (next: ServerKind) => {
    setKind(next);
    setName(t(kinds[next].name));
    setUrl(kinds[next].url);
    setKey('');
    action.setError(null);
  };
  const add = async () => {
    const isAdded = await action.run('add', async () => {
      // For Ollama the request carries the name, the address, key "ollama", catalog "ollama" and
      // local true. For a custom server sent is null, so it carries the name, the address and the
      // typed key, without catalog or local.
      await addOpenAICompatible(engine.api, { displayName, url, ...(sent ?? { key }) });
      await engine.refreshInstances();
      engine.setNotice(t('Сервер добавлен. Проверьте его модели в списке провайдеров.'));
    });
    // The key is dropped from the state after a failure as well. The name and address stay, but a
    // kind that needs a key cannot be submitted again until it is retyped.
    setKey('');
    if (isAdded) onClose();
  };

  return (
    <FormDialog
      eyebrow={t('Ваши серверы моделей')}
      title={t('Добавить адрес')}
      action={action}
      submitText={t('Добавить сервер')}
      isComplete={displayName !== '' && isWebAddress(url) && (sent !== null || key !== '')}
      onSubmit={add}
      onClose={onClose}
    >
      <p>
        {t(
          'Ollama и LM Studio используют стандартные локальные адреса. Их служебные значения — не ключи. Другому серверу нужен ваш API-ключ.',
        )}{' '}
        {t(
          'Для Google AI Studio уже указан проверенный OpenAI-совместимый адрес, нужен только ваш ключ.',
        )}
      </p>
      <SelectField
        label={t('Тип сервера')}
        value={kind}
        disabled={action.running !== null}
        options={Object.entries(kinds).map(([id, { option }]) => [id, option])}
        onChange={(id) => choose(id as ServerKind)}
      />
      <TextField
        label={t('Название')}
        value={typedName}
        maxLength={80}
        onChange={(event) => setName(event.target.value)}
      />
      <ServerAddressField
        label={t('Адрес API')}
        placeholder="https://…/v1"
        value={typedUrl}
        onValue={setUrl}
      />
      {!sent && (
        <SecretField
          label={t('API-ключ')}
          hint={kind === 'custom' && t('Если серверу не нужен ключ, введите любое слово.')}
          value={typedKey}
          onChange={setKey}
        />
      )}
    </FormDialog>
  );
}
