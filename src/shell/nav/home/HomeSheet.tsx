/*
 * Owns the state of the home sheet and connects its top bar, body and dock. The bots from the
 * engine are joined with their latest messages and sorted, and the pins and search results are
 * then derived from that one list. Opening a thread selects it in the engine and closes the sheet,
 * while actions that lead elsewhere close the sheet before they run. The sheets for the actions
 * and models of a bot lie over this one and are driven by the ID of that bot.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { roomsStore, setRoomsScope } from '../../../sharing/rooms/roomsStore';
import { mediaMatches } from '../../device/probe';
import { useMobileV4 } from '../../device/useMobileV4';
import { getMainThreadId } from '../../engineState/threads/bots';
import { useNewThread } from '../../engineState/threads/useNewThread';
import type { EngineState } from '../../engineState/types';
import { Layer } from '../../kit/Layer';
import { findInitialFocus } from '../../kit/SheetLayer';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { savePinnedBots, togglePin, usePinnedBots } from '../pins';
import { withLatestMessages } from '../sidebar/botFacts';
import { BotActionsSheet } from './BotActionsSheet';
import { BotModelsSheet } from './BotModelsSheet';
import { HomeBody } from './HomeBody';
import { HomeDock } from './HomeDock';
import { HomeTop } from './HomeTop';
import { findBots, HOME_PINS, resolvePinnedBots, sortByActivity } from './homeRules';
import { MobileDock } from './MobileDock';
import { useBotGestures } from './useBotGestures';
import './HomeSheet.css';

/** The bots with their latest messages, sorted by their latest activity. */
function useSortedBots(engine: EngineState): Bot[] {
  // Messages and threads live in separate parts of the state, so a change in either must rebuild
  // the list. Memoizing keeps the bot array stable for the lists derived from it.
  const bots = useStore(engine, (state) => state.bots);
  const threads = useStore(engine, (state) => state.threadsSeq70);
  return useMemo(
    () => sortByActivity(bots.map((bot) => withLatestMessages(bot, threads))),
    [bots, threads],
  );
}

