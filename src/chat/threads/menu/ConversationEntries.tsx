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
import { tell } from '../../../engine/pageEvents';
import { hasFullAccess } from '../../../engine/session';
import { useI18n } from '../../../i18n/I18nProvider';
import { canShare } from '../../../sharing/shareBot';
import { keysHere } from '../../../shell/device/keysHere';
import { mainThreadOf } from '../../../shell/engineState/threads/bots';
import { Count } from '../../../shell/kit/Count';
import { MenuEntry, MenuLine, MenuPanel } from '../../../shell/kit/MenuPanel';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { FoldedTool } from '../../screen/foldedTools';
import type { MenuView } from '../ConversationMenu';
import { archiveThread } from './archiveThread';
import { listFoldedTools } from './listFoldedTools';
import './ConversationEntries.css';

interface ConversationEntriesProps {
  label: string;
  trigger: RefObject<HTMLElement | null>;
  onView: (view: MenuView | null) => void;
}

function FoldedIcon({ icon }: Pick<FoldedTool, 'icon'>) {
  return (
    <span
      className="conversation-menu-463__icon"
      ref={(element) => {
        if (icon) element?.replaceChildren(icon);
      }}
    />
  );
}

export function ConversationEntries({ label, trigger, onView }: ConversationEntriesProps) {
  const { t } = useI18n();
  const { engine, workspaceStore, navigation, ways, reports } = useWorkspace();
  const hasRooms = useStore(reports, (state) => state.hasRooms);
  const inboxCount = useStore(workspaceStore, (state) => state.inboxCount);
  const bot = useStore(engine, (state) => state.selectedBot);
  const [folded] = useState(() =>
    listFoldedTools([t('Открыть настройки'), t('Инструменты и память')]),
  );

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
        marks={mark && { [mark]: '' }}
        onClick={act}
      />
    );
  const arrow = <ChevronRight className="menu__arrow" aria-hidden="true" />;
  const mayManage = useStore(engine, hasFullAccess);
  const { selection } = engine.get();
  const { botId, threadId } = selection ?? {};
  /** The main chat keeps its name and its place. */
  const hasOwnName = bot !== null && threadId !== mainThreadOf(bot);

  return (
    <MenuPanel
      className="conversation-menu-popover-463"
      label={label}
      trigger={trigger}
      onClose={() => onView(null)}
    >
      {folded.map(({ label: text, icon, press }) => (
        <MenuEntry key={text} icon={<FoldedIcon icon={icon} />} label={text} onClick={press} />
      ))}
      {folded.length > 0 && <MenuLine />}
      {bot?.shared && (
        <Screen name="SharedLimitMeter" as="background" props={{ bot, place: 'menu' }} />
      )}
      {entry(
        Inbox,
        t('Входящие'),
        ways.onOpenInbox,
        inboxCount > 0 ? <Count className="seq61-menu-count" value={inboxCount} /> : arrow,
        'data-seq61-menu-inbox',
      )}
      {entry(
        Settings,
        t('Настройки'),
        () => ways.onOpenSettings('general'),
        arrow,
        'data-seq61-menu-settings',
      )}
      <MenuLine />
      {entry(Search, t('Найти в диалоге'), () => onView('find'), <kbd>{keysHere('⌘ F')}</kbd>)}
      {entry(
        SquarePen,
        t('Начать заново'),
        () => tell('tolva:start-fresh'),
        <kbd>{keysHere('⇧⌘ K')}</kbd>,
      )}
      {entry(Pencil, t('Переименовать чат'), hasOwnName ? () => onView('rename') : undefined)}
      {entry(
        Archive,
        t('Убрать чат в архив'),
        selection && hasOwnName && mayManage
          ? () => archiveThread(engine, navigation, selection)
          : undefined,
      )}
      {entry(ChartNoAxesColumn, t('Расход'), () => ways.onOpenSettings('usage'), arrow)}
      {entry(Activity, t('Активность'), ways.onOpenBot, arrow)}
      {entry(CalendarClock, t('Автоматизации'), ways.onOpenAutomations, arrow)}
      {entry(Info, t('Инспектор'), () => onView('inspector'), arrow)}
      <MenuLine />
      {entry(
        DoorOpen,
        t('r20a.share_menu'),
        hasRooms ? () => tell('tolva:r20a', { view: 'share-chat', botId, threadId }) : undefined,
        arrow,
        'data-r20a-menu-share-room',
      )}
      {entry(
        Share2,
        t('Поделиться ботом'),
        canShare(bot) ? () => tell('tolva:r19', { view: 'share', botId }) : undefined,
        arrow,
        'data-r19-menu-share',
      )}
      {entry(KeyRound, t('Коды и доступы'), () => tell('tolva:r19', { view: 'access' }), arrow)}
      {entry(AppWindow, t('Опубликовать'), ways.onOpenProfileApps, arrow)}
      {entry(Copy, t('Скопировать диалог'), () => onView('export'))}
      {entry(Download, t('Скачать диалог'), () => onView('export'))}
    </MenuPanel>
  );
}
