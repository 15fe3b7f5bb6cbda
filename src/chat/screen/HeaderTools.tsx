/*
 * Builds the row of tools at the right of the chat header. `HeaderTools` reads the selected bot
 * and its messages and arranges the tools, most of which fetch their own state from `useChat` or
 * `useWorkspace`. Actions leave through workspace callbacks, page events or, for sharing, a
 * function that gets the engine. `collapseHeaderTools` in `ChatHeader` measures this row and folds
 * it in numbered steps, to which the `data-fold` values here belong.
 */
import { Search, Settings, Share, SquarePen, Wrench } from 'lucide-react';
import { Suspense } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { listBusyThreads } from '../../shell/engineState/threads/listBusyThreads';
import { IconButton } from '../../shell/kit/IconButton';
import { InboxButton } from '../../shell/kit/InboxButton';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { ConversationMenu } from '../threads/ConversationMenu';
import { BookmarksChip } from '../tools/bookmarks/BookmarksChip';
import { ActiveMemoryPill } from '../tools/memory/ActiveMemoryPill';
import { TocButton } from '../tools/outline/TocButton';
import { BotControls } from './BotControls';
import { shareThread } from './shareThread';
import { ActivityButton, ScreenButton, SplitButton } from './ViewButtons';
import './HeaderTools.css';

/**
 * `botId` is required, so the caller has to wait until a bot is selected. `HeaderTools` does that
 * by testing the id first.
 */
interface ChatHeaderToolsProps {
  messages: Message[];
  botId: string;
}

export function ChatHeaderTools({ messages, botId }: ChatHeaderToolsProps) {
  // Only the memory pill needs to know about read-only mode; the contents button and the bookmarks
  // stay as they are.
  const isReadOnly = useStore(useChat().view, (state) => state.isReadOnly);
  return (
    <div className="w3b-header-seq69" data-w3b-header-seq69>
      <TocButton messages={messages} />
      <ActiveMemoryPill botId={botId} isReadOnly={isReadOnly} />
      <BookmarksChip />
    </div>
  );
}

function ConnectionPill() {
  const { t } = useI18n();
  const { engine, outbox } = useChat();
  // `authPhase` chooses between the offline notice, the live pill and nothing. The other two
  // values only decide how the live pill looks. With `connected`, an open stream and an outbox
  // that is offline, `isLive` is false and the pill gets the class `chat-live__room`.
  const phase = useStore(engine, (state) => state.authPhase);
  // Read into a variable first, so that the next statement calls `useStore` on every render.
  // Written as `isOpen && !useStore(...)`, it would skip a hook whenever the stream is closed,
  // which React does not allow.
  const isOpen = useStore(engine, (state) => state.livePhase === 'open');
  // The outbox detects a lost connection long before the event stream closes.
  const isLive = !useStore(outbox, (state) => state.offline) && isOpen;
  if (phase === 'offline') {
    return (
      <span className="offline-status-pill">
        <Pill tone="warning">
          <span className="offline-status-pill__long">
            {t('Нет связи · последний сохранённый контекст')}
          </span>
          <span className="offline-status-pill__short" aria-hidden="true">
            {t('Не в сети')}
          </span>
        </Pill>
      </span>
    );
  }
  // Keeps its place while disconnected, so that the tools next to it do not move.
  return phase === 'connected' ? (
    <span className="chat-live">
      <span className={isLive ? 'live-status-pill' : 'chat-live__room'}>
        <Pill tone="success">{t('Синхронно')}</Pill>
      </span>
    </span>
  ) : null;
}

/** Opens screens that the sidebar offers in wide windows. */
function PhoneTools() {
  const { t } = useI18n();
  const { engine, workspaceStore } = useChat();
  const { callbacks } = useWorkspace();
  const inboxCount = useStore(workspaceStore, (state) => state.inboxCount);
  // Looks at the threads of all bots, not just the selected one. The selector reduces the list to
  // a yes or no, so one busy thread and five give the same value.
  const isWorking = useStore(
    engine,
    (state) => listBusyThreads(state.bots, state.liveActivityByThread).length > 0,
  );
  // Search is wrapped in an arrow function so that the click event does not reach it as an
  // argument, and settings so that it opens on the `account` tab. The four tools below share fold
  // step 3 and so leave the header together.
  const { onOpenSearch, onOpenInbox, onOpenMemory, onOpenSettings } = callbacks;
  return (
    <>
      <IconButton
        className="chat-mobile-tools"
        data-fold="3"
        label={t('Глобальный поиск')}
        onClick={() => onOpenSearch()}
      >
        <Search aria-hidden="true" />
      </IconButton>
      <span className="chat-mobile-tools" data-fold="3">
        <InboxButton place="header" count={inboxCount} working={isWorking} onClick={onOpenInbox} />
      </span>
      <IconButton
        className="chat-mobile-tools"
        data-fold="3"
        label={t('Инструменты и память')}
        onClick={onOpenMemory}
      >
        <Wrench aria-hidden="true" />
      </IconButton>
      <IconButton
        className="chat-mobile-tools"
        data-fold="3"
        label={t('Открыть настройки')}
        onClick={() => onOpenSettings('account')}
      >
        <Settings aria-hidden="true" />
      </IconButton>
    </>
  );
}

/** The tools of the chat header. Those that do not fit move to the conversation menu. */
export function HeaderTools() {
  const { t } = useI18n();
  const { engine } = useChat();
  const { callbacks } = useWorkspace();
  // Undefined while no bot is selected. Then the button for a new chat and `ChatHeaderTools` are
  // left out, while the rest of the row stays.
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const messages = useStore(engine, (state) => state.selectedMessages);
  // One boundary surrounds the whole row: a tool that suspends on the first render keeps its
  // neighbours hidden too, instead of pushing them aside later. The share button has fold step 2.
  // As `data-folded` grows from " 1" to " 1 2" and " 1 2 3", its turn comes before that of the
  // phone tools.
  return (
    <Suspense fallback={null}>
      <Screen
        name="BridgeHeaderChip"
        as="background"
        props={{ onOpenSettings: () => callbacks.onOpenSettings('computers') }}
      />
      <BotControls />
      <ConnectionPill />
      <ScreenButton />
      <SplitButton />
      <ActivityButton />
      <PhoneTools />
      {botId && (
        <IconButton
          className="chat-mobile-tools chat-mobile-new566"
          data-mobile-new-chat566
          label={t('+ Новый чат')}
          onClick={() => emitPageEvent('tolva:start-fresh')}
        >
          <SquarePen aria-hidden="true" />
        </IconButton>
      )}
      {botId && <ChatHeaderTools messages={messages} botId={botId} />}
      <ConversationMenu />
      <IconButton
        data-r19g-header-share
        data-fold="2"
        label={t('Поделиться диалогом')}
        onClick={() => shareThread(engine)}
      >
        <Share aria-hidden="true" />
      </IconButton>
    </Suspense>
  );
}
