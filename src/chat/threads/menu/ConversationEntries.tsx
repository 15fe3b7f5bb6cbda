/*
 * Builds the entries of the conversation menu, from overflow tools at the top to copying and
 * downloading at the end. Most entries are made by the local helper entry, which leaves out those
 * without an action, so a condition is expressed by passing undefined. An entry either switches
 * the menu's view through onView, calls one of the workspace callbacks, or emits a page event that
 * is handled elsewhere.
 */
import {
  Activity,
  AppWindow,
  Archive,
  CalendarClock,
  ChartNoAxesColumn,
  ChevronRight,
  Copy,
  DoorOpen,
  Download,
  Inbox,
  Info,
  KeyRound,
  type LucideIcon,
  Pencil,
  Search,
  Settings,
  Share2,
  SquarePen,
} from 'lucide-react';
import { type ReactNode, type RefObject, useState } from 'react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { canShare } from '../../../sharing/shareBot';
import { formatShortcut } from '../../../shell/device/formatShortcut';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { CountBadge } from '../../../shell/kit/CountBadge';
import { MenuEntry, MenuPanel, MenuSeparator } from '../../../shell/kit/MenuPanel';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { MenuView } from '../ConversationMenu';
import { getChatArchiver } from './archiveThread';
import { listOverflowTools, type OverflowTool } from './listOverflowTools';
import './ConversationEntries.css';

interface ConversationEntriesProps {
  label: string;
  trigger: RefObject<HTMLElement | null>;
  /**
   * Gets the view an entry leads to, or null when the panel closes.
   */
  onView: (view: MenuView | null) => void;
}

/**
 * Puts an icon that is page content, not a React element, into the menu. React renders the span
 * without children, so it does not compete for what is inserted.
 */
function OverflowToolIcon({ icon }: Pick<OverflowTool, 'icon'>) {
  return (
    <span
      className="conversation-menu-463__icon"
      ref={(element) => {
        // The ref function is new on each render, so React calls it again. Replacing the children
        // leaves one icon however often that happens. On removal React passes null, which the
        // optional call skips.
        if (icon) element?.replaceChildren(icon);
      }}
    />
  );
}

export function ConversationEntries({ label, trigger, onView }: ConversationEntriesProps) {
  const { t } = useI18n();
  const { engine, workspaceStore, navigation, callbacks, reports } = useWorkspace();
  const hasRooms = useStore(reports, (state) => state.hasRooms);
  const inboxCount = useStore(workspaceStore, (state) => state.inboxCount);
  const bot = useStore(engine, (state) => state.selectedBot);
  // The initializer runs only on mount, so the list of tools stays the same while the menu is
  // open.
  const [overflowTools] = useState(() =>
    listOverflowTools([t('Открыть настройки'), t('Инструменты и память')]),
  );

  // Returns undefined when act is undefined, and React then renders nothing. The optional mark
  // becomes an attribute with an empty value, so 'data-r19-menu-share' turns into {
  // 'data-r19-menu-share': '' }.
  const entry = (
    Icon: LucideIcon,
    text: string,
    act: (() => void) | undefined,
    end: ReactNode = null,
    mark?: `data-${string}`,
  ) =>
    act && (
      <MenuEntry
        icon={<Icon aria-hidden="true" />}
        label={text}
        end={end}
        dataAttributes={mark && { [mark]: '' }}
        onClick={act}
      />
    );
  // One element can be used in many entries because React elements are immutable descriptions.
  const arrow = <ChevronRight className="menu__arrow" aria-hidden="true" />;
  // Read directly, without a subscription, so the value is the one at the time of the render.
  const { selection } = engine.get();
  // The empty object allows for a missing selection, which leaves both ids undefined.
  const { botId, threadId } = selection ?? {};
  /** The main thread cannot be renamed. */
  const isSideThread = bot !== null && threadId !== getMainThreadId(bot);

  // The first separator depends on there being tools, so the menu never begins with a line. Tools
  // use their label as the key, so the labels have to differ. The inbox entry ends in a badge for
  // a count of 3 and in the arrow for 0. Renaming needs a side thread, sharing the chat needs
  // hasRooms, and sharing the bot needs canShare. Copying and downloading both lead to the export
  // view.
  return (
    <MenuPanel
      className="conversation-menu-popover-463"
      label={label}
      trigger={trigger}
      onClose={() => onView(null)}
    >
      {overflowTools.map(({ label: text, icon, press }) => (
        <MenuEntry
          key={text}
          icon={<OverflowToolIcon icon={icon} />}
          label={text}
          onClick={press}
        />
      ))}
      {overflowTools.length > 0 && <MenuSeparator />}
      {bot?.shared && (
        <Screen name="SharedLimitMeter" as="background" props={{ bot, place: 'menu' }} />
      )}
      {entry(
        Inbox,
        t('Входящие'),
        callbacks.onOpenInbox,
        inboxCount > 0 ? <CountBadge className="seq61-menu-count" value={inboxCount} /> : arrow,
        'data-seq61-menu-inbox',
      )}
      {entry(
        Settings,
        t('Настройки'),
        () => callbacks.onOpenSettings('general'),
        arrow,
        'data-seq61-menu-settings',
      )}
      <MenuSeparator />
      {entry(
        Search,
        t('Найти в диалоге'),
        () => onView('find'),
        <kbd>{formatShortcut('⌘ F')}</kbd>,
      )}
      {entry(
        SquarePen,
        t('Начать заново'),
        () => emitPageEvent('tolva:start-fresh'),
        <kbd>{formatShortcut('⇧⌘ K')}</kbd>,
      )}
      {entry(Pencil, t('Переименовать чат'), isSideThread ? () => onView('rename') : undefined)}
      {entry(Archive, t('Убрать чат в архив'), getChatArchiver(engine, navigation))}
      {entry(ChartNoAxesColumn, t('Расход'), () => callbacks.onOpenSettings('usage'), arrow)}
      {entry(Activity, t('Активность'), callbacks.onOpenBot, arrow)}
      {entry(CalendarClock, t('Автоматизации'), callbacks.onOpenAutomations, arrow)}
      {entry(Info, t('Инспектор'), () => onView('inspector'), arrow)}
      <MenuSeparator />
      {entry(
        DoorOpen,
        t('r20a.share_menu'),
        hasRooms
          ? () => emitPageEvent('tolva:r20a', { view: 'share-chat', botId, threadId })
          : undefined,
        arrow,
        'data-r20a-menu-share-room',
      )}
      {entry(
        Share2,
        t('Поделиться ботом'),
        canShare(bot) ? () => emitPageEvent('tolva:r19', { view: 'share', botId }) : undefined,
        arrow,
        'data-r19-menu-share',
      )}
      {entry(
        KeyRound,
        t('Коды и доступы'),
        () => emitPageEvent('tolva:r19', { view: 'access' }),
        arrow,
      )}
      {entry(AppWindow, t('Опубликовать'), callbacks.onOpenProfileApps, arrow)}
      {entry(Copy, t('Скопировать диалог'), () => onView('export'))}
      {entry(Download, t('Скачать диалог'), () => onView('export'))}
    </MenuPanel>
  );
}
