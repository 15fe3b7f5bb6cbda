import { Plus, Search } from 'lucide-react';
import { Suspense } from 'react';
import { displayThreadTitle } from '../../../bots/mainBot';
import { useI18n } from '../../../i18n/I18nProvider';
import { BrandMark } from '../../kit/BrandMark';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import type { ScreenProps } from '../../root/slotProps';
import { SidebarBots } from './SidebarBots';
import { SidebarFooter } from './SidebarFooter';
import { SidebarMenu } from './SidebarMenu';
import { hasThreadViews, slots } from './slots';
import { ThreadFolderList } from './ThreadFolderList';
import { ViewRow } from './ViewRow';
import './BotSidebar.css';

type BotSidebarProps = ScreenProps['BotSidebar'];

function SidebarTop({
  onOpenSearch,
  onCreate,
}: Pick<BotSidebarProps, 'onOpenSearch' | 'onCreate'>) {
  const { t } = useI18n();
  return (
    <header className="r18-sb__top">
      <span className="r18-sb__brand">
        <BrandMark small />
        Tolva
      </span>
      {onOpenSearch && (
        <ToolButton
          className="r18-sb__icon"
          data-r18-sb-search=""
          icon={Search}
          label={t('Глобальный поиск, Command K')}
          title={t('Поиск · ⌘K')}
          onClick={onOpenSearch}
        />
      )}
      {onCreate && (
        <ToolButton
          className="r18-sb__icon"
          data-r18-sb-new=""
          icon={Plus}
          label={t('Создать ассистента')}
          title={t('Новый бот')}
          onClick={onCreate}
        />
      )}
    </header>
  );
}

function SelectedBotFolders({ engine }: Pick<BotSidebarProps, 'engine'>) {
  const bot = useStore(engine, (state) => state.selectedBot);
  if (!bot) return null;
  return (
    <ThreadFolderList
      engine={engine}
      bot={bot}
      titleOf={displayThreadTitle}
      onOpen={(thread) => engine.selectThread(bot.id, thread.threadId)}
      place="sidebar"
    />
  );
}

/** The column of a wide window in which bots are found, pinned and opened. */
export function BotSidebar(props: BotSidebarProps) {
  const { t } = useI18n();
  const { engine, wave2B, mode, onModeChange } = props;
  const hasViews = hasThreadViews();
  return (
    <aside
      className={`bot-sidebar bot-sidebar--${mode} r18-sb`}
      data-r18-sidebar=""
      aria-label={t('Боты и диалоги')}
    >
      <SidebarTop onOpenSearch={props.onOpenSearch} onCreate={props.onCreate} />
      <Suspense fallback={null}>
        {slots.ShowcaseEntry && <slots.ShowcaseEntry variant="sidebar" />}
        {slots.TeamSwitcher && <slots.TeamSwitcher variant="sidebar" />}
      </Suspense>
      <SidebarBots
        engine={engine}
        wave2B={wave2B}
        showMainBot={props.showMainBot}
        canCreate={props.onCreate !== undefined}
        onOpenBotSettings={props.onOpenBotSettings}
      />
      {hasViews && <ViewRow mode={mode} onModeChange={onModeChange} place="sidebar" />}
      {(mode !== 'advanced' || !hasViews) && <SelectedBotFolders engine={engine} />}
      <SidebarFooter
        engine={engine}
        wave2B={wave2B}
        ownerName={props.ownerName}
        ownerInitial={props.ownerInitial}
        onOpenSettings={props.onOpenSettings}
        onOpenApps={props.onOpenApps}
        onOpenInbox={props.onOpenInbox}
        onOpenMemory={props.onOpenMemory}
        onOpenAutomations={props.onOpenAutomations}
        automationsOpen={props.automationsOpen}
      >
        <SidebarMenu
          engine={engine}
          mode={mode}
          onModeChange={onModeChange}
          onOpenSettings={props.onOpenSettings}
          onOpenProfile={props.onOpenProfile}
          onOpenUpdates={props.onOpenUpdates}
          onOpenMemory={props.onOpenMemory}
          updateAvailable={props.updateAvailable}
          updateSeverity={props.updateSeverity}
        />
      </SidebarFooter>
    </aside>
  );
}
