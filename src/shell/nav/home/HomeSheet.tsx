import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { roomsStore, setRoomsScope } from '../../../sharing/rooms/roomsStore';
import { mediaMatches } from '../../device/probe';
import { useMobileV4 } from '../../device/useMobileV4';
import { mainThreadOf } from '../../engineState/threads/bots';
import { useNewThread } from '../../engineState/threads/useNewThread';
import type { EngineState } from '../../engineState/types';
import { Layer } from '../../kit/Layer';
import { findFirst } from '../../kit/SheetLayer';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { savePinnedBots, togglePin, usePinnedBots } from '../pins';
import { withLatestMessages } from '../sidebar/botFacts';
import { BotActionsSheet } from './BotActionsSheet';
import { BotModelsSheet } from './BotModelsSheet';
import { HomeBody } from './HomeBody';
import { HomeDock } from './HomeDock';
import { HomeTop } from './HomeTop';
import { findBots, HOME_PINS, shownPins, sortByActivity } from './homeRules';
import { MobileDock } from './MobileDock';
import { useBotGestures } from './useBotGestures';
import './HomeSheet.css';

/** The bots as they are now, the latest activity first. */
function useSortedBots(engine: EngineState): Bot[] {
  const bots = useStore(engine, (state) => state.bots);
  const threads = useStore(engine, (state) => state.threadsSeq70);
  return useMemo(
    () => sortByActivity(bots.map((bot) => withLatestMessages(bot, threads))),
    [bots, threads],
  );
}

/** Where bots are found, pinned and opened on a phone. */
export function HomeSheet({ onClose }: { onClose: () => void }) {
  const { engine, navigation, ways: all } = useWorkspace();
  const { t } = useI18n();
  const isCompact = useMobileV4();
  const [query, setQuery] = useState('');
  const [searchField, setSearchField] = useState<'closed' | 'shown' | 'focused'>('closed');
  const [actionsId, setActionsId] = useState<string | null>(null);
  const [modelsId, setModelsId] = useState<string | null>(null);
  const newThread = useNewThread(engine, onClose);
  const list = useRef<HTMLDivElement>(null);

  const bots = useSortedBots(engine);
  const stored = usePinnedBots();
  const pinned = useMemo(() => shownPins(bots, stored), [bots, stored]);
  const shown = useMemo(() => findBots(bots, query), [bots, query]);
  const actionsBot = bots.find((bot) => bot.id === actionsId);
  const modelsBot = isCompact && bots.find((bot) => bot.id === modelsId);

  const open = useCallback(
    (botId: string, threadId: string) => {
      engine.selectThread(botId, threadId);
      onClose();
    },
    [engine, onClose],
  );
  const goTo = useCallback((bot: Bot) => open(bot.id, mainThreadOf(bot)), [open]);
  const gestures = useBotGestures(goTo, setActionsId);

  useEffect(
    () => () => {
      // Nothing was opened from here that leads back: the chat below is what the user sees now.
      if (navigation.get().pane === 'chat') navigation.showPane('chat');
    },
    [navigation],
  );

  /** The sheet would cover what opens next. */
  const leaveFor = <Args extends unknown[]>(act: ((...args: Args) => void) | undefined) =>
    act &&
    ((...args: Args) => {
      onClose();
      act(...args);
    });
  const settingsOf = (bot: Bot) =>
    all.onOpenBotSettings &&
    (() => {
      const { selection } = engine.get();
      open(bot.id, selection?.botId === bot.id ? selection.threadId : mainThreadOf(bot));
      all.onOpenBotSettings?.(bot.id);
    });
  const changeQuery = (text: string, isComposing = false) => {
    setQuery(text);
    if (text === '') setSearchField('closed');
    else if (searchField === 'closed') setSearchField(isComposing ? 'shown' : 'focused');
  };
  const showAllBots = () => {
    changeQuery('');
    // The list of the team lies in its place. An open room stays open.
    if (!roomsStore.get().openRoomId) setRoomsScope('me');
    const isStill = mediaMatches('(prefers-reduced-motion: reduce)');
    list.current?.scrollIntoView({ behavior: isStill ? 'auto' : 'smooth', block: 'start' });
    // A short list has nowhere to scroll to: its light shows what the press meant.
    list.current?.animate({ backgroundColor: ['var(--accent-tint)', 'transparent'] }, 900);
  };
  const onOpenSearch = leaveFor(all.onOpenSearch);
  const ways = {
    onCreate: leaveFor(all.onCreate),
    onOpenInbox: leaveFor(all.onOpenInbox),
    onOpenSettings: leaveFor(() => all.onOpenSettings('general')) ?? onClose,
    onOpenMemory: leaveFor(all.onOpenMemory),
    onOpenAutomations: leaveFor(all.onOpenAutomations),
  };

  return (
    <Layer
      label={t('Боты')}
      onClose={onClose}
      className="r18-layer r18-home-layer"
      marks={{ 'data-bots-home-r18': '' }}
      scrimClass="r18-layer__scrim"
      windowClass="r18-sheet r18-home"
      findFirst={findFirst}
    >
      <HomeTop
        isCompact={isCompact}
        onOpenSettings={ways.onOpenSettings}
        onCreate={ways.onCreate}
        onClose={onClose}
      />
      <HomeBody
        {...ways}
        onSearchText={onOpenSearch && (() => onOpenSearch(query))}
        isCompact={isCompact}
        query={query}
        onQuery={setQuery}
        searchField={searchField}
        bots={bots}
        shown={shown}
        pinned={pinned}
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
          onOpenInbox={ways.onOpenInbox}
          onOpenAutomations={ways.onOpenAutomations}
        />
      ) : (
        <HomeDock
          hasSearchField={searchField !== 'closed'}
          onShowSearchField={() => setSearchField('focused')}
          onOpenSearch={onOpenSearch && (() => onOpenSearch(query))}
          onOpenApps={leaveFor(all.onOpenApps)}
          onOpenMemory={ways.onOpenMemory}
          onOpenAutomations={ways.onOpenAutomations}
        />
      )}
      <div className="r18-home__over">
        {modelsBot && (
          <BotModelsSheet
            bot={modelsBot}
            onClose={() => setModelsId(null)}
            onConnectAI={leaveFor(all.onConnectAI)}
            onOpenBotSettings={settingsOf(modelsBot)}
          />
        )}
        {actionsBot && (
          <BotActionsSheet
            bot={actionsBot}
            pinned={pinned.includes(actionsBot)}
            busy={newThread.isBusy}
            error={newThread.error}
            onClose={() => {
              setActionsId(null);
              newThread.clearError();
            }}
            onOpen={() => goTo(actionsBot)}
            onThread={(threadId) => open(actionsBot.id, threadId)}
            onNewThread={() => newThread.create(actionsBot.id, t('Новый диалог'))}
            onPin={() => {
              const ids = pinned.map((bot) => bot.id);
              savePinnedBots(togglePin(ids, actionsBot.id, HOME_PINS));
            }}
            onSettings={settingsOf(actionsBot)}
          />
        )}
      </div>
    </Layer>
  );
}
