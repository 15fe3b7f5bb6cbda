import { Blocks, Brain, CalendarClock } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { ToolButton } from '../../kit/ToolButton';
import type { WorkspaceStore } from '../../stores/types';
import { workspaceTitle } from '../../workspace/slots';
import { RunsDot } from './RunsDot';
import { SidebarInbox } from './SidebarInbox';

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
        <ToolButton
          className="r18-sb__icon"
          data-r18-sb-apps=""
          icon={Blocks}
          label={t('Приложения и MCP')}
          title={t('Приложения')}
          onClick={onOpenApps}
        />
      )}
      {onOpenInbox && (
        <SidebarInbox
          engine={engine}
          wave2B={wave2B}
          className="r18-sb__icon"
          onClick={onOpenInbox}
        />
      )}
      {onOpenMemory && (
        <ToolButton
          className="r18-sb__icon"
          data-r18-sb-memorybtn=""
          data-sidebar-memory-r13b=""
          icon={Brain}
          label={t('Инструменты и память')}
          title={t(workspaceTitle())}
          onClick={onOpenMemory}
        />
      )}
      {onOpenAutomations && (
        <ToolButton
          className={automationsOpen ? 'r18-sb__icon is-active' : 'r18-sb__icon'}
          data-r18-sb-auto=""
          data-sidebar-auto578=""
          icon={CalendarClock}
          label={t('Автоматизации')}
          aria-current={automationsOpen ? 'page' : undefined}
          onClick={onOpenAutomations}
        >
          <RunsDot engine={engine} className="r18-sb__dot" />
        </ToolButton>
      )}
      {children}
    </div>
  );
}
