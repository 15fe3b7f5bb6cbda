/*
 * Lists the cleanup and compaction jobs with their state, progress and errors. The jobs come in as
 * props and are drawn as they are, while bot names are read from the engine state to make the
 * errors readable.
 */
import { formatPercent } from '../../engine/storageFormat';
import type { StorageJob } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill, type PillTone } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { cleanupJobStateText } from './storageTexts';

/**
 * States without an entry, such as 'running', get the 'brass' tone in the row.
 */
const tones: Partial<Record<StorageJob['state'], PillTone>> = {
  completed: 'success',
  failed: 'warning',
  partial: 'warning',
};

function JobRow({ job }: { job: StorageJob }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const { jobId, state, progress, errors } = job;
  const title = t('Задание {value0}', { value0: jobId });
  // `progress` is a percentage from 0 to 100: a server value of 0.5 arrives here as 50. With null
  // the bar is drawn at 0% but `aria-valuenow` is left out, so that a screen reader does not hear
  // a false zero.
  const text = progress === null ? t('Прогресс не сообщён') : formatPercent(progress);
  // An id that belongs to no known bot is shown unchanged.
  const getBotName = (id: string) => bots.find((bot) => bot.id === id)?.name ?? id;
  return (
    <li className="storage472-job">
      <div>
        <strong>{title}</strong>
        <Pill tone={tones[state] ?? 'brass'}>{cleanupJobStateText(job)}</Pill>
      </div>
      <div
        className="storage472-progress"
        role="progressbar"
        aria-label={title}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={progress ?? undefined}
        aria-valuetext={text}
      >
        <span style={{ width: `${progress ?? 0}%` }} />
      </div>
      <small>{text}</small>
      {errors.length > 0 && (
        <details>
          <summary>{t('Ошибки объектов')}</summary>
          <ul>
            {errors.map(({ code, id }) => (
              <li key={`${code} ${id}`}>{id ? `${code} · ${getBotName(id)}` : code}</li>
            ))}
          </ul>
        </details>
      )}
    </li>
  );
}

export function JobList({ jobs }: { jobs: StorageJob[] }) {
  const { t } = useI18n();
  // Without jobs the heading is left out too.
  if (jobs.length === 0) return null;
  return (
    <>
      <h4>{t('Ход заданий')}</h4>
      <ul className="storage472-jobs">
        {jobs.map((job) => (
          <JobRow key={job.jobId} job={job} />
        ))}
      </ul>
    </>
  );
}
