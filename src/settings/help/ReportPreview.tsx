/*
 * Turns the current report input into a short list of facts and the JSON text beneath it. The
 * payload comes from `buildReportPayload`, and the log tail is added once the engine has returned
 * it. The component keeps no state: the log checkbox reports to its parent, which passes the new
 * choice back through `input`.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { buildReportPayload, type ReportInput } from './reportPayload';
import type { ReportLogs } from './reports';
import { readVersionInfo, versionLine } from './version';

interface ReportPreviewProps {
  input: ReportInput;
  /** Null until the engine has returned the logs that it would add. */
  logs: ReportLogs | null;
  onLogs: (isOn: boolean) => void;
}

/** Shows the complete content of the report while it is being written. */
export function ReportPreview({ input, logs, onLogs }: ReportPreviewProps) {
  const { t } = useI18n();
  // The log flag is taken out because it steers what is attached and is not shown in the JSON.
  const { includeTechLogs, ...payload } = buildReportPayload(input);
  // Logs count as attached only if they are chosen and loaded. While loading, the box can be
  // ticked although the facts say that none are attached.
  const attached = includeTechLogs ? logs : null;
  const tail = attached?.tail;
  // Two sources are joined with a comma. An empty list joins to an empty string and falls through
  // to the text for no entries. The code row exists only for a crash with a reason code.
  const facts = [
    [t('Версия'), versionLine(readVersionInfo())],
    [t('Платформа'), `${payload.platform} · ${payload.arch}`],
    [t('Тип'), input.kind === 'crash' ? t('Сбой приложения') : t('Ошибка в работе')],
    ...(input.crash?.reasonCode ? [[t('Код'), input.crash.reasonCode]] : []),
    [t('Логи'), attached ? attached.sources.join(', ') || t('записей нет') : t('не приложены')],
  ];
  // An empty or absent tail leaves out `techLogTail` altogether.
  const report = JSON.stringify(tail ? { ...payload, techLogTail: tail } : payload, null, 2);
  return (
    <details className="report831__preview" open data-report-preview={logs ? 'engine' : 'local'}>
      <summary>{t('Что будет отправлено')}</summary>
      <dl>
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard */}
      <pre tabIndex={0} data-report-payload="">
        {report}
      </pre>
      <p>
        {t(
          'server.log никогда не отправляется. Пароли, ключи, токены, почта и телефоны вычищаются перед отправкой.',
        )}
      </p>
      <label className="report831__choice">
        <input
          type="checkbox"
          checked={input.includeTechLogs}
          onChange={({ target }) => onLogs(target.checked)}
        />
        {t('Приложить технические логи (последние строки)')}
      </label>
    </details>
  );
}
