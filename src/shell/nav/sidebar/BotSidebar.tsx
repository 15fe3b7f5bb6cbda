/*
 * Lays out the sidebar from the brand and its buttons down to the footer. `BotSidebar` itself
 * subscribes only to the navigation mode, which names a class and hides the folders of the
 * selected bot in the 'advanced' mode. The bots are read further down, by `SidebarBots` and
 * `SelectedBotFolders`, so this component does not pass them on.
 */
import { Plus, Search } from 'lucide-react';
import { displayThreadTitle } from '../../../bots/mainBot';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatShortcut } from '../../device/formatShortcut';
import { LionMark } from '../../kit/LionMark';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { SidebarBots } from './SidebarBots';
import { SidebarFooter } from './SidebarFooter';
import { ThreadFolderList } from './ThreadFolderList';
import { ViewModeRow } from './ViewModeRow';
import '../../kit/roundButtons.css';
import './BotSidebar.css';

/**
 * Shared by both screens below. As a constant outside the component, `props` stays the same object
 * in each render.
 */
const entry = { as: 'background', props: { variant: 'sidebar' } } as const;

function SidebarTop() {
  const { t } = useI18n();
  // The search callback is wrapped below so that it does not receive the click event as an
  // argument.
  const { onOpenSearch, onCreate } = useWorkspace().callbacks;
  return (
    <header className="r18-sb__top">
      <span className="r18-sb__brand">
        <LionMark size={24} title="Tolva" />
        Tolva
      </span>
      <ToolButton
        className="r18-sb__icon"
        data-r18-sb-search=""
        icon={Search}
        label={t('Глобальный поиск, Command K')}
        title={formatShortcut(t('Поиск · ⌘K'))}
        onClick={() => onOpenSearch()}
      />
      <ToolButton
        className="r18-sb__icon"
        data-r18-sb-new=""
        icon={Plus}
        label={t('Создать ассистента')}
        title={t('Новый бот')}
        onClick={onCreate}
      />
    </header>
  );
}

/**
 * Subscribes in a component of its own, so another selected bot does not make the whole sidebar
 * render again. It shows nothing while no bot is selected.
 */
function SelectedBotFolders() {
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  if (!bot) return null;
  return (
    <ThreadFolderList
      bot={bot}
      formatTitle={displayThreadTitle}
      onOpen={(thread) => engine.selectThread(bot.id, thread.threadId)}
      place="sidebar"
    />
  );
}

/** The bot list of wide windows. */
export function BotSidebar() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  return (
    <aside
      className={`bot-sidebar bot-sidebar--${mode} r18-sb`}
      data-r18-sidebar=""
      aria-label={t('Боты и диалоги')}
    >
      <SidebarTop />
      <div className="r18-sb__ways">
        <Screen name="ShowcaseEntry" {...entry} />
        <Screen name="TeamSwitcher" {...entry} />
      </div>
      <SidebarBots />
      <ViewModeRow place="sidebar" />
      {mode !== 'advanced' && <SelectedBotFolders />}
      <SidebarFooter />
    </aside>
  );
}
