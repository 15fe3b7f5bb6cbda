/*
 * Provides the controlled search form and the row of chips below it. Both report a task to their
 * parent and hold no search state: the text and the active query come in as props. The one local
 * state is whether the code entry is open, which matters to visitors without a workspace, because
 * signed-in users get a dialog instead.
 */
import { KeyRound, Search, X } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { openCodeDialog } from '../privateBots/openCodeDialog';
import { PublicCodeEntry } from './PublicCodeEntry';
import { useOptionalWorkspace } from './useOptionalWorkspace';

/**
 * These are translation keys. The translated label is what gets searched, so the task depends on
 * the language.
 */
const exampleTasks = [
  'Найти отель и рейс',
  'Проверить договор',
  'Проверить остатки на складе',
  'Разобрать почту',
];

interface TaskSearchProps {
  text: string;
  onTextChange: (text: string) => void;
  onSearch: (task: string) => void;
}

export function TaskSearch({ text, onTextChange, onSearch }: TaskSearchProps) {
  const { t } = useI18n();
  const reset = t('Сбросить поиск');
  return (
    // biome-ignore lint/a11y/useSemanticElements: many browsers do not support the `search` element yet
    <form
      role="search"
      className="r19-search"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Passes the text as typed, without trimming. An empty field therefore searches for '',
        // which shows all bots.
        onSearch(text);
      }}
    >
      <Search aria-hidden="true" />
      <input
        className="text-input"
        value={text}
        placeholder={t('Опишите задачу, например «Проверить договор» или «Найти отель»')}
        aria-label={t('Поиск по задаче')}
        autoComplete="off"
        enterKeyHint="search"
        onChange={({ target }) => onTextChange(target.value)}
      />
      {text && (
        <button type="button" aria-label={reset} title={reset} onClick={() => onSearch('')}>
          <X aria-hidden="true" />
        </button>
      )}
    </form>
  );
}

/** Example tasks to search for, and a button for access codes. */
export function TaskChips({
  query,
  onLook: onSearch,
}: {
  query: string;
  onLook: (task: string) => void;
}) {
  const { t } = useI18n();
  const isSignedIn = useOptionalWorkspace() !== null;
  // Stays false for signed-in users, whose click opens the dialog and never toggles it.
  const [hasCodeEntry, setHasCodeEntry] = useState(false);
  return (
    <>
      <div className="r19-chips">
        {exampleTasks.map((key) => {
          // Compared with the query after translation, so a chip also looks pressed when the user
          // typed exactly the same task.
          const task = t(key);
          return (
            <button
              key={key}
              type="button"
              className="r19-chip"
              aria-pressed={query === task}
              onClick={() => onSearch(task)}
            >
              {task}
            </button>
          );
        })}
        <button
          type="button"
          className="r19-chip"
          aria-expanded={isSignedIn ? undefined : hasCodeEntry}
          onClick={isSignedIn ? openCodeDialog : () => setHasCodeEntry(!hasCodeEntry)}
        >
          <KeyRound size={14} aria-hidden="true" />
          {t('Уже есть код?')}
        </button>
      </div>
      {hasCodeEntry && <PublicCodeEntry onCancel={() => setHasCodeEntry(false)} />}
    </>
  );
}