/** The bot list of phones, where the user finds, pins and opens bots. */
export function HomeSheet({ onClose }: { onClose: () => void }) {
  const { engine, navigation, callbacks: allCallbacks } = useWorkspace();
  const { t } = useI18n();
  const isCompact = useMobileV4();
  const [query, setQuery] = useState('');
  // Kept apart from the query, because the field can be visible while it is still empty, for
  // example after a press on the search button of `HomeDock`.
  const [searchField, setSearchField] = useState<'closed' | 'shown' | 'focused'>('closed');
  const [actionsId, setActionsId] = useState<string | null>(null);
  const [modelsId, setModelsId] = useState<string | null>(null);
  const newThread = useNewThread(engine, onClose);
  const list = useRef<HTMLDivElement>(null);

  const bots = useSortedBots(engine);
  const stored = usePinnedBots();
  const pinned = useMemo(() => resolvePinnedBots(bots, stored), [bots, stored]);
  const shown = useMemo(() => findBots(bots, query), [bots, query]);
  // Only the ID is stored, so each render finds the current record of the bot. If the bot
  // disappears from the list, its sheet disappears too.
  const actionsBot = bots.find((bot) => bot.id === actionsId);
  // The models sheet belongs to the compact layout. If the layout becomes wide while an ID is set,
  // this gives `false` and the sheet is not drawn.
  const modelsBot = isCompact && bots.find((bot) => bot.id === modelsId);

  const open = useCallback(
    (botId: string, threadId: string) => {
      engine.selectThread(botId, threadId);
      onClose();
    },
    [engine, onClose],
  );
  // Stable as long as `open` is, so `useBotGestures` is not handed a new function on each render.
  const goTo = useCallback((bot: Bot) => open(bot.id, getMainThreadId(bot)), [open]);
  const gestures = useBotGestures(goTo, setActionsId);

  // Runs when the sheet unmounts. The pane is read at that moment, not when the effect starts, so
  // a pane other than the chat is left as it is.
  useEffect(
    () => () => {
      // The user now sees the chat behind the sheet. `showPane()` removes the way back to a room,
      // which is no longer needed.
      if (navigation.get().pane === 'chat') navigation.showPane('chat');
    },
    [navigation],
  );

  /** Closes the sheet first, because it would cover what opens next. */
  const closeBefore = <Args extends unknown[]>(act: ((...args: Args) => void) | undefined) =>
    act &&
    ((...args: Args) => {
      onClose();
      act(...args);
    });
  // Returns undefined if the settings cannot be opened. Otherwise the bot is selected first, so
  // the settings appear over the chat they belong to.
  const createSettingsCallback = (bot: Bot) =>
    allCallbacks.onOpenBotSettings &&
    (() => {
      // Reads the selection at the time of the press. A bot that is already selected keeps its
      // current thread, while another bot opens at its main thread. With thread B of bot 1
      // selected, the settings of bot 1 stay on B.
      const { selection } = engine.get();
      open(bot.id, selection?.botId === bot.id ? selection.threadId : getMainThreadId(bot));
      allCallbacks.onOpenBotSettings?.(bot.id);
    });
  // Handles typing in the mobile dock. The first letter opens the field of the body and moves the
  // focus there, but during composition the focus stays, because moving it would interrupt the
  // input method. From `closed`, "a" gives `focused`, "ab" then changes nothing, and an empty text
  // gives `closed` again.
  const changeQuery = (text: string, isComposing = false) => {
    setQuery(text);
    if (text === '') setSearchField('closed');
    else if (searchField === 'closed') setSearchField(isComposing ? 'shown' : 'focused');
  };
  const showAllBots = () => {
    // Also closes the search field, so the full list is back before the scrolling starts.
    changeQuery('');
    // Switches from the team's list to the user's own bots, unless a room is open.
    if (!roomsStore.get().openRoomId) setRoomsScope('me');
    const hasReducedMotion = mediaMatches('(prefers-reduced-motion: reduce)');
    list.current?.scrollIntoView({
      behavior: hasReducedMotion ? 'auto' : 'smooth',
      block: 'start',
    });
    // A short list cannot scroll, so it lights up to show what the button has done.
    list.current?.animate({ backgroundColor: ['var(--accent-tint)', 'transparent'] }, 900);
  };
  // Undefined without a callback, so the body and `HomeDock` leave out their buttons for it.
  // `MobileDock` gets a function in any case, which therefore calls this one with `?.`.
  const onOpenSearch = closeBefore(allCallbacks.onOpenSearch);
  // Missing callbacks stay undefined here, which tells the parts below to hide their buttons. The
  // settings always have a callback, and `?? onClose` only satisfies the type, since
  // `closeBefore()` may return undefined.
  const callbacks = {
    onCreate: closeBefore(allCallbacks.onCreate),
    onOpenInbox: closeBefore(allCallbacks.onOpenInbox),
    onOpenSettings: closeBefore(() => allCallbacks.onOpenSettings('general')) ?? onClose,
    onOpenMemory: closeBefore(allCallbacks.onOpenMemory),
    onOpenAutomations: closeBefore(allCallbacks.onOpenAutomations),
  };

  return (
    <Layer
      label={t('Боты')}
      onClose={onClose}
      className="r18-layer r18-home-layer"
      dataAttributes={{ 'data-bots-home-r18': '' }}
      scrimClass="r18-layer__scrim"
      windowClass="r18-sheet r18-home"
      findFirst={findInitialFocus}
    >
      <HomeTop
        isCompact={isCompact}
        onOpenSettings={callbacks.onOpenSettings}
        onCreate={callbacks.onCreate}
        onClose={onClose}
      />
      <HomeBody
        {...callbacks}
        onSearchText={onOpenSearch && (() => onOpenSearch(query))}
        isCompact={isCompact}
        query={query}
        onQuery={setQuery}
        searchField={searchField}
        bots={bots}
        matchingBots={shown}
        pinnedBots={pinned}
        list={list}
        gestures={gestures}
        onMore={isCompact ? setModelsId : setActionsId}
        onClose={onClose}
      />
      {isCompact ? (
        <MobileDock
          query={query}
          onQuery={changeQuery}
          onAllBots={showAllBots}
          onSearchEverywhere={() => onOpenSearch?.(query)}
          onOpenInbox={callbacks.onOpenInbox}
          onOpenAutomations={callbacks.onOpenAutomations}
        />
      ) : (
        <HomeDock
          hasSearchField={searchField !== 'closed'}
          onShowSearchField={() => setSearchField('focused')}
          onOpenSearch={onOpenSearch && (() => onOpenSearch(query))}
          onOpenApps={closeBefore(allCallbacks.onOpenApps)}
          onOpenMemory={callbacks.onOpenMemory}
          onOpenAutomations={callbacks.onOpenAutomations}
        />
      )}
      <div className="r18-home__over">
        {modelsBot && (
          <BotModelsSheet
            bot={modelsBot}
            onClose={() => setModelsId(null)}
            onConnectAI={closeBefore(allCallbacks.onConnectAI)}
            onOpenBotSettings={createSettingsCallback(modelsBot)}
          />
        )}
        {actionsBot && (
          <BotActionsSheet
            bot={actionsBot}
            pinned={pinned.includes(actionsBot)}
            busy={newThread.isBusy}
            error={newThread.error}
            onClose={() => {
              // `newThread` belongs to the home sheet and outlives the actions sheet. Without
              // clearing it, an error from one bot would still show when the actions of the next
              // bot open.
              setActionsId(null);
              newThread.clearError();
            }}
            onOpen={() => goTo(actionsBot)}
            onThread={(threadId) => open(actionsBot.id, threadId)}
            onNewThread={() => newThread.create(actionsBot.id, t('Новый диалог'))}
            onPin={() => {
              // The toggle starts from the pins as they are shown here, in their order, not from
              // the raw stored value.
              const ids = pinned.map((bot) => bot.id);
              savePinnedBots(togglePin(ids, actionsBot.id, HOME_PINS));
            }}
            onSettings={createSettingsCallback(actionsBot)}
          />
        )}
      </div>
    </Layer>
  );
}
