/*
 * Draws the panel for the context of the bots: a head, the state of the loaded figures, a table
 * and the list of jobs. Figures and jobs come from the parent as hook results, while the
 * compaction state is created here and shared with the table. A press on a button calls `compact`,
 * and the progress then shows through `jobState`.
 */
import type { StorageClient } from '../../engine/storageClient';
import type { BotContextMetrics } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Skeleton } from '../../shell/kit/Skeleton';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { ContextTable } from './ContextTable';
import { JobList } from './JobList';
import { PanelHead } from './PanelHead';
import { useCompacting } from './useCompacting';
import type { useJobs } from './useJobs';
import type { useLoad } from './useLoad';

interface ContextPanelProps {
  client: StorageClient;
  /**
   * Result of a load that the parent owns. `reload` serves both the refresh button and the retry
   * after an error.
   */
  metrics: ReturnType<typeof useLoad<BotContextMetrics[]>>;
  /**
   * Used twice: `useCompacting` works with it, and the job list and the polite live notice read
   * from it.
   */
  jobState: ReturnType<typeof useJobs>;
}

/** Shows how full the context of each bot is, and compacts it. */
export function ContextPanel({ client, metrics, jobState }: ContextPanelProps) {
  const { t } = useI18n();
  // Without rows and error the skeleton shows, an empty array gives the empty state, and filled
  // rows give the table. The error is tested separately, so rows that are still there stay visible
  // below it.
  const { value: rows, error, isLoading, reload } = metrics;
  // Create this once per panel. The button for all bots and the buttons in the rows block each
  // other through the same `requestedKey`.
  const compacting = useCompacting(client, jobState);
  // `requestedKey` is null while nothing is requested, 'all' for the button here, or a bot id for
  // a button in a row. The spinner follows the matching key, so one button spins while the others
  // are just disabled.
  const { requestedKey, compact, isAnyRunning } = compacting;
  return (
    <section className="settings-card" aria-labelledby="storage472-context-title">
      <PanelHead
        id="storage472-context-title"
        title={t('Контекст и токены')}
        description={t('Сколько контекста занимает каждый бот, по данным сервера.')}
        explanation={t(
          'После сжатия бот читает краткий пересказ старых сообщений, и ответы стоят меньше. Сама переписка остаётся целой.',
        )}
        refreshLabel={t('Обновить данные о ботах')}
        isLoading={isLoading}
        onRefresh={reload}
      />
      {error && (
        <UnavailableState
          title={t('Данные о ботах недоступны')}
          description={`${error} ${t('Сервер не передал данные. Локальные значения не подставлены.')}`}
          busy={isLoading}
          onRetry={reload}
        />
      )}
      {!rows && !error && <Skeleton label={t('Загружаем данные о ботах')} />}
      {rows?.length === 0 && (
        <EmptyState
          compact
          title={t('Нет доступных ботов')}
          description={t('Сервер вернул пустой список ботов.')}
        />
      )}
      {rows && rows.length > 0 && (
        <>
          <div className="storage472-bar">
            <span>
              {rows.length} · {t('Боты · счёт')}
            </span>
            <Button
              variant="primary"
              size="sm"
              disabled={requestedKey !== null || isAnyRunning}
              onClick={() =>
                compact(
                  rows.map(({ id }) => id),
                  'all',
                )
              }
            >
              {requestedKey === 'all' && <Spinner />}
              {t('Сжать все')}
            </Button>
          </div>
          <ContextTable rows={rows} compacting={compacting} />
        </>
      )}
      <JobList jobs={jobState.jobs} />
      <p aria-live="polite">{jobState.notice}</p>
    </section>
  );
}
