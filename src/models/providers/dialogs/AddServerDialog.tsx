import { type FormEvent, useState } from 'react';
import { addOpenAICompatible } from '../../../engine/endpoints/providers';
import { asRecord, nonEmptyText } from '../../../engine/records/coerce';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Field } from '../../../shell/kit/Field';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { applyConnectedProvider } from '../applyConnectedProvider';
import { isWebAddress } from '../keySections';
import { ProviderModal } from './ProviderModal';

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
type Kind = keyof typeof kinds;

/** Connects a model server by its address. */
export function AddServerDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [kind, setKind] = useState<Kind>('ollama');
  const [name, setName] = useState(kinds.ollama.name);
  const [url, setUrl] = useState(kinds.ollama.url);
  const [key, setKey] = useState('');
  const { running, error, run, setError } = useAction();
  const isBusy = running !== null;
  const { sent } = kinds[kind];
  const isReady = name.trim() && isWebAddress(url) && (sent || key.trim());

  const choose = (next: Kind) => {
    setKind(next);
    setName(t(kinds[next].name));
    setUrl(kinds[next].url);
    setKey('');
    setError(null);
  };
  const add = async (event: FormEvent) => {
    event.preventDefault();
    const displayName = name.trim();
    const isAdded = await run('add', async () => {
      const body = { displayName, url: url.trim(), ...(sent ?? { key: key.trim() }) };
      const answer = asRecord(await addOpenAICompatible(engine.api, body));
      const instanceId = nonEmptyText(answer.instanceId);
      // The server is there, also when no bot can be moved to it.
      const hasMoved =
        instanceId !== null &&
        (await applyConnectedProvider(engine, instanceId, displayName).catch(() => false));
      if (!hasMoved) {
        engine.setNotice(t('Сервер добавлен. Проверьте его модели в списке провайдеров.'));
      }
    });
    setKey('');
    if (isAdded) onClose();
  };

  return (
    <ProviderModal
      eyebrow={t('Ваши серверы моделей')}
      title={t('Добавить настоящий адрес')}
      isBusy={isBusy}
      onClose={onClose}
    >
      <form className="provider-form" onSubmit={add}>
        <p>
          {t(
            'Ollama и LM Studio используют стандартные локальные адреса. Их служебные значения — не ключи. Другому серверу нужен ваш API-ключ.',
          )}{' '}
          {t(
            'Для Google AI Studio уже указан проверенный OpenAI-совместимый адрес, нужен только ваш ключ.',
          )}
        </p>
        <Field label={t('Тип сервера')}>
          {(control) => (
            <select
              {...control}
              className="text-input"
              value={kind}
              disabled={isBusy}
              onChange={(event) => choose(event.target.value as Kind)}
            >
              {Object.entries(kinds).map(([id, { option }]) => (
                <option key={id} value={id}>
                  {option}
                </option>
              ))}
            </select>
          )}
        </Field>
        <TextField
          label={t('Название')}
          value={name}
          maxLength={80}
          onChange={(event) => setName(event.target.value)}
        />
        <TextField
          label={t('Адрес API')}
          type="url"
          placeholder="https://…/v1"
          value={url}
          onChange={(event) => setUrl(event.target.value)}
        />
        {!sent && (
          <TextField
            label={t('API-ключ')}
            type="password"
            autoComplete="new-password"
            value={key}
            onChange={(event) => setKey(event.target.value)}
          />
        )}
        {error && <p role="alert">{error}</p>}
        <footer className="dialog-actions">
          <Button disabled={isBusy} onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant="primary" type="submit" disabled={isBusy || !isReady}>
            {isBusy && <Spinner />}
            {t('Добавить сервер')}
          </Button>
        </footer>
      </form>
    </ProviderModal>
  );
}
