/*
 * Shows a summary page of background work: three counters, a card for each routine with buttons to
 * pause or run it, and the latest runs. The page reads routines and runs from the engine store,
 * sorts them and passes them down. The cards act directly on the engine and keep no state of their
 * own, so their pills and buttons change only when the store does. Nothing here loads data on
 * opening; the page asks for it on refresh or retry.
 */
import { Pause, Play, RefreshCcwDot } from 'lucide-react';
import { useMemo } from 'react';
import type { Routine, RoutineRun } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { PageTitle } from '../../shell/kit/PageTitle';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { hasArchivedBot, isRoutineActive } from './isRoutineActive';
import { getRunNote, getRunStatus } from './runs';
import { describeRoutineTimes, formatDayTime } from './schedule';
import './AutopilotPage.css';

/**
 * A run that has not started yet is placed by its scheduled time. Only null or undefined falls
 * back, so a start time of 0 would be kept.
 */
const getStartTime = ({ startedAt, scheduledFor }: RoutineRun): number => startedAt ?? scheduledFor;

/**
 * Newest first, at most eight. Sorting a copy matters because the array belongs to the store.
 * Example: A started at 50, B is scheduled for 60 and has not started, C was scheduled for 70 but
 * started at 40; the order is B, A, C.
 */
export const getLatestRuns = (runs: RoutineRun[]): RoutineRun[] =>
  runs.toSorted((one, other) => getStartTime(other) - getStartTime(one)).slice(0, 8);

/**
 * Receives the full list of runs and not the eight shown below, so the number of runs in progress
 * can be larger than the list suggests.
 */
function Counters({ routines, runs }: { routines: Routine[]; runs: RoutineRun[] }) {
  const { t } = useI18n();
  const bots = useStore(useWorkspace().engine, (state) => state.allBots);
  // Runs that wait or are queued count as in progress, along with those that are running.
  const activeRuns = runs.filter(({ status }) => ['running', 'waiting', 'queued'].includes(status));
  // The const assertion keeps each entry a pair of number and label; without it both parts would
  // have the type string or number. The label is also the key, so the labels must differ.
  const counters = [
    [
      routines.filter((routine) => isRoutineActive(routine, bots)).length,
      t('Активных автоматизаций'),
    ],
    [activeRuns.length, t('Запусков в работе')],
    [routines.length, t('Всего автоматизаций')],
  ] as const;
  return (
    <div className="summary-grid summary-grid--three">
      {counters.map(([count, label]) => (
        <div key={label}>
          <strong>{count}</strong>
          <span>{label}</span>
        </div>
      ))}
    </div>
  );
}

/**
 * Draws one routine and passes the whole record to the engine for both actions. An archived bot
 * outranks the routine's own switch: the card shows the archive pill even if the routine is
 * enabled, and locks both buttons.
 */
function RoutineCard({ routine }: { routine: Routine }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Stays undefined when the routine's bot is not in the list; the card then leaves out the line
  // that names it.
  const bot = useStore(engine, (state) => state.allBots.find(({ id }) => id === routine.botId));
  // The store holds the id of a single busy routine, so an action locks the buttons of its own
  // card and leaves the others usable.
  const isBusy = useStore(engine, (state) => state.routineBusy === routine.id);
  const isBotArchived = useStore(engine, (state) => hasArchivedBot(routine, state.allBots));
  // A missing next run hides its line. Any truthy heldFor adds the hint about the run limit,
  // whatever its value.
  const { name, prompt, enabled, nextRunAt, heldFor } = routine;
  // The two buttons differ in one condition: a paused routine can be switched on but not started,
  // so the run button also requires enabled.
  return (
    <Row
      as="article"
      className="surface-card routine-card"
      isMultiline
      title={<h2>{name}</h2>}
      aside={
        isBotArchived ? (
          <Pill tone="muted">{t('В архиве')}</Pill>
        ) : enabled ? (
          <Pill tone="success">{t('Вкл.')}</Pill>
        ) : (
          <Pill tone="muted">{t('На паузе')}</Pill>
        )
      }
      note={prompt}
      facts={
        <span className="routine-meta">
          <span>{describeRoutineTimes(routine)}</span>
          {bot && <span>{`${t('Выполняет:')} ${bot.name}`}</span>}
          {nextRunAt && <span>{`${t('Следующий запуск:')} ${formatDayTime(nextRunAt)}`}</span>}
          {heldFor && <span>{t('Действует лимит запусков')}</span>}
        </span>
      }
    >
      <div className="routine-card__actions">
        <Button
          size="sm"
          disabled={isBusy || isBotArchived}
          onClick={() => engine.toggleRoutine(routine)}
        >
          {isBusy ? (
            <Spinner />
          ) : enabled ? (
            <Pause size={14} aria-hidden="true" />
          ) : (
            <Play size={14} aria-hidden="true" />
          )}
          {enabled ? t('r20a.pause') : t('Включить')}
        </Button>
        <Button
          size="sm"
          disabled={isBusy || isBotArchived || !enabled}
          onClick={() => engine.runRoutine(routine)}
        >
          <Play size={14} aria-hidden="true" />
          {t('Запустить')}
        </Button>
      </div>
    </Row>
  );
}

