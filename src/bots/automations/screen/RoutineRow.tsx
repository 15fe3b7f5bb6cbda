/*
 * Shows one routine with its task, schedule and run times, and lets the user run, pause or expand
 * it. Runs and the busy mark are read from the engine store, and the buttons for running and
 * switching call the engine without keeping a state of their own. Only the open state belongs to
 * the row; the history and its way to the editor are rendered while it is open.
 */
import { ChevronDown, Play } from 'lucide-react';
import { useId, useState } from 'react';
import type { Routine, RoutineRun } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { Spinner } from '../../../shell/kit/Spinner';
import { Switch } from '../../../shell/kit/Switch';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { getRunStatus, lastRunOf, recentRunsOf, routineRunTime } from '../runs';
import { cronScheduleOf, describeRoutineTimes, formatDayTime } from '../schedule';
import { RunHistory } from './RunHistory';
import './RoutineRow.css';

interface RunTimesProps {
  routine: Routine;
  isBotArchived: boolean;
  /**
   * Undefined while the routine has never run; the text then says so and the status is left out.
   */
  lastRun: RoutineRun | undefined;
}

function RunTimes({ routine: { enabled, nextRunAt }, isBotArchived, lastRun }: RunTimesProps) {
  const { t } = useI18n();
  const status = lastRun && getRunStatus(lastRun);
  const describeNextRun = () => {
    // Comes before the archive check: a paused routine stays paused when its bot returns, so
    // naming the archive as the reason would mislead.
    if (!enabled) return t('r20a.bot_paused');
    if (isBotArchived) return t('когда бот вернётся из архива');
    // Both a missing time and 0 read as not planned.
    return nextRunAt ? formatDayTime(nextRunAt) : t('не запланирован');
  };
  return (
    <span className="auto578-row__times">
      {`${t('Последний запуск')}: `}
      {lastRun ? formatDayTime(routineRunTime(lastRun)) : t('ещё не было')}
      {status && (
        <>
          {' · '}
          <span className={`auto578-tone auto578-tone--${status.tone}`}>{t(status.label)}</span>
        </>
      )}
      {` · ${t('Следующий запуск')}: ${describeNextRun()}`}
    </span>
  );
}

interface RoutineRowProps {
  routine: Routine;
  isBotArchived: boolean;
  onEdit: (routine: Routine) => void;
}

/** Adds the cron expression to the description of a cron schedule. */
function describeSchedule(routine: Routine): string {
  const cron = cronScheduleOf(routine);
  // For example 'On a schedule · Asia/Tokyo · 0 9 * * *'. The filter drops the missing expression
  // of other kinds, so no separator is left at the end.
  return [describeRoutineTimes(routine), cron?.expression].filter(Boolean).join(' · ');
}

export function RoutineRow({ routine, isBotArchived, onEdit }: RoutineRowProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const runs = useStore(engine, (state) => state.runs);
  // Compares within the selector, so that the busy state of another routine does not block this
  // row.
  const isBusy = useStore(engine, (state) => state.routineBusy === routine.id);
  const [isOpen, setIsOpen] = useState(false);
  const historyId = useId();
  const { id, name, enabled } = routine;
  // An archived bot makes the row look switched off although the stored enabled may be true.
  // Running needs isOn, and the switch is locked while the bot is archived; data-enabled still
  // carries the stored value.
  const isOn = enabled && !isBotArchived;
  // Puts a prompt of several lines on one. If nothing but spaces remains, the schedule takes the
  // place of the task below and is left out beside the name, so it does not appear twice.
  const task = routine.prompt.replace(/\s+/g, ' ').trim();
  const toggle = () => setIsOpen(!isOpen);
  // Shared by both buttons that open the history. aria-controls is set only while the row is open,
  // because no element has that id before.
  const expandProps = { 'aria-expanded': isOpen, 'aria-controls': isOpen ? historyId : undefined };
  return (
    <li
      className={isOpen ? 'auto578-row is-open' : 'auto578-row'}
      data-routine578={id}
      data-enabled={enabled}
    >
      <div className="auto578-row__main">
        <span className={isOn ? 'auto578-dot is-on' : 'auto578-dot'} aria-hidden="true" />
        <button
          type="button"
          className="auto578-row__copy"
          data-routine578-expand=""
          {...expandProps}
          onClick={toggle}
        >
          <span className="auto578-row__name">
            <strong>{name}</strong>
            {task && <span>{describeSchedule(routine)}</span>}
          </span>
          <span className="auto578-row__desc">{task || describeRoutineTimes(routine)}</span>
          <RunTimes routine={routine} isBotArchived={isBotArchived} lastRun={lastRunOf(runs, id)} />
        </button>
        <div className="auto578-row__actions">
          <IconButton
            className="auto578-run"
            data-routine578-run=""
            label={t('Запустить {value0} сейчас', { value0: name })}
            title={t('Запустить сейчас')}
            disabled={isBusy || !isOn}
            onClick={() => engine.runRoutine(routine)}
          >
            {isBusy ? <Spinner /> : <Play aria-hidden="true" />}
          </IconButton>
          <Switch
            className="auto578-switch"
            data-routine578-toggle=""
            checked={isOn}
            label={t(enabled ? 'Поставить {value0} на паузу' : 'Включить {value0}', {
              value0: name,
            })}
            disabled={isBusy || isBotArchived}
            onChange={() => engine.toggleRoutine(routine)}
          />
          <IconButton
            className="auto578-chevron"
            label={isOpen ? t('Скрыть историю') : t('Показать историю')}
            {...expandProps}
            onClick={toggle}
          >
            <ChevronDown aria-hidden="true" />
          </IconButton>
        </div>
      </div>
      {isOpen && (
        <RunHistory
          id={historyId}
          runs={recentRunsOf(runs, id, 6)}
          onEdit={() => onEdit(routine)}
        />
      )}
    </li>
  );
}
