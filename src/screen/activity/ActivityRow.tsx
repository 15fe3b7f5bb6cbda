import { ChevronDown, ShieldCheck, Wrench } from 'lucide-react';
import {
  type ActivityEvent,
  decisionChannel,
  decisionSource,
  formatClock,
} from '../../chat/activity/timeline';
import { workingStepLabel } from '../../chat/activity/toolText';
import { useI18n } from '../../i18n/I18nProvider';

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

const durationText = (ms: number): string =>
  ms < 1000 ? `${Math.round(ms)} ms` : `${(ms / 1000).toFixed(1)} s`;

function ActivityDetails({ meta }: Pick<ActivityEvent, 'meta'>) {
  const { t } = useI18n();
  const source = decisionSource(meta.source);
  const via = decisionChannel(meta.via);
  const parts = [
    meta.origin === 'decision' ? t('Разрешение') : t('Шаг инструмента'),
    source && `${t('источник')}: ${source}`,
    via && `${t('через')}: ${via}`,
    meta.unattended && t('без присмотра'),
    meta.durationMs !== undefined && `${t('длительность')}: ${durationText(meta.durationMs)}`,
  ];
  return <p className="act579-details">{parts.filter(Boolean).join(' · ')}</p>;
}

interface ActivityRowProps {
  event: ActivityEvent;
  isExpanded: boolean;
  onToggle: () => void;
}

export function ActivityRow({ event, isExpanded, onToggle }: ActivityRowProps) {
  const { language } = useI18n();
  const { at, origin, tool, deed, status, meta } = event;
  const Icon = origin === 'decision' ? ShieldCheck : Wrench;
  return (
    <li className="act579-row" data-act579-status={status}>
      <button type="button" aria-expanded={isExpanded} onClick={onToggle}>
        <time>{formatClock(at)}</time>
        <Icon aria-hidden="true" />
        <span className="act579-tool">{deed ?? workingStepLabel(tool, language)}</span>
        <ActivityBadge status={status} />
        <ChevronDown className="act579-chevron" aria-hidden="true" />
      </button>
      {isExpanded && <ActivityDetails meta={meta} />}
    </li>
  );
}