/**
 * Expects runs that are already sorted and cut, and shows them in the given order. The empty text
 * stands in for the list only; the title stays.
 */
function RecentRuns({ runs }: { runs: RoutineRun[] }) {
  const { t } = useI18n();
  return (
    <section className="runs-section">
      <PageTitle isSection eyebrow={t('mig.cat_history')} title={t('Последние запуски')} />
      {runs.length === 0 ? (
        <p>{t('За доступный период запусков пока нет.')}</p>
      ) : (
        <ul className="rows runs-list">
          {runs.map((run) => {
            // The status gives a label that still has to be translated, and the tone of the pill.
            // The time beside it comes from the same function that sorts the list, so the times
            // shown follow its order.
            const { label, pill } = getRunStatus(run);
            return (
              <Row
                key={run.id}
                as="li"
                className="run-row"
                title={<strong>{run.routineName}</strong>}
                aside={
                  <>
                    <Pill tone={pill}>{t(label)}</Pill>
                    <time>{formatDayTime(getStartTime(run))}</time>
                  </>
                }
                note={getRunNote(run)}
              />
            );
          })}
        </ul>
      )}
    </section>
  );
}

export function AutopilotPage() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const routines = useStore(engine, (state) => state.routines);
  const runs = useStore(engine, (state) => state.runs);
  const error = useStore(engine, (state) => state.sectionErrors.routines);
  const isLoaded = useStore(engine, (state) => state.loadedSections.routines);
  const isRefreshing = useStore(engine, (state) => state.refreshing);
  // Sorts a copy by name under Russian collation, whatever the interface language. The memo
  // repeats this only when the store supplies another array.
  const sorted = useMemo(
    () => routines.toSorted((one, other) => one.name.localeCompare(other.name, 'ru')),
    [routines],
  );
  const latest = useMemo(() => getLatestRuns(runs), [runs]);
  // Serves both the refresh button and the retry after an error. It names only the routines
  // section, and the error and loaded flags above are read from that same section.
  const reload = () => engine.loadSection('routines');
  return (
    <div className="page-scroll">
      <Panel
        head={{
          eyebrow: t('Фоновая работа'),
          title: t('Автопилот'),
          description: t(
            'Автоматизации, расписания и последние запуски. Кнопки здесь действуют сразу.',
          ),
          action: (
            <RefreshButton disabled={isRefreshing} isLoading={isRefreshing} onRefresh={reload} />
          ),
        }}
        error={error}
        onRetry={reload}
        loading={!isLoaded && t('Загружаем…')}
      >
        <Counters routines={routines} runs={runs} />
        {sorted.length === 0 ? (
          <EmptyState
            icon={<RefreshCcwDot />}
            title={t('Автоматизаций пока нет')}
            description={t('Здесь появятся автоматизации, созданные в Tolva.')}
          />
        ) : (
          <div className="rows routine-list">
            {sorted.map((routine) => (
              <RoutineCard key={routine.id} routine={routine} />
            ))}
          </div>
        )}
        <RecentRuns runs={latest} />
      </Panel>
    </div>
  );
}
