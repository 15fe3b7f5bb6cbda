import { Import } from 'lucide-react';
import { Suspense, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { Skeleton } from '../kit/Skeleton';
import type { ScreenProps } from '../root/slotProps';
import { ConnectionsPage } from './ConnectionsPage';
import { FilesPage } from './FilesPage';
import { MemoryPage } from './MemoryPage';
import { hasWorkspacePage, WORKSPACE_SETTINGS_NAV, type WorkspaceTab } from './pages';
import { SkillsPage } from './SkillsPage';
import { slots } from './slots';
import './WorkspaceModal.css';

type WorkspaceModalProps = ScreenProps['WorkspaceModal'];

function CurrentPage({ tab, ...props }: WorkspaceModalProps & { tab: WorkspaceTab }) {
  const { engine, wave2B, onOpenChat, onConnectAI } = props;
  switch (tab) {
    case 'bots':
      return (
        slots.BotsGrid && (
          <slots.BotsGrid engine={engine} onOpenChat={onOpenChat} onConnectAI={onConnectAI} />
        )
      );
    case 'autopilot':
      return slots.AutopilotPage && <slots.AutopilotPage engine={engine} />;
    case 'connections':
      return <ConnectionsPage engine={engine} />;
    case 'memory':
      return <MemoryPage engine={engine} />;
    case 'files':
      return <FilesPage engine={engine} wave={wave2B} />;
    case 'skills':
      return <SkillsPage engine={engine} wave={wave2B} />;
  }
}

/** The window with the tools of the workspace, a page for each. */
export function WorkspaceModal(props: WorkspaceModalProps) {
  const { t } = useI18n();
  const pages = WORKSPACE_SETTINGS_NAV.filter(({ id }) => hasWorkspacePage(id));
  const [tab, setTab] = useState(props.initialTab);
  const current = pages.find(({ id }) => id === tab) ?? pages[0];
  if (!current) return null;
  return (
    <AppModal
      className="workspace-modal"
      eyebrow={t('r20a.scope_label')}
      title={t(current.label)}
      onClose={props.onClose}
    >
      <div className="workspace-layout">
        <nav className="workspace-nav" aria-label={t('Инструменты')}>
          {pages.map(({ id, label, icon: Icon }) => (
            <button
              key={id}
              type="button"
              className={id === current.id ? 'is-active' : undefined}
              aria-current={id === current.id ? 'page' : undefined}
              onClick={() => setTab(id)}
            >
              <Icon aria-hidden="true" />
              {t(label)}
            </button>
          ))}
          {slots.hasImportSettings && (
            <button type="button" onClick={() => props.onImport()}>
              <Import aria-hidden="true" />
              {t('Импорт из других систем')}
            </button>
          )}
        </nav>
        <div className="workspace-content">
          <Suspense fallback={<Skeleton label={t('Загружаем…')} lines={5} />}>
            <CurrentPage {...props} tab={current.id} />
          </Suspense>
        </div>
      </div>
    </AppModal>
  );
}
