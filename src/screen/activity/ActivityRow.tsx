import { ChevronDown, ShieldCheck, Wrench } from 'lucide-react';
import {
  type ActivityEvent,
  channelWord,
  formatClock,
  sourceWord,
} from '../../chat/activity/timeline';
import { workingStepLabel } from '../../chat/activity/toolText';
import { useI18n } from '../../i18n/I18nProvider';
import type { Language } from '../../i18n/translate';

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

const units = { en: ['ms', 's'], ru: ['мс', 'с'] };

function durationText(ms: number, language: Language): string {
  const [small, large] = units[language];
  return ms < 1000 ? `${Math.round(ms)} ${small}` : `${(ms / 1000).toFixed(1)} ${large}`;
}

function ActivityDetails({ meta, subject }: Pick<ActivityEvent, 'meta' | 'subject'>) {
  const { t, language } = useI18n();
  const source = sourceWord(meta.source, language);
  const via = channelWord(meta.via, language);
  const parts = [
    meta.origin === 'decision' ? t('Разрешение') : t('Шаг инструмента'),
    source && `${t('источник')}: ${source}`,
    via && `${t('через')}: ${via}`,
    meta.unattended && t('без присмотра'),
    meta.durationMs !== undefined &&
      `${t('длительность')}: ${durationText(meta.durationMs, language)}`,
  ];
  return (
    <div className="act579-details">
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
  const { language } = useI18n();
  const { at, origin, tool, deed, subject, status, meta } = event;
  // Only what kind of entry it is, which its icon says already, is not worth a press.
  const hasMore = Boolean(subject) || Object.keys(meta).length > 1;
  const Line = hasMore ? 'button' : 'div';
  const Icon = origin === 'decision' ? ShieldCheck : Wrench;
  return (
    <li className="act579-row" data-act579-status={status}>
      <Line
        className="act579-line"
        {...(hasMore && { type: 'button', 'aria-expanded': isExpanded, onClick: onToggle })}
      >
        <time>{formatClock(at)}</time>
        <Icon aria-hidden="true" />
        <span className="act579-tool">{deed ?? workingStepLabel(tool, language)}</span>
        <ActivityBadge status={status} />
        {hasMore && <ChevronDown className="act579-chevron" aria-hidden="true" />}
      </Line>
      {isExpanded && <ActivityDetails meta={meta} subject={subject} />}
    </li>
  );
}
