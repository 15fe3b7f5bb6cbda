import { useDeferredValue, useEffect, useRef, useState } from 'react';
import type { Message } from '../../../engine/records/types';
import { defaultGreetingText } from '../../../i18n/botText';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { AppModal } from '../../../shell/kit/AppModal';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { authorName } from '../../message/authorName';
import { jumpToMessage } from '../../tools/outline/jumpToMessage';
import { plainSnippet } from '../../tools/outline/plainSnippet';
import { useThreadName } from './useThreadName';
import '../../../shell/kit/Field.css';
import './FindDialog.css';

const CHARS_BEFORE = 60;
const EXCERPT_LENGTH = 240;

/** Returns the text around a match. */
function getExcerpt(text: string, at: number): string {
  const start = at > CHARS_BEFORE ? at - CHARS_BEFORE : 0;
  const words = plainSnippet(text.slice(start, start + 2 * EXCERPT_LENGTH), EXCERPT_LENGTH);
  return start > 0 ? `…${words}` : words;
}

interface FoundMessage {
  message: Message;
  excerpt: string;
}

/**
 * Returns the messages that contain the text, in the order of the feed. Tool steps are not
 * searched.
 */
function findMessages(messages: Message[], query: string): FoundMessage[] {
  const searchText = query.trim().toLocaleLowerCase();
  if (!searchText) return [];
  return messages.flatMap((message) => {
    if (message.kind === 'activity') return [];
    const text = message.text === defaultGreetingText ? translate(message.text) : message.text;
    const at = text.toLocaleLowerCase().indexOf(searchText);
    return at < 0 ? [] : [{ message, excerpt: getExcerpt(text, at) }];
  });
}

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
