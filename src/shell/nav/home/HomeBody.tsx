/*
 * Draws the scrolling content of the home sheet as one column: an optional search field, pins and
 * shortcuts, the bot list, and the tools below it. The trimmed query decides between browsing and
 * searching, while `isCompact` decides which surrounding blocks a layout gets. Bots, query and
 * callbacks come in through props, but the selection, the navigation mode and the inbox count are
 * read from the workspace stores. Blocks that lead elsewhere receive `onClose`, so that the sheet
 * does not stay in front of what they open.
 */
import { ChevronRight, Inbox, Search, Settings } from 'lucide-react';
import { Fragment, type RefObject } from 'react';
import { mainBotId } from '../../../bots/mainBot';
import { ChiefIncidents } from '../../../bots/manage/chief/ChiefIncidents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { CountBadge } from '../../kit/CountBadge';
import { Row } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { NewBotRow } from '../NewBotRow';
import { ThreadFolderList } from '../sidebar/ThreadFolderList';
import { ViewModeRow } from '../sidebar/ViewModeRow';
import { HomeBotRow } from './HomeBotRow';
import { HomePins } from './HomePins';
import { HomeSearchField } from './HomeSearchField';
import { HomeTools } from './HomeTools';
import { findStarredBot } from './homeRules';
import { LockedItems } from './LockedItems';
import type { BotGestures } from './useBotGestures';
import '../../kit/SettingsGroup.css';

interface HomeBodyProps {
  isCompact: boolean;
  query: string;
  onQuery: (query: string) => void;
  /**
   * `closed` leaves the field out, `shown` adds it without moving the focus, and `focused` adds it
   * with the focus. The field looks at this only when it mounts, so a later change from `shown` to
   * `focused` does not move the cursor.
   */
  searchField: 'closed' | 'shown' | 'focused';
  /**
   * The whole set, whatever the query is. The main bot and the starred bot are looked up here, so
   * a search does not change which bot counts as the main one.
   */
  bots: Bot[];
  /** The bots that match the query. */
  matchingBots: Bot[];
  /**
   * Must hold the same objects as `matchingBots`, because a row learns whether it is pinned
   * through `includes`, which compares by identity. A copy with the same ID would lose its pin
   * mark.
   */
  pinnedBots: Bot[];
  /**
   * Attached to the list section, so that the owner of the ref can scroll to the list and animate
   * it.
   */
  list: RefObject<HTMLDivElement | null>;
  gestures: BotGestures;
  onMore: (botId: string) => void;
  onCreate?: () => void;
  /**
   * Without this callback, the inbox row is left out.
   */
  onOpenInbox?: () => void;
  onOpenSettings: () => void;
  /**
   * Reaches `HomeTools` only in the compact layout. In the wide layout, the dock has the button
   * for the memory.
   */
  onOpenMemory?: () => void;
  /** Searches everywhere for the query. */
  onSearchText?: () => void;
  onClose: () => void;
}

function HomeLinks({
  onOpenInbox,
  onOpenSettings,
}: Pick<HomeBodyProps, 'onOpenInbox' | 'onOpenSettings'>) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  // For a count of 0, the comparison below gives `false`, which React does not draw. Testing the
  // number itself would print a 0.
  const inboxCount = useStore(workspaceStore, (state) => state.inboxCount);
  return (
    <div className="rows r18-group__card seq61-home-nav" data-seq61-home-nav="">
      {onOpenInbox && (
        <Row
          className="r18-row"
          data-seq61-home-inbox=""
          press={{ onClick: onOpenInbox }}
          mark={<Inbox />}
          title={t('Входящие · seq61')}
          aside={
            inboxCount > 0 && (
              <CountBadge
                className="seq61-count"
                value={inboxCount}
                role="img"
                aria-label={String(inboxCount)}
              />
            )
          }
          end={<ChevronRight size={16} />}
        />
      )}
      <Row
        className="r18-row"
        data-seq61-home-settings=""
        press={{ onClick: onOpenSettings }}
        mark={<Settings />}
        title={t('Настройки · seq61')}
        end={<ChevronRight size={16} />}
      />
    </div>
  );
}

