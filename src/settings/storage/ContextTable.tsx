/*
 * Draws one table row per bot with its context figures, its compaction state and a button to
 * compact it. The figures come from the server, while the name and the busy flag are read live
 * from the engine state by bot id. Requests and jobs come from the shared `compacting` object,
 * which also takes the press of the button.
 */
import { compactNumberText, formatDateTime, formatPercent } from '../../engine/storageFormat';
import type { BotContextMetrics } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { Compacting } from './useCompacting';
import { ValueOrNoData } from './ValueOrNoData';

interface ContextRowProps {
  /** Column names, which narrow windows show above each value. */
  columns: string[];
  metrics: BotContextMetrics;
  compacting: Compacting;
}

/**
 * One row. It subscribes to its own bot in the store and finds its own job by the same id.
 */
function ContextRow({ columns, metrics, compacting }: ContextRowProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { id, tokens, windowPct, mediaPct, cacheHitPct, lastCompactAt } = metrics;
  // The server may list a bot that the engine state does not hold. The name then falls back to the
  // id.
  const bot = useStore(engine, (state) => state.bots.find((one) => one.id === id));
  const name = bot?.name ?? id;
  const job = compacting.findJob(id);
  // A request for all bots counts for this row too, but the spinner below appears just for a
  // request with the row's own id.
  const isRequested = compacting.requestedKey === id || compacting.requestedKey === 'all';
  // The order of the checks sets the priority: a running job wins over a waiting one, and both win
  // over a busy bot. A job in a state other than 'running' reads as queued.
  const stateText = () => {
    if (job?.state === 'running') return t('Сжатие выполняется');
    if (isRequested || job) return t('В очереди');
    if (bot?.busy) return t('Бот занят · сжатие будет отложено');
    return t('В этой сессии заданий нет');
  };
  // Gives false for a missing value, which leads to the "no data" mark. The test is against null,
  // so a real 0 is still formatted as a percentage.
  const percent = (value: number | null) => value !== null && formatPercent(value);
  // Keep this order in step with `columns`. The bot name takes column 0 as the row header, so the
  // value at index 0, the tokens, belongs to `columns[1]`, and the last compaction at index 4 to
  // `columns[5]`.
  const values = [
    tokens !== null && compactNumberText(tokens),
    percent(windowPct),
    percent(mediaPct),
    percent(cacheHitPct),
    formatDateTime(lastCompactAt),
  ];
  return (
    <tr>
      <th scope="row">{name}</th>
      {values.map((value, index) => (
        <td key={columns[index]} data-name={columns[index + 1]}>
          <ValueOrNoData>{value}</ValueOrNoData>
        </td>
      ))}
      <td className="storage472-state">{stateText()}</td>
      <td className="storage472-press">
        <Button
          size="sm"
          aria-label={`${t('Сжать сейчас')}: ${name}`}
          disabled={compacting.requestedKey !== null || job !== null}
          onClick={() => compacting.compact([id], id)}
        >
          {compacting.requestedKey === id && <Spinner />}
          {t('Сжать')}
        </Button>
      </td>
    </tr>
  );
}

interface ContextTableProps {
  rows: BotContextMetrics[];
  compacting: Compacting;
}

export function ContextTable({ rows, compacting }: ContextTableProps) {
  const { t } = useI18n();
  // The first name heads the bot column and the last two head the state and the button, which rows
  // draw outside `values`. The names also serve as React keys, so they must differ from each other
  // in every language.
  const columns = [
    t('Бот'),
    t('Токены'),
    t('Окно'),
    t('Медиа'),
    'Cache Hit',
    t('Последний компакт'),
    t('Состояние'),
    t('Действие'),
  ];
  const title = t('Контекст и токены');
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling table must be reachable by keyboard
    <section className="storage472-table" aria-label={title} tabIndex={0}>
      <table>
        <caption className="visually-hidden">{title}</caption>
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column} scope="col">
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((metrics) => (
            <ContextRow
              key={metrics.id}
              columns={columns}
              metrics={metrics}
              compacting={compacting}
            />
          ))}
        </tbody>
      </table>
    </section>
  );
}
