/*
 * Lists the services from the engine's store, each with a sentence and a pill that describe its
 * state. The page holds no state of its own: it reads the connections and the error of their
 * section from the store, and a reload asks the engine to load that section again. The two helpers
 * turn the flags of one service into words, and the page puts their results into a row.
 */
import { Check, Plug } from 'lucide-react';
import type { ConnectedService } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../kit/EmptyState';
import { Panel } from '../kit/Panel';
import { Pill } from '../kit/Pill';
import { RefreshButton } from '../kit/RefreshButton';
import { Row } from '../kit/Row';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';

/**
 * Returns the Russian source text and not a translation. The page passes the result to t(), so a
 * changed sentence here also needs its translation changed.
 */
function getConnectionText({ pending, connected }: ConnectedService): string {
  if (pending) return 'Движок проверяет подключение. Пока ничего делать не нужно.';
  return connected ? 'Сервис доступен для сценариев Tolva.' : 'Сервис сейчас не подключён.';
}

/**
 * Takes the fields of the service as its props, since the page spreads the whole record. A service
 * that is neither connected nor pending gets the muted pill.
 */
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

/** Shows the state of the connected services. The page cannot change them. */
export function ConnectionsPage() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const connections = useStore(engine, (state) => state.connections);
  // Kept by section, so a failure to load another part of the workspace does not appear on this
  // page.
  const error = useStore(engine, (state) => state.sectionErrors.connections);
  // Used both by the button in the heading and by the retry after an error, so the two cannot
  // differ.
  const reload = () => engine.loadSection('connections');
  // The empty state depends only on the length of the list, and its expression is false as soon as
  // there is one connection. The rows are keyed by id, so two services may have the same name.
  return (
    <div className="page-scroll">
      <Panel
        head={{
          eyebrow: t('Внешние сервисы'),
          title: t('Подключения'),
          description: t('Что подключено на самом деле.'),
          action: <RefreshButton onRefresh={reload} />,
        }}
        error={error}
        onRetry={reload}
        empty={
          connections.length === 0 && (
            <EmptyState
              icon={<Plug />}
              title={t('Подключений пока нет')}
              description={t(
                'Когда вы подключите сервис в основном клиенте Tolva, его состояние появится здесь. Эта версия пока не создаёт новые подключения.',
              )}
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
              isMultiline
              mark={<Plug />}
              title={<h2>{connection.name}</h2>}
              note={t(getConnectionText(connection))}
              end={<ConnectionPill {...connection} />}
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
