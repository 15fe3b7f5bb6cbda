/*
 * Shows one event of the activity log as a line that opens to reveal its details. The row keeps no
 * state of its own: the parent decides whether it is expanded and reacts to the click. Details are
 * rendered only while the row is open.
 */
import { ChevronDown, ShieldCheck, Wrench } from 'lucide-react';
import { type ActivityEvent, formatClock } from '../../chat/activity/timeline';
import { useI18n } from '../../i18n/I18nProvider';

/**
 * These texts are translation keys, translated when the badge renders. The `Record` type makes a
 * status without a label a compile error.
 */
const statusLabels: Record<ActivityEvent['status'], string> = {
  allowed: 'Разрешено',
  ran: 'Выполнено',
  failed: 'Ошибка',
  denied: 'Отклонено',
  asked: 'Запрошено',
  running: 'Выполняется',
};

function ActivityBadge({ status }: Pick<ActivityEvent, 'status'>) {
  const { t } = useI18n();
  return (
    <span className={`act579-badge is-${status}`} data-act579-badge={status}>
      {t(statusLabels[status])}
    </span>
  );
}

/**
 * For example, 850 gives "850 ms" and 1500 gives "1.5 s".
 */
const formatDuration = (ms: number): string =>
  ms < 1000 ? `${Math.round(ms)} ms` : `${(ms / 1000).toFixed(1)} s`;

function ActivityDetails({ meta, actionText, subject }: ActivityEvent) {
  const { t } = useI18n();
  const { source, via, unattended, durationMs } = meta;
  // Absent facts leave undefined, false or an empty text here, and the filter below drops them
  // before joining. The duration is compared with undefined, so that a duration of 0 still appears
  // as "0 ms".
  const parts = [
    meta.origin === 'decision' ? t('Разрешение') : t('Шаг инструмента'),
    source && `${t('источник')}: ${source}`,
    via && `${t('через')}: ${via}`,
    unattended && t('без присмотра'),
    durationMs !== undefined && `${t('длительность')}: ${formatDuration(durationMs)}`,
  ];
  return (
    <div className="act579-details">
      {actionText && <p className="act579-subject">{actionText}</p>}
      {subject && <p className="act579-subject">{subject}</p>}
      <p>{parts.filter(Boolean).join(' · ')}</p>
    </div>
  );
}

interface ActivityRowProps {
  event: ActivityEvent;
  isExpanded: boolean;
  onToggle: () => void;
}

export function ActivityRow({ event, isExpanded, onToggle }: ActivityRowProps) {
  const { at, origin, tool, status } = event;
  const Icon = origin === 'decision' ? ShieldCheck : Wrench;
  return (
    <li className="act579-row" data-act579-status={status}>
      <button type="button" className="act579-line" aria-expanded={isExpanded} onClick={onToggle}>
        <time>{formatClock(at)}</time>
        <Icon aria-hidden="true" />
        <span className="act579-tool">{tool}</span>
        <ActivityBadge status={status} />
        <ChevronDown className="act579-chevron" aria-hidden="true" />
      </button>
      {isExpanded && <ActivityDetails {...event} />}
    </li>
  );
}
