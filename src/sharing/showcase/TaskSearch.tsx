import { KeyRound, Search, X } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { enterCode } from '../privateBots/enterCode';
import { PublicCodeEntry } from './PublicCodeEntry';
import { useAccount } from './useAccount';

const exampleTasks = [
  'Найти отель и рейс',
  'Проверить договор',
  'Проверить остатки на складе',
  'Разобрать почту',
];

interface TaskSearchProps {
  text: string;
  onType: (text: string) => void;
  onLook: (task: string) => void;
}

export function TaskSearch({ text, onType, onLook }: TaskSearchProps) {
  const { t } = useI18n();
  const reset = t('Сбросить поиск');
  return (
    // biome-ignore lint/a11y/useSemanticElements: many browsers do not know the element yet
    <form
      role="search"
      className="r19-search"
      onSubmit={(event) => {
        event.preventDefault();
        onLook(text);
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
        onChange={({ target }) => onType(target.value)}
      />
      {text && (
        <button type="button" aria-label={reset} title={reset} onClick={() => onLook('')}>
          <X aria-hidden="true" />
        </button>
      )}
    </form>
  );
}

/** Tasks to begin with, and the way in for whoever has a code. */
export function TaskChips({ query, onLook }: { query: string; onLook: (task: string) => void }) {
  const { t } = useI18n();
  const isSignedIn = useAccount() !== null;
  const [hasCodeEntry, setHasCodeEntry] = useState(false);
  return (
    <>
      <div className="r19-chips">
        {exampleTasks.map((key) => {
          const task = t(key);
          return (
            <button
              key={key}
              type="button"
              className="r19-chip"
              aria-pressed={query === task}
              onClick={() => onLook(task)}
            >
              {task}
            </button>
          );
        })}
        <button
          type="button"
          className="r19-chip"
          aria-expanded={isSignedIn ? undefined : hasCodeEntry}
          onClick={isSignedIn ? enterCode : () => setHasCodeEntry(!hasCodeEntry)}
        >
          <KeyRound size={14} aria-hidden="true" />
          {t('Уже есть код?')}
        </button>
      </div>
      {hasCodeEntry && <PublicCodeEntry onCancel={() => setHasCodeEntry(false)} />}
    </>
  );
}
