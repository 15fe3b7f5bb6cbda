import { ChevronRight, Inbox, Search, Settings } from 'lucide-react';
import { Fragment, type RefObject } from 'react';
import { mainBotId } from '../../../bots/mainBot';
import { ChiefIncidents } from '../../../bots/manage/chief/ChiefIncidents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Count } from '../../kit/Count';
import { Row } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { NewBotRow } from '../NewBotRow';
import { ThreadFolderList } from '../sidebar/ThreadFolderList';
import { ViewRow } from '../sidebar/ViewRow';
import { HomeBotRow } from './HomeBotRow';
import { HomePins } from './HomePins';
import { HomeSearchField } from './HomeSearchField';
import { HomeTools } from './HomeTools';
import { starredPin } from './homeRules';
import { LockedItems } from './LockedItems';
import type { BotGestures } from './useBotGestures';
import '../../kit/SettingsGroup.css';

interface HomeBodyProps {
  isCompact: boolean;
  query: string;
  onQuery: (query: string) => void;
  searchField: 'closed' | 'shown' | 'focused';
  bots: Bot[];
  /** Those that the query finds. */
  shown: Bot[];
  pinned: Bot[];
  list: RefObject<HTMLDivElement | null>;
  gestures: BotGestures;
  onMore: (botId: string) => void;
  onCreate?: () => void;
  onOpenInbox?: () => void;
  onOpenSettings: () => void;
  onOpenMemory?: () => void;
  /** Looks for what was typed everywhere. */
  onSearchText?: () => void;
  onClose: () => void;
}

function HomeWays({
  onOpenInbox,
  onOpenSettings,
}: Pick<HomeBodyProps, 'onOpenInbox' | 'onOpenSettings'>) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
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
              <Count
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

function SelectedBotFolders({ onClose }: { onClose: () => void }) {
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  if (!bot) return null;
  return (
    <ThreadFolderList
      bot={bot}
      titleOf={(title) => title}
      onOpen={(thread) => {
        engine.selectThread(bot.id, thread.threadId);
        onClose();
      }}
      place="home"
    />
  );
}

/** What scrolls between the top bar and the dock. A search leaves nothing but its results. */
export function HomeBody(props: HomeBodyProps) {
  const { isCompact, bots, shown, pinned, query, onClose } = props;
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  const selectedId = useStore(engine, (state) => state.selection?.botId);
  const mainId = mainBotId(bots);
  const isBrowsing = query.trim() === '';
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
            bots={pinned}
            starred={starredPin(bots, pinned)}
            selectedId={selectedId}
            size={isCompact ? 96 : 80}
            gestures={props.gestures}
          />
          {!isCompact && <HomeWays {...props} />}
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
        {shown.map((bot) => (
          <Fragment key={bot.id}>
            <HomeBotRow
              bot={bot}
              isActive={bot.id === selectedId}
              isMain={bot.id === mainId}
              isPinned={pinned.includes(bot)}
              gestures={props.gestures}
              onMore={props.onMore}
            />
            {bot.id === mainId && <ChiefIncidents bot={bot} place="home" onOpened={onClose} />}
          </Fragment>
        ))}
        {shown.length === 0 && (
          <p className="r18-home__empty" role="status">
            {isBrowsing ? t('Ботов пока нет') : t('Ничего не найдено')}
          </p>
        )}
        {isBrowsing && <NewBotRow onCreate={props.onCreate} faceSize={44} />}
        {!isBrowsing && props.onSearchText && (
          <Row
            className="r18-row"
            press={{ onClick: props.onSearchText }}
            mark={<Search />}
            title={t('Искать «{value0}» в сообщениях', { value0: query })}
            end={<ChevronRight size={16} />}
          />
        )}
      </section>
      {isBrowsing && (
        <>
          {isCompact && <LockedItems onBeforeOpen={onClose} />}
          <Screen name="ArchivedBotsList" {...entry} />
          {!isCompact && <ViewRow place="home" />}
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
