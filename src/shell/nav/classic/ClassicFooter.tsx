/*
 * Draws the row of round buttons at the bottom of the sidebar. The profile and help menus are
 * brought in by name as background screens, while the apps, memory and settings buttons call the
 * workspace callbacks. The apps button also reads the engine, to show the icons of connected apps
 * in place of its general icon.
 */
import { Blocks, Brain, Settings } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { ProfileViewsButton } from '../profile/ProfileViewsButton';

function AppsButton({ onClick }: { onClick: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const connections = useStore(engine, (state) => state.connections);
  // Filtering comes before the cut, so connections that are off do not take up places. If the
  // first two of five are off and the rest are on, the icons of the last three appear. With none
  // connected, the general icon is drawn.
  const connected = connections.filter((connection) => connection.connected).slice(0, 3);
  return (
    <button
      type="button"
      className="sidebar-circle sidebar-apps"
      aria-label={t('Приложения и MCP')}
      title={t('Приложения и MCP')}
      onClick={() => onClick()}
    >
      {connected.length > 0 ? (
        connected.map(({ id }) => (
          <Screen key={id} name="ConnectionMiniIcon" as="background" props={{ id, size: 13 }} />
        ))
      ) : (
        <Blocks aria-hidden="true" />
      )}
    </button>
  );
}

export function ClassicFooter() {
  const { t } = useI18n();
  // onOpenSettings takes the section to open, so its button wraps it to pass "account". The other
  // two are handed on as they are.
  const { onOpenSettings, onOpenApps, onOpenMemory } = useWorkspace().callbacks;
  return (
    <div className="bot-sidebar__footer">
      <div className="sidebar-later">
        <Screen name="ProfileMenu" as="background" />
      </div>
      <ProfileViewsButton className="sidebar-circle" />
      <div className="sidebar-later">
        <Screen name="HelpMenu" as="background" />
      </div>
      <AppsButton onClick={onOpenApps} />
      <ToolButton
        className="sidebar-circle sidebar-memory-r13b"
        data-sidebar-memory-r13b=""
        icon={Brain}
        label={t('Инструменты и память')}
        title={t('mv4.memory_row')}
        onClick={onOpenMemory}
      />
      <ToolButton
        className="sidebar-circle sidebar-circle--settings sidebar-settings"
        icon={Settings}
        label={t('Открыть настройки')}
        onClick={() => onOpenSettings('account')}
      />
    </div>
  );
}
