/*
 * Shows a usage report for a chosen period and grouping, and offers it as a CSV file. The period
 * and grouping are local state, while the report, its error and its loading flag live in the
 * settings store. A change to the local state triggers a load through the effect, the store then
 * updates, and the card renders the result. The refresh button repeats the same request without a
 * change of input.
 */
import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { UsageGrouping, UsageReport } from '../../engine/records/providerTypes';
import { dateKey } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { UsageTable } from './UsageTable';
import { UsageTiles } from './UsageTiles';
import { exportUsageCsv } from './usageCsv';
import { usageRangeStart } from './usageFormats';

/**
 * The `id` is sent to the store as the grouping, and the label is a translation key that is
 * resolved at render time.
 */
const groupings: { id: UsageGrouping; label: string }[] = [
  { id: 'model', label: 'По источникам' },
  { id: 'bot', label: 'По ботам' },
];

/**
 * The totals stay visible for a report without groups; only the table is replaced by the empty
 * state.
 */
function Report({ report }: { report: UsageReport }) {
  const { t } = useI18n();
  return (
    <>
      <UsageTiles report={report} />
      {report.groups.length > 0 ? (
        <UsageTable report={report} />
      ) : (
        <EmptyState
          compact
          title={t('Нет данных за этот период')}
          description={t('Выберите другой период или проверьте позже.')}
        />
      )}
    </>
  );
}

/** The tokens and costs of the bots in a period. */
export function UsageReportCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // An error wins over a report: while `usageError` is set, the card shows the unavailable state
  // even if the store still holds a report. The spinner appears only when there is neither. The
  // CSV button depends on the report alone.
  const report = useStore(settingsStore, (state) => state.usage);
  const error = useStore(settingsStore, (state) => state.usageError);
  const isLoading = useStore(settingsStore, (state) => state.usageLoading);
  // The function itself is passed, so React calls it only for the first render and the start date
  // does not move on later ones.
  const [from, setFrom] = useState(usageRangeStart);
  const [to, setTo] = useState(() => dateKey());
  const [groupBy, setGroupBy] = useState<UsageGrouping>('bot');
  // Date inputs give year, month and day in fixed width, so comparing strings gives the order of
  // the dates: `2024-09-30` comes before `2024-10-01`. A cleared input gives an empty string,
  // which would sort before any date and is therefore excluded first. A period of a single day is
  // valid.
  const isPeriod = from !== '' && to !== '' && from <= to;
  // Runs on mount and after each change of period or grouping. An incomplete or reversed period
  // sends no request, so the last report stays on screen until the dates are valid again.
  useEffect(() => {
    if (isPeriod) void settingsStore.loadUsage(from, to, groupBy);
  }, [settingsStore, isPeriod, from, to, groupBy]);
  // Shared by the refresh and retry buttons. It uses the dates and grouping of the current render.
  const load = () => settingsStore.loadUsage(from, to, groupBy);

  return (
    <section className="settings-card" aria-busy={isLoading}>
      <header className="settings-card__head usage-head">
        <span className="eyebrow">{t('История расходов')}</span>
        <h3>{t('Расходы и токены')}</h3>
        <Button
          size="sm"
          variant="ghost"
          disabled={!report?.groups.length}
          onClick={() => exportUsageCsv(report)}
        >
          <Download aria-hidden="true" />
          {t('CSV')}
        </Button>
        <RefreshButton
          disabled={isLoading || !isPeriod}
          isLoading={isLoading}
          onRefresh={() => {
            // Both requests start at once and neither waits for the other.
            void load();
            // The caps are reloaded as well, so that the limits shown elsewhere on the page match
            // the refreshed usage.
            void settingsStore.loadCaps();
          }}
        />
      </header>
      <div className="usage-toolbar">
        {/* biome-ignore lint/a11y/useSemanticElements: browsers give a `fieldset` a layout of its own */}
        <div
          role="group"
          className="usage-grouping"
          aria-label={t('Группировать расходы по источникам или по ботам')}
        >
          {groupings.map(({ id, label }) => (
            <button
              key={id}
              type="button"
              className={groupBy === id ? 'is-active' : undefined}
              aria-pressed={groupBy === id}
              data-group-by={id}
              onClick={() => setGroupBy(id)}
            >
              {t(label)}
            </button>
          ))}
        </div>
        <div className="usage-period">
          <label>
            {t('С')}
            <input
              type="date"
              className="text-input"
              max={to}
              value={from}
              onChange={({ target }) => setFrom(target.value)}
            />
          </label>
          <label>
            {t('По')}
            <input
              type="date"
              className="text-input"
              min={from}
              max={dateKey()}
              value={to}
              onChange={({ target }) => setTo(target.value)}
            />
          </label>
        </div>
      </div>
      {error ? (
        <UnavailableState description={error} onRetry={load} busy={isLoading} />
      ) : report ? (
        <Report report={report} />
      ) : (
        <Spinner label={t('Загружаем расходы')} />
      )}
      <p>
        {t(
          'Диктовка и озвучка здесь не считаются. В живых звонках считаются только токены, о которых сообщает голосовой сервис, без цены в долларах.',
        )}
      </p>
    </section>
  );
}
