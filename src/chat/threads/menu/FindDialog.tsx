import { useDeferredValue, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { authorName } from '../../message/authorName';
import { jumpToMessage } from '../../tools/outline/jumpToMessage';
import { findMessages } from './findMessages';
import { useThreadName } from './useThreadName';
import '../../../shell/kit/Field.css';
import './FindDialog.css';

interface FindDialogProps {
  onClose: () => void;
}

/** Searches the loaded messages of the thread and jumps to a selected one. */
export function FindDialog({ onClose }: FindDialogProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const messages = useStore(engine, (state) => state.selectedMessages);
  const botName = useStore(engine, (state) => state.selectedBot?.name);
  const name = useThreadName(engine);
  const [query, setQuery] = useState('');
  const found = findMessages(messages, useDeferredValue(query));
  const field = useRef<HTMLInputElement>(null);
  // The dialog focuses itself when it opens. An effect runs later, so it can move the focus to
  // the search field.
  useEffect(() => field.current?.focus(), []);
  const title = t('Найти в диалоге');
  const open = (id: string) => {
    onClose();
    // The dialog closes after this task, so the jump has to wait.
    setTimeout(() => void jumpToMessage(id, [query]));
  };
  return (
    <AppModal title={title} eyebrow={name} className="conversation-find-463" onClose={onClose}>
      <input
        ref={field}
        type="search"
        className="text-input"
        placeholder={title}
        aria-label={title}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      {found.length === 0 && (
        <p className="conversation-find-463__none" role="status">
          {query.trim()
            ? t('Совпадений пока нет')
            : t('Введите текст для поиска по загруженным сообщениям')}
        </p>
      )}
      <ul className="conversation-find-results-463">
        {found.map(({ message, excerpt }) => (
          <li key={message.id}>
            <button type="button" onClick={() => open(message.id)}>
              <strong>
                {authorName(message, { you: t('r20a.you_label'), bot: botName ?? '' })}
              </strong>
              <span>{excerpt}</span>
            </button>
          </li>
        ))}
      </ul>
    </AppModal>
  );
}
