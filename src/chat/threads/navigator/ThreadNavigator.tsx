/*
 * Renders the sidebar in which the selected bot's conversations are searched, grouped and opened.
 * ThreadNavigator takes the bot from the engine's store and mounts BotThreads for it, which owns
 * the search text and passes it with the bot to useNavigatorThreads. That hook returns the threads
 * sorted into sections, along with the loading, error and paging state. One shared renderThread
 * turns the sections into rows, and a click on a row goes to openThread. The main thread does not
 * depend on the sections: findMainThread supplies it for a group of its own.
 */
import { Activity, Bell, Moon, Search } from 'lucide-react';
import { useState } from 'react';
import { ChiefIncidents } from '../../../bots/manage/chief/ChiefIncidents';
import { ChiefOfStaffBadge } from '../../../bots/manage/chief/ChiefOfStaffBadge';
import type { Bot, Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { openThread } from '../../../shell/screens/openThread';
import { useShownThreadId } from '../../../shell/screens/useShownThreadId';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ThreadFolders } from '../folders/ThreadFolders';
import { CollapsibleGroup, ThreadGroup } from './ThreadGroup';
import { ThreadRow } from './ThreadRow';
import { useNavigatorThreads } from './useNavigatorThreads';
import '../../../shell/kit/SearchLine.css';
import './ThreadNavigator.css';

/** Returns the main thread. The thread list of a new bot may not contain it yet. */
function findMainThread(bot: Bot, title: string): Thread {
  const threadId = getMainThreadId(bot);
  const known = bot.tasks.find((thread) => thread.threadId === threadId);
  // The minimal record keeps the Main group from being empty, which would make ThreadGroup hide
  // it. Its busy flag comes from the bot, as there is no thread record to read it from.
  return known ?? { threadId, title, createdAt: 0, busy: bot.busy };
}

/**
 * Whether the badge shows is decided by the caller, which gets isMainBot from useNavigatorThreads.
 */
function Header({ bot, isMainBot }: { bot: Bot; isMainBot: boolean }) {
  const { t } = useI18n();
  return (
    <header className="advanced-threads__header">
      <span className="eyebrow">{t('Навигатор диалогов')}</span>
      <h2>
        {bot.name}
        {isMainBot && <ChiefOfStaffBadge />}
      </h2>
      <small>{t('Один бот · один основной диалог')}</small>
    </header>
  );
}

/**
 * Has to be mounted anew for another bot. The search text lives in its state and the open or
 * collapsed groups keep theirs below it, and a changed bot prop alone would reset neither.
 */
function BotThreads({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [query, setQuery] = useState('');
  const selectedId = useShownThreadId();
  // Receives the text as typed, without trimming or delay at this point.
  const view = useNavigatorThreads(engine, bot, query);
  // What a search hides below depends on isSearching from the hook, not on whether the field has
  // text.
  const { pages, threads, sections, isLoading, error, isSearching, isMainBot } = view;

  // Sets the key itself because the groups pass this function directly to map. The highlight
  // follows the shown thread's id, so a click marks a row once that id changes, not at the moment
  // of the click.
  const renderThread = (thread: Thread) => (
    <ThreadRow
      key={thread.threadId}
      task={thread}
      selected={thread.threadId === selectedId}
      onSelect={() => openThread(engine, bot.id, thread.threadId)}
    />
  );
  // Spread into the groups so that they share one way to draw a row.
  const group = { renderThread };
  // During a search the incidents, the Main group and the folders are left out. The working title
  // prefers the bot's own runs count to the rows at hand: with runs at 5 and two rows in the
  // section, the title says 5 while the group's counter says 2. Folders get no automations, which
  // have their own group. The empty text waits until loading has ended without an error, so a
  // failed request is not reported as an empty result.
  return (
    <aside
      className="advanced-threads"
      aria-label={t('Диалоги бота {value0}', { value0: bot.name })}
    >
      <Header bot={bot} isMainBot={isMainBot} />
      <label className="advanced-thread-search search-line">
        <Search size={15} aria-hidden="true" />
        <input
          type="search"
          placeholder={t('Найти диалог…')}
          aria-label={t('Найти диалог выбранного бота')}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </label>
      <div className="advanced-threads__scroll">
        {!isSearching && isMainBot && <ChiefIncidents bot={bot} placement="navigator" />}
        {!isSearching && (
          <ThreadGroup {...group} title="Main" threads={[findMainThread(bot, t('Главный'))]} />
        )}
        <ThreadGroup {...group} title={t('Закреплено')} threads={sections.pinned} />
        <ThreadGroup
          {...group}
          className="thread-nav-group--waiting"
          title={
            <>
              <Bell size={14} aria-hidden="true" />
              <span>{t('Ждёт вашего ответа')}</span>
              <span className="thread-nav-group__count">{sections.waiting.length}</span>
            </>
          }
          threads={sections.waiting}
        />
        <CollapsibleGroup
          {...group}
          isInitiallyOpen
          icon={<Activity size={14} aria-hidden="true" />}
          title={t('Задач в работе: {value0}', {
            value0: bot.threadCounts?.runs ?? sections.working.length,
          })}
          threads={sections.working}
        />
        {!isSearching && (
          <ThreadFolders
            bot={bot}
            tasks={threads.filter((thread) => !thread.automation)}
            renderThread={renderThread}
            showUnfiled={false}
          />
        )}
        <ThreadGroup {...group} title={t('Диалоги')} threads={sections.recent} />
        <CollapsibleGroup {...group} title={t('Автоматизации')} threads={sections.automations} />
        <CollapsibleGroup
          {...group}
          icon={<Moon size={14} aria-hidden="true" />}
          title={t('Тихие · больше 24 ч')}
          threads={sections.quiet}
        />
        {isLoading && (
          <p className="advanced-thread-loading" role="status">
            <Spinner />
            {t('Загружаем диалоги')}
          </p>
        )}
        {error && (
          <p className="form-error" role="alert">
            {error}
          </p>
        )}
        {view.hasMore && (
          <Button
            size="sm"
            className="advanced-thread-more"
            disabled={isLoading}
            onClick={pages.loadMore}
          >
            {t('Загрузить ещё 40')}
          </Button>
        )}
        {!isLoading && !error && threads.length === 0 && (
          <p className="advanced-threads__empty">
            {isSearching
              ? t('Ничего не найдено')
              : t('Других диалогов нет. Основной диалог остаётся доступен выше.')}
          </p>
        )}
      </div>
      <footer className="advanced-threads__footer">
        {t('Сворачивание только скрывает строки · ничего не уходит в архив')}
      </footer>
    </aside>
  );
}

/** The threads of the selected bot, grouped by whether they wait, work or are idle. */
export function ThreadNavigator() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Read before the early return because hooks have to run in the same order on every render.
  const bot = useStore(engine, (state) => state.selectedBot);
  // The key resets the search and the loaded pages when another bot is selected.
  if (bot) return <BotThreads key={bot.id} bot={bot} />;
  // Reached when no bot is selected; neither the search nor useNavigatorThreads runs then.
  return (
    <aside className="advanced-threads">
      <p className="advanced-threads__empty">{t('Выберите бота')}</p>
    </aside>
  );
}
