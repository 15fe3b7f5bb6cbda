import { Blocks, Brain, CalendarClock } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { listBusyThreads } from '../../engineState/listBusyThreads';
import type { EngineState } from '../../engineState/types';
import { InboxButton } from '../../kit/InboxButton';
import { useStore } from '../../kit/useStore';
import type { WorkspaceStore } from '../../stores/types';
import { routinesStatusRollup } from './routinesStatusRollup';

interface SidebarInboxProps {
  engine: EngineState;
  wave2B: WorkspaceStore;
  onClick: () => void;
}

function SidebarInbox({ engine, wave2B, onClick }: SidebarInboxProps) {
  const count = useStore(wave2B, (state) => state.inboxCount);
  const isWorking = useStore(
    engine,
    (state) => listBusyThreads(state.bots, state.liveActivityByThread).length > 0,
  );
  return (
    <InboxButton
      place="sidebar"
      className="r18-sb__icon"
      count={count}
      working={isWorking}
      onClick={onClick}
    />
  );
}

interface AutomationsButtonProps {
  engine: EngineState;
  isOpen: boolean;
  onClick: () => void;
}

function AutomationsButton({ engine, isOpen, onClick }: AutomationsButtonProps) {
  const { t } = useI18n();
  const status = useStore(engine, (state) => routinesStatusRollup(state.routines, state.runs));
  return (
    <button
      type="button"
      className={isOpen ? 'r18-sb__icon is-active' : 'r18-sb__icon'}
      data-r18-sb-auto=""
      data-sidebar-auto578=""
      aria-label={t('Автоматизации')}
      title={t('Автоматизации')}
      aria-current={isOpen ? 'page' : undefined}
      onClick={() => onClick()}
    >
      <CalendarClock aria-hidden="true" />
      {(status === 'active' || status === 'error') && (
        <span
          className="r18-sb__dot"
          data-dot578={status}
          role="img"
          aria-label={status === 'error' ? t('Запуск не удался') : t('Идёт запуск')}
        />
      )}
    </button>
  );
}

interface SidebarFooterProps {
  engine: EngineState;
  wave2B: WorkspaceStore;
  ownerName: string;
  ownerInitial: string;
  onOpenSettings: (tab?: string) => void;
  onOpenApps?: () => void;
  onOpenInbox?: () => void;
  onOpenMemory?: () => void;
  onOpenAutomations?: () => void;
  automationsOpen: boolean;
  /** The menu with everything else. */
  children: ReactNode;
}

export function SidebarFooter({
  engine,
  wave2B,
  ownerName,
  ownerInitial,
  onOpenSettings,
  onOpenApps,
  onOpenInbox,
  onOpenMemory,
  onOpenAutomations,
  automationsOpen,
  children,
}: SidebarFooterProps) {
  const { t } = useI18n();
  return (
    <div className="r18-sb__foot" data-r18-sb-foot="">
      <button
        type="button"
        className="r18-sb__me"
        data-r18-sb-me=""
        aria-label={t('Открыть настройки')}
        title={t('Профиль и настройки')}
        onClick={() => onOpenSettings('general')}
      >
        <span className="r18-sb__initial" aria-hidden="true">
          {ownerInitial}
        </span>
        <span className="r18-sb__owner">{ownerName}</span>
      </button>
      {onOpenApps && (
        <button
          type="button"
          className="r18-sb__icon"
          data-r18-sb-apps=""
          aria-label={t('Приложения и MCP')}
          title={t('Приложения')}
          onClick={() => onOpenApps()}
        >
          <Blocks aria-hidden="true" />
        </button>
      )}
      {onOpenInbox && <SidebarInbox engine={engine} wave2B={wave2B} onClick={onOpenInbox} />}
      {onOpenMemory && (
        <button
          type="button"
          className="r18-sb__icon"
          data-r18-sb-memorybtn=""
          data-sidebar-memory-r13b=""
          aria-label={t('Инструменты и память')}
          title={t('mv4.memory_row')}
          onClick={() => onOpenMemory()}
        >
          <Brain aria-hidden="true" />
        </button>
      )}
      {onOpenAutomations && (
        <AutomationsButton engine={engine} isOpen={automationsOpen} onClick={onOpenAutomations} />
      )}
      {children}
    </div>
  );
}
