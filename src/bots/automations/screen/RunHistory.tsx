/*
 * Renders the recent runs of one routine, with a button that opens the routine for editing.
 * RunHistory turns each run into a RunEntry, which asks the helpers in runs for the status, time
 * and note, and adds a button to the thread when the run has one. Nothing here loads, sorts or
 * stores runs, so they appear in the order in which the caller passes them.
 */
import { MessageSquare, Pencil } from 'lucide-react';
import { toPlainText } from '../../../engine/plainText';
import type { RoutineRun } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { openThread } from '../../../shell/screens/openThread';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { getRunNote, getRunStatus, routineRunTime } from '../runs';
import { formatDayTime } from '../schedule';

/**
 * Applied to the text that toPlainText returns, not to the raw note, so the cut can't fall inside
 * markup that has yet to be converted.
 */
const MAX_NOTE_LENGTH = 220;

/** Opens the thread of a run, where its approval requests are shown. */
function OpenThreadButton({ botId, threadId }: { botId: string; threadId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  return (
    <IconButton label={t('Открыть чат')} onClick={() => openThread(engine, botId, threadId)}>
      <MessageSquare size={15} aria-hidden="true" />
    </IconButton>
  );
}

function RunEntry({ run }: { run: RoutineRun }) {
  const { t } = useI18n();
  // The label is a translation key that goes through t below. The tone becomes part of two class
  // names, so a new tone also needs its styles for the dot and for the text.
  const { label, tone } = getRunStatus(run);
  // Both ids are needed to open a thread; if either is missing or empty, the entry has no button.
  const { botId, threadId } = run;
  // An empty note adds no element. A long one is cut in the list, but the title attribute keeps it
  // whole.
  const note = getRunNote(run);
  return (
    <li>
      <span className={`auto578-tone-dot auto578-tone-dot--${tone}`} aria-hidden="true" />
      <span className="auto578-history__when">{formatDayTime(routineRunTime(run))}</span>
      <span className={`auto578-tone auto578-tone--${tone}`}>{t(label)}</span>
      {botId && threadId && <OpenThreadButton botId={botId} threadId={threadId} />}
      {note && (
        <span className="auto578-history__note" title={note}>
          {toPlainText(note).slice(0, MAX_NOTE_LENGTH)}
        </span>
      )}
    </li>
  );
}

interface RunHistoryProps {
  id: string;
  /** Newest first. */
  runs: RoutineRun[];
  onEdit: () => void;
}

export function RunHistory({ id, runs, onEdit }: RunHistoryProps) {
  const { t } = useI18n();
  return (
    <div id={id} className="auto578-history" data-routine578-history="">
      <header>
        <h4>{t('Последние запуски')}</h4>
        <Button variant="ghost" size="sm" onClick={onEdit}>
          <Pencil size={14} aria-hidden="true" />
          {t('Изменить рутину')}
        </Button>
      </header>
      {runs.length === 0 ? (
        <p className="auto578-history__none">{t('Запусков ещё не было.')}</p>
      ) : (
        <ol>
          {runs.map((run) => (
            <RunEntry key={run.id} run={run} />
          ))}
        </ol>
      )}
    </div>
  );
}
