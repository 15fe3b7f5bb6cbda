/*
 * Turns a list of opened threads into the row of tabs above the chat. The bots come from the
 * engine's store and the threads from the caller; listTabs joins the two, and ChatTabs draws the
 * result in the order of the threads. Pressing a tab only calls openThread: which tab is marked
 * follows from the shown thread, not from any state kept here.
 */
import { useLayoutEffect, useRef } from 'react';
import { ChatMascot } from '../../../bots';
import { displayThreadTitle } from '../../../bots/mainBot';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { getMainThreadId } from '../../engineState/threads/bots';
import type { Selection } from '../../engineState/types';
import { radioGroupArrowKeys } from '../../kit/radioKeys';
import { useStore } from '../../kit/useStore';
import { openThread } from '../../screens/openThread';
import { useShownThreadId } from '../../screens/useShownThreadId';
import { useWorkspace } from '../../screens/useWorkspace';
import './ChatTabs.css';

interface Tab extends Selection {
  bot: Bot;
  title: string;
  isMain: boolean;
  /**
   * True for the main thread also when only the bot as a whole is busy.
   */
  isBusy: boolean;
}

/** Returns a tab for each opened thread whose bot still exists. */
export function listTabs(bots: Bot[], threads: Selection[]): Tab[] {
  // An empty array makes flatMap drop the entry, so the tabs keep the order of the threads but may
  // be fewer.
  return threads.flatMap(({ botId, threadId }) => {
    const bot = bots.find(({ id }) => id === botId);
    if (!bot) return [];
    const isMain = threadId === getMainThreadId(bot);
    const thread = bot.tasks.find((task) => task.threadId === threadId);
    // A thread missing from the bot's tasks and one with an empty title both get the general word,
    // so a tab is never without text.
    const ownTitle = thread?.title ? displayThreadTitle(thread.title) : translate('Диалог');
    return {
      botId,
      threadId,
      bot,
      title: isMain ? translate('Главный ★') : ownTitle,
      isMain,
      isBusy: Boolean(thread?.busy || (isMain && bot.busy)),
    };
  });
}

/** The recently opened threads, as tabs above the chat. */
export function ChatTabs({ threads }: { threads: Selection[] }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useShownThreadId();
  const tabs = listTabs(bots, threads);
  const strip = useRef<HTMLDivElement>(null);
  // Scrolls to the last tab, also when a second chat makes the row narrower. The tab belongs to the
  // open thread, and may not fit into a narrow chat.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the list of tabs changes
  useLayoutEffect(() => {
    const row = strip.current;
    if (!row) return;
    // An observer reports once as soon as it starts to observe, so this also does the first
    // scroll, and no separate call is needed.
    const sizes = new ResizeObserver(() => row.scrollTo({ left: row.scrollWidth }));
    sizes.observe(row);
    return () => sizes.disconnect();
  }, [threads]);
  // Has to stay below the hooks, since React needs the same hooks in each render, with or without
  // tabs.
  if (tabs.length === 0) return null;
  return (
    <nav className="chat-tabs-bar" aria-label={t('Открытые диалоги')}>
      <div
        ref={strip}
        className="chat-tabs scroll-fade"
        role="tablist"
        aria-label={t('Открытые диалоги')}
        onKeyDown={radioGroupArrowKeys}
      >
        {tabs.map(({ bot, threadId, title, isMain, isBusy }) => {
          const isSelected = threadId === selectedId;
          const label = `${bot.name} · ${title}`;
          // The thread is the key, so a tab that moves when the order changes keeps its element,
          // and with it the keyboard focus.
          return (
            <button
              key={threadId}
              type="button"
              role="tab"
              className={`chat-tab${isMain ? ' is-main' : ''}${isSelected ? ' is-selected' : ''}`}
              aria-selected={isSelected}
              aria-label={label}
              title={label}
              onClick={() => openThread(engine, bot.id, threadId)}
            >
              <ChatMascot bot={bot} size={25} />
              <span className="chat-tab__words">
                <strong>{title}</strong>
                <small>{bot.name}</small>
              </span>
              {isBusy && (
                <span className="chat-tab__activity" role="img" aria-label={t('Диалог работает')} />
              )}
            </button>
          );
        })}
      </div>
    </nav>
  );
}
