/*
 * Loads the audit log of one computer, shows its steps and saves them as a JSON or CSV file. The
 * same rows feed the list and the export, so a file holds what was loaded for the screen.
 * `ComputerAuditLog` owns the loading and the buttons, and `AuditSteps` chooses between the
 * failure text, the empty text and the list.
 */
import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import { saveBlob } from '../../content/saveFile';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { RowTime } from '../../shell/kit/Row';
import { Skeleton } from '../../shell/kit/Skeleton';
import { auditToCsv, auditToJson, type ComputerAuditRow } from './auditLog';
import { type ComputerRecord, computerRowTitle } from './computerRecord';
import { loadAuditLog } from './computersApi';
import './computers.css';

/**
 * `type` serves as the file extension, the button label and the React key, so it has to be unique.
 */
const exportFormats = [
  { type: 'json', media: 'application/json', write: auditToJson },
  { type: 'csv', media: 'text/csv', write: auditToCsv },
];

const formatStepTime = (at: number) =>
  formatTime(at, {
    day: '2-digit',
    month: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
  });

/** Lists the steps that were done on a computer, and exports them. */
export function ComputerAuditLog({ computer }: { computer: ComputerRecord }) {
  const { t } = useI18n();
  const { computerId } = computer;
  // Null means that the log is still loading. An empty array means that it has no steps or that
  // loading failed, and `hasFailed` tells the two apart.
  const [rows, setRows] = useState<ComputerAuditRow[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => {
    // If the computer changes during a request, the late answer for the previous one is ignored
    // and can't overwrite the new rows.
    let isCurrent = true;
    const show = (found: ComputerAuditRow[], isFailure = false) => {
      if (!isCurrent) return;
      setRows(found);
      setHasFailed(isFailure);
    };
    // Removes the previous computer's steps at once, which brings back the skeleton and disables
    // the export until the new log arrives.
    setRows(null);
    loadAuditLog({ computerId }).then(show, () => show([], true));
    return () => {
      isCurrent = false;
    };
  }, [computerId]);

  const save = ({ type, media, write }: (typeof exportFormats)[number]) => {
    // `toISOString` gives the date in UTC, which can differ from the local one. At 01:30 on the
    // 5th in UTC+3, the file name carries the 4th.
    const name = `tolva-bot-steps-${new Date().toISOString().slice(0, 10)}.${type}`;
    saveBlob(new Blob([write(rows ?? [])], { type: media }), name);
  };
  return (
    <div className="t21-where" data-t21-audit="">
      <p className="t21-hint">
        {`${computerRowTitle(computer)} · ${t('журнал только дополняется, ничего не стирается')}`}
      </p>
      <div className="t21-actions">
        {exportFormats.map((file) => (
          <Button
            key={file.type}
            size="sm"
            disabled={!rows?.length}
            data-t21-export={file.type}
            onClick={() => save(file)}
          >
            <Download aria-hidden="true" />
            {file.type.toUpperCase()}
          </Button>
        ))}
      </div>
      {rows ? (
        <AuditSteps rows={rows} hasFailed={hasFailed} />
      ) : (
        <Skeleton label={t('Загружаем…')} />
      )}
    </div>
  );
}

function AuditSteps({ rows, hasFailed }: { rows: ComputerAuditRow[]; hasFailed: boolean }) {
  const { t } = useI18n();
  // Has to come before the check for empty rows, because a failed load also leaves no rows and
  // would otherwise look like an unused computer.
  if (hasFailed) return <p>{t('Журнал пока недоступен. Попробуй позже.')}</p>;
  if (rows.length === 0) {
    return <p>{t('Пока пусто — бот ещё ничего не делал на этом компьютере.')}</p>;
  }
  const names = { human: t('Ты'), system: 'Tolva', bot: t('Бот') };
  // The summary of a sensitive step is passed through `t` as a text key, while other summaries
  // appear as they were recorded.
  return (
    <ol className="t21-log" data-t21-log="">
      {rows.map(({ id, at, actor, summary, sensitive }) => (
        <li key={id} className={`is-${actor} ${sensitive ? 'is-sensitive' : ''}`.trim()}>
          <RowTime at={at} format={formatStepTime} />
          <small>{names[actor]}</small>
          <span>{sensitive ? t(summary) : summary}</span>
        </li>
      ))}
    </ol>
  );
}
