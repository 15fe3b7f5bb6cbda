/*
 * Fills the place of the bot list when there is nothing to show, in one of two forms chosen by the
 * query. Without a query the text depends on the sign-in, and signed-in users get a button that
 * emits a page event to open sharing. With a query the buttons reset the search or hand the query
 * to onCreateBot.
 */
import { Search, Store } from 'lucide-react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { useOptionalWorkspace } from './useOptionalWorkspace';

interface ShowcaseEmptyStateProps {
  query: string;
  /**
   * Appears as the description in the search form; the form without a query ignores it.
   */
  error: string | null;
  onReset: () => void;
  onCreateBot: (task: string) => void;
}

/**
 * Explains how to publish a bot if the showcase is empty, or offers to create one if a search
 * finds nothing.
 */
export function ShowcaseEmptyState({
  query,
  error,
  onReset,
  onCreateBot,
}: ShowcaseEmptyStateProps) {
  const { t } = useI18n();
  const isSignedIn = useOptionalWorkspace() !== null;
  // An empty query means that no search is active, so the catalogue itself has no bots to show.
  if (!query) {
    return (
      <EmptyState
        icon={<Store />}
        title={t('На Витрине пока нет ботов')}
        description={t(
          isSignedIn
            ? 'Покажите здесь своего: откройте «Поделиться ботом», выберите «Публичная аренда» и в «Дополнительно» включите «Опубликовать на Витрине».'
            : 'Здесь появятся боты, которых их авторы дают всем. Войдите, чтобы показать своего.',
        )}
        action={
          isSignedIn && (
            <Button variant="primary" onClick={() => emitPageEvent('tolva:r19', { view: 'share' })}>
              {t('Поделиться ботом')}
            </Button>
          )
        }
      />
    );
  }
  // onCreateBot receives the query that was searched, which can differ from what the user has
  // typed in the field since.
  return (
    <EmptyState
      icon={<Search />}
      title={t('По задаче «{value0}» пока нет готовых ботов', { value0: query })}
      description={error}
      action={
        <div className="r19-v2-actions">
          <Button onClick={onReset}>{t('Сбросить поиск')}</Button>
          <Button variant="primary" onClick={() => onCreateBot(query)}>
            {t('Создать своего бота для этой задачи')}
          </Button>
        </div>
      }
    />
  );
}
