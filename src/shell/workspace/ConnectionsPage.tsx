import { Check, Plug, RefreshCw } from 'lucide-react';
import { useEffect } from 'react';
import { openServer } from '../../connectors/mcp/openServer';
import { isServerOpen } from '../../engine/connectors/isServerOpen';
import type { ConnectedService, McpServer } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { Panel } from '../kit/Panel';
import { Pill } from '../kit/Pill';
import { Row } from '../kit/Row';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';

export function connectionSentence({ pending, connected }: ConnectedService): string {
  if (pending) return 'Tolva проверяет подключение. Пока ничего делать не нужно.';
  return connected ? 'Сервис доступен для сценариев Tolva.' : 'Сервис сейчас не подключён.';
}

/** A server of the user's own is a connection like any other. */
function asConnection(server: McpServer): ConnectedService & { sentence: string } {
  const { id, name, enabled, authState } = server;
  const connection = { id, name, connected: isServerOpen(server), pending: false };
  const needsKey = enabled && authState === 'key';
  const sentence = needsKey ? 'Этому серверу нужен ключ.' : connectionSentence(connection);
  return { ...connection, sentence };
}

function ConnectionPill({ connected, pending }: ConnectedService) {
  const { t } = useI18n();
  if (connected) {
    return (
      <Pill tone="success">
        <Check aria-hidden="true" />
        {t('mig.w2_connected')}
      </Pill>
    );
  }
  return pending ? (
    <Pill tone="warning">{t('Проверяется')}</Pill>
  ) : (
    <Pill tone="muted">{t('Не подключено')}</Pill>
  );
}

/** Shows what the engine knows of the connected services. It changes nothing. */
export function ConnectionsPage() {
  const { t } = useI18n();
  const { engine, settingsStore, ways } = useWorkspace();
  const connections = useStore(engine, (state) => state.connections);
  const error = useStore(engine, (state) => state.sectionErrors.connections);
  const servers = useStore(settingsStore, (state) => state.mcpServers);
  const serversError = useStore(settingsStore, (state) => state.mcpError);
  const isLoading = useStore(settingsStore, (state) => state.mcpLoading);
  const isEmpty = connections.length + servers.length === 0;
  const reload = () => {
    void engine.loadSection('connections');
    void settingsStore.loadMcpServers();
  };
  useEffect(() => void settingsStore.loadMcpServers(), [settingsStore]);
  return (
    <div className="page-scroll">
      <Panel
        head={{
          eyebrow: t('Внешние сервисы'),
          title: t('Подключения'),
          description: t('Что подключено на самом деле.'),
          action: (
            <Button size="sm" onClick={reload}>
              <RefreshCw size={14} aria-hidden="true" />
              {t('Обновить')}
            </Button>
          ),
        }}
        error={error ?? serversError}
        onRetry={reload}
        isRetrying={isLoading}
        loading={isEmpty && isLoading && t('Загружаем…')}
        empty={
          isEmpty && (
            <EmptyState
              icon={<Plug />}
              title={t('Подключений пока нет')}
              description={t(
                'Здесь появятся подключённые сервисы. Сама эта панель ничего не подключает.',
              )}
              action={
                ways.onOpenApps && (
                  <Button variant="primary" onClick={ways.onOpenApps}>
                    {t('Подключить приложения')}
                  </Button>
                )
              }
            />
          )
        }
      >
        <div className="rows connector-grid">
          {connections.map((connection) => (
            <Row
              key={connection.id}
              as="article"
              className="surface-card connector-card"
              isLong
              mark={<Plug />}
              title={<h2>{connection.name}</h2>}
              note={t(connectionSentence(connection))}
              end={<ConnectionPill {...connection} />}
            />
          ))}
          {servers.map(asConnection).map(({ sentence, ...connection }) => (
            <Row
              key={connection.id}
              as="article"
              className="surface-card connector-card"
              isLong
              mark={<Plug />}
              title={<strong>{connection.name}</strong>}
              note={t(sentence)}
              end={<ConnectionPill {...connection} />}
              press={{ onClick: () => openServer(ways.onOpenSettings, connection.id) }}
            />
          ))}
        </div>
      </Panel>
      <p className="quiet-note">
        <strong>{t('Здесь только просмотр')}</strong>
        {t(
          'Эта версия показывает состояние, но не начинает вход и не сообщает об успехе без ответа движка.',
        )}
      </p>
    </div>
  );
}
