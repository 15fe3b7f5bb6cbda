/*
 * Builds a window with the connected apps and the MCP servers among its sections. Opening it
 * triggers the loads for these two, while the mail and GitHub sections start their own. The two
 * lists keep no copy of the data: they subscribe to the engine and the settings store, and their
 * refresh and retry controls call the same loaders, whose results come back through the
 * subscriptions. Adding or editing a server is left to the settings, which are opened through a
 * workspace callback.
 */
import { Blocks, Check, Server } from 'lucide-react';
import { useEffect } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isVendorConnectorName } from '../../i18n/serviceNames';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { NEW_SERVER, openServer } from '../mcp/openServer';
import { ConnectorStorefront } from '../storefront/ConnectorStorefront';
import { ConnectionMiniIcon } from './ConnectionMiniIcon';
import { describeServerTrouble } from './describeServerTrouble';
import { MailAndGithubPanel } from './MailAndGithubPanel';
import './AppsMcpModal.css';

/**
 * Lists the connected apps and the MCP servers, and links to the settings that add more. Opening
 * it starts no sign-in.
 */
export function AppsMcpModal({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();

  // The loads start when the window mounts and again only if the engine or the store is replaced.
  // `void` drops the promises, because the sections read data and errors from the stores and
  // nothing here waits for them.
  useEffect(() => {
    void engine.loadSection('connections');
    void settingsStore.loadMcpServers();
  }, [engine, settingsStore]);

  return (
    <AppModal title={t('Приложения и MCP')} className="apps-modal" onClose={onClose}>
      <ConnectedApps />
      <ConnectorStorefront />
      <McpServers />
      <MailAndGithubPanel />
      <p className="apps-note">
        <strong>{t('Контролируемые подключения')}</strong>{' '}
        {t(
          'OAuth и IMAP/SMTP запускаются только после явного нажатия. Сохранённые пароли и токены не показываются.',
        )}
      </p>
    </AppModal>
  );
}

function ConnectedApps() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const connections = useStore(engine, (state) => state.connections);
  // Errors are kept per section, so this one is read apart from those of the engine's other
  // sections.
  const error = useStore(engine, (state) => state.sectionErrors.connections);
  // Serves both the refresh button and the panel's retry, so both ask for the same section.
  const reload = () => engine.loadSection('connections');
  // Vendor connectors are dropped before anything is counted. They appear neither in the list nor
  // in the check for pending connections that picks the empty text.
  const userConnections = connections.filter(({ id }) => !isVendorConnectorName(id));
  // With two user connections, one pending and none connected, this list is empty and the empty
  // state says that some are being checked. With none pending, it says that connected services
  // will appear here.
  const connected = userConnections.filter((connection) => connection.connected);
  return (
    <Panel
      className="apps-section"
      head={{
        isSection: true,
        title: t('Подключённые приложения'),
        description: t('Состояние получено прямо от вашего Tolva.'),
        action: <RefreshButton isIconOnly label={t('Обновить приложения')} onRefresh={reload} />,
      }}
      error={error}
      onRetry={reload}
      empty={
        connected.length === 0 && (
          <EmptyState
            compact
            icon={<Blocks />}
            title={t('Подключённых приложений пока нет')}
            description={
              userConnections.some(({ pending }) => pending)
                ? t('Некоторые подключения проверяются. Обновите состояние чуть позже.')
                : t('Здесь появятся подключённые сервисы. Сама эта панель ничего не подключает.')
            }
          />
        )
      }
    >
      <ul className="rows">
        {connected.map(({ id, name }) => (
          <Row
            key={id}
            as="li"
            mark={<ConnectionMiniIcon id={id} size={20} />}
            title={<strong>{name}</strong>}
            note={t('Доступно для сценариев Tolva')}
            end={
              <Pill tone="success">
                <Check aria-hidden="true" />
                {t('Подключено')}
              </Pill>
            }
          />
        ))}
      </ul>
    </Panel>
  );
}

/**
 * Disabled servers stay in the list and differ by their pill, so an empty list means that no
 * server is known, not that all are switched off.
 */
function McpServers() {
  const { t } = useI18n();
  // `callbacks.onOpenSettings` serves both ways from this list to the settings: the add button
  // passes `NEW_SERVER`, and a row passes the id of its server.
  const { settingsStore, callbacks } = useWorkspace();
  const servers = useStore(settingsStore, (state) => state.mcpServers);
  const error = useStore(settingsStore, (state) => state.mcpError);
  // The loading text needs both this flag and an empty list, so a reload with known servers does
  // not ask the panel for it. The refresh button is disabled meanwhile, which keeps a second press
  // from starting another load.
  const isLoading = useStore(settingsStore, (state) => state.mcpLoading);
  const reload = () => settingsStore.loadMcpServers();
  return (
    <Panel
      className="apps-section"
      head={{
        isSection: true,
        title: t('Свои MCP-серверы'),
        description: t('Только имена и настоящее состояние — без адресов, команд и ключей.'),
        action: (
          <RefreshButton
            isIconOnly
            label={t('Обновить MCP-серверы')}
            disabled={isLoading}
            isLoading={isLoading}
            onRefresh={reload}
          />
        ),
      }}
      error={error}
      onRetry={reload}
      isRetrying={isLoading}
      loading={
        isLoading &&
        servers.length === 0 &&
        `${t('Загружаем MCP')}. ${t('Проверяем конфигурацию…')}`
      }
      empty={
        servers.length === 0 && (
          <EmptyState
            compact
            icon={<Server />}
            title={t('MCP-серверов пока нет')}
            description={t('Список пуст. Добавить или изменить сервер в этом окне нельзя.')}
            action={
              <Button size="sm" onClick={() => openServer(callbacks.onOpenSettings, NEW_SERVER)}>
                {t('Добавить в настройках')}
              </Button>
            }
          />
        )
      }
    >
      <ul className="rows">
        {servers.map((server) => (
          <Row
            key={server.id}
            as="li"
            mark={
              <span className="connection-mini-icon connection-mini-icon--mcp" aria-hidden="true">
                <Server size={20} />
              </span>
            }
            title={<strong>{server.name}</strong>}
            note={
              (server.scope === 'person' ? t('Личный MCP') : t('Общий MCP')) +
              (server.hasApps ? t(' · есть приложения') : '')
            }
            facts={describeServerTrouble(server)}
            end={
              <Pill tone={server.enabled ? 'success' : 'muted'}>
                {server.enabled ? t('Вкл.') : t('Выкл.')}
              </Pill>
            }
            press={{ onClick: () => openServer(callbacks.onOpenSettings, server.id) }}
          />
        ))}
      </ul>
    </Panel>
  );
}
