import { Blocks, Brain, Settings } from 'lucide-react';
import { Suspense } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import type { ScreenProps } from '../../root/slotProps';
import { workspaceTitle } from '../../workspace/slots';
import { slots as sharedSlots } from '../sidebar/slots';
import { slots } from './slots';

function AppsButton({ engine, onClick }: { engine: EngineState; onClick: () => void }) {
  const { t } = useI18n();
  const connections = useStore(engine, (state) => state.connections);
  const connected = connections.filter((connection) => connection.connected).slice(0, 3);
  const { ConnectionMiniIcon } = slots;
  return (
    <button
      type="button"
      className="sidebar-circle sidebar-apps"
      aria-label={t('Приложения и MCP')}
      title={t('Приложения и MCP')}
      onClick={() => onClick()}
    >
      {ConnectionMiniIcon && connected.length > 0 ? (
        <Suspense fallback={<Blocks aria-hidden="true" />}>
          {connected.map(({ id }) => (
            <ConnectionMiniIcon key={id} id={id} size={13} />
          ))}
        </Suspense>
      ) : (
        <Blocks aria-hidden="true" />
      )}
    </button>
  );
}

type ClassicFooterProps = Pick<
  ScreenProps['ClassicBotSidebar'],
  'engine' | 'wave' | 'onOpenSettings' | 'onOpenProfile' | 'onOpenApps' | 'onOpenMemory'
>;

export function ClassicFooter({
  engine,
  wave,
  onOpenSettings,
  onOpenProfile,
  onOpenApps,
  onOpenMemory,
}: ClassicFooterProps) {
  const { t } = useI18n();
  return (
    <div className="bot-sidebar__footer">
      <Suspense fallback={null}>
        {slots.ProfileMenu && (
          <slots.ProfileMenu
            engine={engine}
            wave={wave}
            onOpenSettings={onOpenSettings}
            onOpenProfile={onOpenProfile}
          />
        )}
        {sharedSlots.HelpMenu && <sharedSlots.HelpMenu engine={engine} />}
      </Suspense>
      {onOpenApps && <AppsButton engine={engine} onClick={onOpenApps} />}
      {onOpenMemory && (
        <ToolButton
          className="sidebar-circle sidebar-memory-r13b"
          data-sidebar-memory-r13b=""
          icon={Brain}
          label={t('Инструменты и память')}
          title={t(workspaceTitle())}
          onClick={onOpenMemory}
        />
      )}
      <ToolButton
        className="sidebar-circle sidebar-circle--settings sidebar-settings"
        icon={Settings}
        label={t('Открыть настройки')}
        onClick={() => onOpenSettings('account')}
      />
    </div>
  );
}
