/*
 * Draws the search bar of a chat together with the button that toggles it. useFindBar holds the
 * query and the open state, while its find store supplies the index and count of matches; keys and
 * arrow buttons both move through them with find.step. The button is placed in the chat header
 * through a portal, and an icon tells whether earlier messages are still missing from the search.
 */
import { ChevronDown, ChevronUp, CircleAlert, Search, X } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatShortcut } from '../../../shell/device/formatShortcut';
import { IconButton } from '../../../shell/kit/IconButton';
import { isComposingKey } from '../../../shell/kit/isComposingKey';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useChat } from '../../ChatParts';
import { useFindBar } from './useFindBar';
import './ChatFindBar.css';

export interface ChatFindBarProps {
  messages: Message[];
  threadId: string;
}

/**
 * The button that opens the search. It is rendered into the chat header, which belongs to another
 * component.
 */
function ToggleButton({ isOpen, onClick }: { isOpen: boolean; onClick: () => void }) {
  const { t } = useI18n();
  const [header, setHeader] = useState<Element | null>(null);
  // Looks for the header after each render, because it may mount later or be replaced when the
  // layout changes.
  useLayoutEffect(() => {
    // Without a dependency list this runs after every render. It doesn't loop, because setting the
    // same element again causes no further update.
    setHeader(document.querySelector('.chat-heading--566 .chat-heading__actions'));
  });
  // The first render always ends here, since the header is looked up only afterwards.
  if (!header) return null;
  return createPortal(
    <IconButton
      className="chat-find590-open"
      data-chat-find590-open
      label={t('mv4.find')}
      title={formatShortcut(t('Найти в чате (⌘F)'))}
      aria-pressed={isOpen}
      onClick={onClick}
    >
      <Search aria-hidden="true" />
    </IconButton>,
    header,
  );
}

/** Shows whether the whole thread is loaded and searched. */
function SearchStatusIcon() {
  const { t } = useI18n();
  const { engine, feed } = useChat();
  const hasEarlier = useStore(engine, (state) => state.selectedHasEarlier);
  const isLoading = useStore(feed.loading, (state) => state.isLoading);
  // Nothing earlier is left to load, so the search covers the whole thread.
  if (!hasEarlier) return <Search aria-hidden="true" />;
  if (isLoading) return <Spinner label={t('Загружаем ранние сообщения')} />;
  // Earlier messages exist but none are being loaded, so the matches come only from the loaded
  // part.
  const missing = t('Ранние сообщения не загрузились, поиск идёт без них');
  return (
    <span role="img" aria-label={missing} title={missing}>
      <CircleAlert aria-hidden="true" />
    </span>
  );
}

/** Searches the open thread and steps through the matches. */
export function ChatFindBar({ messages, threadId }: ChatFindBarProps) {
  const { t } = useI18n();
  const { isOpen, query, setQuery, input, open, close, find } = useFindBar(messages, threadId);
  const index = useStore(find.state, (state) => state.index);
  const count = useStore(find.state, (state) => state.count);

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing text, Enter, Escape and the arrows belong to it and must
    // not move the search.
    if (isComposingKey(event.nativeEvent)) return;
    const { key, shiftKey } = event;
    if (key === 'Escape') close();
    else if (key === 'ArrowUp') find.step(-1);
    else if (key === 'Enter' || key === 'ArrowDown') find.step(shiftKey ? -1 : 1);
    else return;
    // Reached only by the keys handled above. Other keys keep their default, so typing still
    // works. Stopping the event keeps handlers further up from also reacting, for example to
    // Escape.
    event.preventDefault();
    event.stopPropagation();
  };

  const field = t('Найти в этом чате');
  // The index starts at 0, so index 2 of 5 matches shows as 3 / 5. The text is displayed only when
  // the query is more than spaces.
  const result = count > 0 ? `${index + 1} / ${count}` : t('0 совпадений');
  return (
    <>
      <ToggleButton isOpen={isOpen} onClick={isOpen ? close : open} />
      {isOpen && (
        <search className="chat-find590" data-chat-find590 aria-label={t('mv4.find')}>
          <SearchStatusIcon />
          <input
            ref={input}
            data-chat-find590-input
            placeholder={field}
            aria-label={field}
            autoComplete="off"
            spellCheck={false}
            value={query}
            onChange={(event) => setQuery(event.target.value)}
            onKeyDown={onKeyDown}
          />
          <span className="chat-find590__count" data-chat-find590-count aria-live="polite">
            {query.trim() && result}
          </span>
          <IconButton
            data-chat-find590-prev
            label={t('Предыдущее совпадение')}
            disabled={count === 0}
            onClick={() => find.step(-1)}
          >
            <ChevronUp aria-hidden="true" />
          </IconButton>
          <IconButton
            data-chat-find590-next
            label={t('Следующее совпадение')}
            disabled={count === 0}
            onClick={() => find.step(1)}
          >
            <ChevronDown aria-hidden="true" />
          </IconButton>
          <IconButton data-chat-find590-close label={t('Закрыть поиск')} onClick={close}>
            <X aria-hidden="true" />
          </IconButton>
        </search>
      )}
    </>
  );
}
