/*
 * Lists, searches and opens the threads of a bot. The hook merges the threads in the bot's record
 * with pages from the engine, then filters and sorts them on the page, and the section decides how
 * many to show. Search text and expansion live in the section and flow into the hook, where they
 * decide whether the engine is asked at all. Results from the engine go through the same title
 * filter as the local ones.
 */
import { MessageSquare, Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { includesText } from '../../../i18n/includesText';
import { translate } from '../../../i18n/translate';
import { getMainThreadId, hasThread } from '../../../shell/engineState/threads/bots';
import {
  createThreadPages,
  isThreadListed,
  mergeThreads,
} from '../../../shell/engineState/threads/createThreadPages';
import { useNewThread } from '../../../shell/engineState/threads/useNewThread';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Row } from '../../../shell/kit/Row';
import { SearchField } from '../../../shell/kit/SearchField';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { openThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { displayThreadTitle, getUpdatedAt } from '../../mainBot';
import { MoreToggle } from './MoreToggle';
import { ProfileSection } from './ProfileSection';

/**
 * Returns the bot's threads whose title contains the search text, newest first. The bot's record
 * contains only the latest threads, so the engine searches the others.
 */
function useFoundThreads(bot: Bot, search: string, isExpanded: boolean) {
  const { engine } = useWorkspace();
  // The initializer function runs once, so one page store lives as long as the section does.
  // Calling createThreadPages on each render would lose the loaded pages.
  const [pages] = useState(() => createThreadPages(engine.api));
  const { threads, isLoading, hasMore, error } = useStore(pages, (state) => state);
  // The last matches stay while the engine searches, so that the list does not flicker.
  const [loaded, setLoaded] = useState(threads);
  // Sets state while rendering, which React answers with an immediate new render. The comparison
  // with loaded ends this after one round.
  if (!isLoading && loaded !== threads) setLoaded(threads);
  const isSearching = search.trim() !== '';
  // With 50 open threads counted and 20 in the record, there are older ones to fetch. Without a
  // count the record is taken as complete.
  const hasOlder = (bot.threadCounts?.open ?? 0) > bot.tasks.length;
  const needsEngine = isSearching || (isExpanded && hasOlder);
  // What show returns becomes the effect's cleanup, so it runs before the next search or bot and
  // on unmount.
  useEffect(
    () => (needsEngine ? pages.show(bot.id, search) : undefined),
    [pages, bot.id, search, needsEngine],
  );
  const main = getMainThreadId(bot);
  // The loaded threads outlive the search that fetched them, so they are left out as soon as the
  // engine is not needed. The filter creates a new array, which keeps the sort from reordering its
  // input.
  const found = mergeThreads(bot.tasks, needsEngine ? loaded : [])
    .filter((thread) => isThreadListed(thread, isSearching))
    .sort((one, other) => getUpdatedAt(other) - getUpdatedAt(one))
    .map(({ threadId, title }) => ({
      threadId,
      // The engine does not know the translated titles, so they are searched here.
      title: threadId === main ? translate('Основной чат') : displayThreadTitle(title),
    }))
    .filter(({ title }) => includesText(title, search));
  // The page store keeps its last state too, so its flags and error are masked in the same way.
  // Otherwise an old error would stay after the search has been cleared.
  return {
    found,
    isLoading: needsEngine && isLoading,
    hasMore: needsEngine && hasMore,
    loadError: needsEngine ? error : null,
    loadMore: pages.loadMore,
  };
}

const collapsedCount = 4;

export function ThreadsSection({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const selectedId = useStore(engine, (state) => state.selection?.threadId);
  const { create, isBusy, error } = useNewThread(engine, onClose);
  const [search, setSearch] = useState('');
  const [isExpanded, setExpanded] = useState(false);
  const { found, isLoading, hasMore, loadMore, loadError } = useFoundThreads(
    bot,
    search,
    isExpanded,
  );
  // Five matches are cut to four and get a toggle, while four are shown in full without one. A
  // shortened list also hides the button that loads more, since there are still rows to reveal
  // first.
  const isShortened = !isExpanded && found.length > collapsedCount;
  const newThread = t('Новый диалог');
  const open = (threadId: string) => {
    // A thread known only from an engine page is not in the bot's record, so it takes the route
    // through openThread. The drawer closes without waiting for that to finish.
    if (hasThread(bot, threadId)) engine.selectThread(bot.id, threadId);
    else void openThread(engine, bot.id, threadId);
    onClose();
  };
  return (
    <ProfileSection
      title={t('Диалоги')}
      action={
        <Button size="sm" disabled={isBusy} onClick={() => create(bot.id, newThread)}>
          {isBusy ? <Spinner /> : <Plus size={14} aria-hidden="true" />}
          {newThread}
        </Button>
      }
    >
      <SearchField label={t('Найти диалог…')} value={search} onChange={setSearch} />
      {error && <FormError>{error}</FormError>}
      {found.length > 0 && (
        <div className="rows">
          {found.slice(0, isShortened ? collapsedCount : undefined).map(({ threadId, title }) => (
            <Row
              key={threadId}
              className={threadId === selectedId ? 'is-current' : ''}
              isSelected={threadId === selectedId}
              mark={<MessageSquare aria-hidden="true" />}
              title={title}
              press={{ onClick: () => open(threadId) }}
            />
          ))}
        </div>
      )}
      {search.trim() && found.length === 0 && !loadError && (
        <p className="bot-profile-none" role="status">
          {isLoading ? t('Загружаем диалоги') : t('Ничего не найдено')}
        </p>
      )}
      {loadError && <FormError>{loadError}</FormError>}
      {hasMore && !isShortened && (
        <Button size="sm" className="bot-profile-more" disabled={isLoading} onClick={loadMore}>
          {t('Загрузить ещё 40')}
        </Button>
      )}
      {found.length > collapsedCount && <MoreToggle isOpen={isExpanded} onChange={setExpanded} />}
    </ProfileSection>
  );
}
