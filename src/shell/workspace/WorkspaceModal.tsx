/*
 * Renders a dialog whose navigation and content both follow one piece of state, the id of the open
 * page. The table of pages gives the order, labels and icons of the entries; a click sets the id,
 * and CurrentPage turns it into a component. The import entry opens no page here, but asks the
 * surrounding workspace to open the settings.
 */
import {
  Bot,
  Brain,
  FolderOpen,
  Import,
  type LucideIcon,
  PlugZap,
  RefreshCcwDot,
  Sparkles,
} from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { RevealWhenLoaded } from '../kit/RevealWhenLoaded';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';
import { ConnectionsPage } from './ConnectionsPage';
import { FilesPage } from './FilesPage';
import { MemoryPage } from './MemoryPage';
import { SkillsPage } from './SkillsPage';
import './WorkspaceModal.css';

type WorkspaceTab = 'bots' | 'autopilot' | 'connections' | 'memory' | 'files' | 'skills';

interface Page {
  id: WorkspaceTab;
  /**
   * A translation key, which is passed through t when it is rendered.
   */
  label: string;
  icon: LucideIcon;
}

/**
 * The tuple type requires at least one entry, so the fallback to the first page always has a
 * value.
 */
const WORKSPACE_SETTINGS_NAV: readonly [Page, ...Page[]] = [
  { id: 'bots', label: 'Боты и диалоги', icon: Bot },
  { id: 'autopilot', label: 'Автопилот', icon: RefreshCcwDot },
  { id: 'connections', label: 'Подключения', icon: PlugZap },
  { id: 'memory', label: 'mv4.memory_row', icon: Brain },
  { id: 'files', label: 'Файлы', icon: FolderOpen },
  { id: 'skills', label: 'Навыки', icon: Sparkles },
];

interface WorkspaceModalProps {
  /**
   * A plain string, so callers may pass an id that matches no page. The dialog then shows the
   * first one.
   */
  initialTab: string;
  onClose: () => void;
}

/**
 * A new page needs a case here as well as an entry in the table above.
 */
function CurrentPage({ tab, onClose }: { tab: WorkspaceTab; onClose: () => void }) {
  switch (tab) {
    case 'bots':
      // The grid gets onClose as its onOpenChat, so opening a chat closes this dialog.
      return <Screen name="BotsGrid" props={{ onOpenChat: onClose }} />;
    case 'autopilot':
      return <Screen name="AutopilotPage" />;
    case 'connections':
      return <ConnectionsPage />;
    case 'memory':
      return <MemoryPage />;
    case 'files':
      return <FilesPage />;
    case 'skills':
      return <SkillsPage />;
  }
}

/** The dialog with the pages for bots, automations, connections, memory, files and skills. */
export function WorkspaceModal({ initialTab, onClose }: WorkspaceModalProps) {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  // The prop only sets the first page. If it changes while the dialog is open, the page stays.
  const [tab, setTab] = useState(initialTab);
  const nav = useRef<HTMLElement>(null);
  // Rendering uses this entry and not the raw state, so an unknown id still highlights and shows
  // the first page. Its id is also the key of the content, which mounts anew when the page
  // changes.
  const current = WORKSPACE_SETTINGS_NAV.find(({ id }) => id === tab) ?? WORKSPACE_SETTINGS_NAV[0];
  // On phones the navigation is a row that scrolls. It scrolls only as far as needed, so that the
  // pressed entry stays under the finger.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when another page opens
  useLayoutEffect(() => {
    // Finds the entry by the class that the render has just set. The optional call skips
    // environments without scrollIntoView, such as jsdom.
    const chosen = nav.current?.querySelector('.is-active');
    chosen?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });
  }, [tab]);
  return (
    <AppModal
      className="workspace-modal"
      eyebrow={t('r20a.scope_label')}
      title={t(current.label)}
      onClose={onClose}
    >
      <div className="workspace-layout">
        <nav ref={nav} className="workspace-nav" aria-label={t('Инструменты')}>
          {WORKSPACE_SETTINGS_NAV.map(({ id, label, icon: Icon }) => (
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
          <button type="button" onClick={() => callbacks.onOpenSettings('import')}>
            <Import aria-hidden="true" />
            {t('Импорт из других систем')}
          </button>
        </nav>
        <div className="workspace-content">
          <RevealWhenLoaded key={current.id}>
            <CurrentPage tab={current.id} onClose={onClose} />
          </RevealWhenLoaded>
        </div>
      </div>
    </AppModal>
  );
}