/**
 * Lets the user open a thread of the selected bot directly from the home sheet. It appears only in
 * the advanced navigation mode and outside a search.
 */
function SelectedBotFolders({ onClose }: { onClose: () => void }) {
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  if (!bot) return null;
  return (
    <ThreadFolderList
      bot={bot}
      formatTitle={(title) => title}
      onOpen={(thread) => {
        // Selects the thread before closing, as `open()` in `HomeSheet` does, so the chat has its
        // new selection when the sheet goes away.
        engine.selectThread(bot.id, thread.threadId);
        onClose();
      }}
      place="home"
    />
  );
}

/**
 * The scrolling part between the top bar and the dock. During a search it shows only the results.
 */
export function HomeBody(props: HomeBodyProps) {
  const { isCompact, bots, matchingBots, pinnedBots, query, onClose } = props;
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  // Stays undefined while nothing is selected. Then no row is active, and `HomeTools` gets no
  // chat.
  const selectedId = useStore(engine, (state) => state.selection?.botId);
  const mainId = mainBotId(bots);
  // A query of spaces only still counts as browsing, so "  " keeps the pins and tools visible,
  // while " a" hides them.
  const isBrowsing = query.trim() === '';
  // Shared by the four `Screen` entries below. `as const` keeps the literal types of `background`
  // and `home`, which would otherwise widen to `string`.
  const entry = { as: 'background', props: { variant: 'home', onBeforeOpen: onClose } } as const;
  return (
    <div className="r18-sheet__scroll r18-home__scroll">
      {props.searchField !== 'closed' && (
        <HomeSearchField
          query={query}
          onQuery={props.onQuery}
          onSearchEverywhere={props.onSearchText}
          takesFocus={props.searchField === 'focused'}
        />
      )}
      {isBrowsing && (
        <>
          <HomePins
            bots={pinnedBots}
            starred={findStarredBot(bots, pinnedBots)}
            selectedId={selectedId}
            size={isCompact ? 96 : 80}
            gestures={props.gestures}
          />
          {!isCompact && <HomeLinks {...props} />}
          {!isCompact && <Screen name="ShowcaseEntry" {...entry} />}
          <Screen name="TeamSwitcher" {...entry} />
          {!isCompact && <Screen name="PrivateBotsGate" {...entry} />}
        </>
      )}
      <section
        ref={props.list}
        className="r18-list"
        data-r18-list=""
        aria-label={t('mv4.all_bots')}
      >
        {matchingBots.map((bot) => (
          <Fragment key={bot.id}>
            <HomeBotRow
              bot={bot}
              isActive={bot.id === selectedId}
              isMain={bot.id === mainId}
              isPinned={pinnedBots.includes(bot)}
              gestures={props.gestures}
              onMore={props.onMore}
            />
            {bot.id === mainId && <ChiefIncidents bot={bot} placement="home" onOpened={onClose} />}
          </Fragment>
        ))}
        {!isBrowsing && props.onSearchText && (
          <Row
            className="r18-row"
            press={{ onClick: props.onSearchText }}
            mark={<Search />}
            title={t('Искать «{value0}» в сообщениях', { value0: query })}
            end={<ChevronRight size={16} />}
          />
        )}
        {matchingBots.length === 0 && (
          <p className="r18-home__empty" role="status">
            {isBrowsing ? t('Ботов пока нет') : t('Ничего не найдено')}
          </p>
        )}
        {isBrowsing && <NewBotRow onCreate={props.onCreate} avatarSize={44} />}
      </section>
      {isBrowsing && (
        <>
          {isCompact && <LockedItems onBeforeOpen={onClose} />}
          <Screen name="ArchivedBotsList" {...entry} />
          {!isCompact && <ViewModeRow place="home" />}
          <HomeTools
            onOpenMemory={isCompact ? props.onOpenMemory : undefined}
            hasChat={isCompact && selectedId !== undefined}
            onBeforeOpen={onClose}
          />
          {mode === 'advanced' && <SelectedBotFolders onClose={onClose} />}
        </>
      )}
    </div>
  );
}
