/*
 * Renders the bottom row of the sidebar: the owner's button, icon buttons for apps, the inbox,
 * memory and automations, and the menu with further entries. The components defined here keep no
 * state of their own. They read the stores through useStore and pass clicks on to the workspace
 * callbacks, so opening a screen is decided outside. The automations button alone changes its look
 * with the current view, and it also carries a dot that loads separately.
 */
import { Blocks, Brain, CalendarClock } from 'lucide-react';
import { Suspense } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { lazyNamed } from '../../kit/lazyNamed';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import { ownerLabels } from '../../screens/ownerLabels';
import { useWorkspace } from '../../screens/useWorkspace';
import { SidebarInbox } from './SidebarInbox';
import { SidebarMenu } from './SidebarMenu';

/**
 * The dot's module is imported on demand, so the button can appear before it. The Suspense around
 * it falls back to nothing meanwhile.
 */
const RunsDot = lazyNamed(() => import('./RunsDot'), 'RunsDot');

function OwnerButton() {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // Both sessions go into ownerLabels, which derives the name and the initial from the pair.
  const session = useStore(engine, (state) => state.session);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  const { ownerName, ownerInitial } = ownerLabels(session, cloudSession);
  return (
    <button
      type="button"
      className="r18-sb__me"
      data-r18-sb-me=""
      aria-label={t('Открыть настройки')}
      title={t('Профиль и настройки')}
      onClick={() => callbacks.onOpenSettings('general')}
    >
      <span className="r18-sb__initial" aria-hidden="true">
        {ownerInitial}
      </span>
      <span className="r18-sb__owner">{ownerName}</span>
    </button>
  );
}

export function SidebarFooter() {
  const { t } = useI18n();
  const { navigation, callbacks } = useWorkspace();
  // With a stageView of 'automations' the button gets is-active and aria-current="page". For other
  // views aria-current is undefined, and React then leaves the attribute out.
  const automationsOpen = useStore(navigation, (state) => state.stageView === 'automations');
  const { onOpenApps, onOpenInbox, onOpenMemory, onOpenAutomations } = callbacks;
  return (
    <div className="r18-sb__foot" data-r18-sb-foot="">
      <OwnerButton />
      <ToolButton
        className="r18-sb__icon"
        data-r18-sb-apps=""
        icon={Blocks}
        label={t('Приложения и MCP')}
        title={t('Приложения')}
        onClick={onOpenApps}
      />
      <SidebarInbox className="r18-sb__icon" onClick={onOpenInbox} />
      <ToolButton
        className="r18-sb__icon"
        data-r18-sb-memorybtn=""
        data-sidebar-memory-r13b=""
        icon={Brain}
        label={t('Инструменты и память')}
        title={t('mv4.memory_row')}
        onClick={onOpenMemory}
      />
      <ToolButton
        className={automationsOpen ? 'r18-sb__icon is-active' : 'r18-sb__icon'}
        data-r18-sb-auto=""
        data-sidebar-auto578=""
        icon={CalendarClock}
        label={t('Автоматизации')}
        aria-current={automationsOpen ? 'page' : undefined}
        onClick={onOpenAutomations}
      >
        <Suspense fallback={null}>
          <RunsDot className="r18-sb__dot" />
        </Suspense>
      </ToolButton>
      <SidebarMenu />
    </div>
  );
}
