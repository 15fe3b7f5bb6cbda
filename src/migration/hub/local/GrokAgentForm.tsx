/*
 * A form that creates one bot from the name of a detected agent. The name fills in all three
 * fields, which the user can edit before the bot is created through the settings store. On success
 * the form is closed first, then the parent learns the new id, and the text for the notice is
 * returned to the action.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { LocalAction } from './useLocalAction';

interface GrokAgentFormProps {
  /**
   * The name of the agent that was found. It is used for the first values of the fields and in the
   * legend.
   */
  source: string;
  action: LocalAction;
  onClose: () => void;
  /** Called with the id of the new bot if the engine returns it. */
  onCreated: (id: string) => void;
}

/**
 * Creates a bot to replace an agent that was found in Grok Bot. Its chats and files are imported
 * separately.
 */
export function GrokAgentForm({ source, action, onClose, onCreated }: GrokAgentFormProps) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // The source sets just the first value. If it changes while the form stays mounted, the fields
  // keep what they hold.
  const [name, setName] = useState(source);
  const [title, setTitle] = useState(`${source} · Tolva`);
  // The function makes the translation run on the first render alone. A later change of language
  // does not alter the description, so edits by the user are kept.
  const [description, setDescription] = useState(() =>
    t(
      'Ассистент Tolva на основе найденного бота {value0}. История и файлы переносятся отдельно и только по вашей просьбе.',
      { value0: source },
    ),
  );
  const create = () =>
    action.runWithNotice('agent', async () => {
      // The trimmed name is both saved and shown in the notice, where it fills the placeholder of
      // the same name.
      const value0 = name.trim();
      const fields = { name: value0, title: title.trim(), description: description.trim() };
      const { id } = await settingsStore.createBot(fields);
      // This line is reached after the bot exists. If createBot fails, the form stays open with
      // the text the user has typed.
      onClose();
      if (id) onCreated(id);
      // Without an id the parent cannot select the new bot, so the text asks the user to choose it
      // in the list.
      return id
        ? t('Агент «{value0}» создан и выбран для отдельного переноса.', { value0 })
        : t('Агент «{value0}» создан. Выберите его в списке перед переносом.', { value0 });
    });
  // A name or title made up of spaces keeps the create button disabled, while the description may
  // be empty.
  return (
    <fieldset className="local-form">
      <legend>
        <span className="eyebrow">{t('Новый агент')}</span>
        {t('Новый агент на основе {value0}', { value0: source })}
      </legend>
      <TextField
        label={t('Имя')}
        maxLength={80}
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <TextField
        label={t('Должность')}
        maxLength={80}
        value={title}
        onChange={({ target }) => setTitle(target.value)}
      />
      <TextArea
        label={t('Описание')}
        rows={3}
        value={description}
        onChange={({ target }) => setDescription(target.value)}
      />
      <p>
        {t('Создаётся один агент с обычными настройками. История и файлы сами не переносятся.')}
      </p>
      <div className="settings-card__actions">
        <Button variant="ghost" disabled={action.running !== null} onClick={onClose}>
          {t('Отмена')}
        </Button>
        <Button
          disabled={action.running !== null || !name.trim() || !title.trim()}
          onClick={create}
        >
          {action.running === 'agent' && <Spinner />}
          {t('Создать одного агента')}
        </Button>
      </div>
    </fieldset>
  );
}
