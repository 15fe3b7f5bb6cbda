/*
 * Draws the inbox button with a badge for unread items and a dot while a bot runs. The raw count
 * first becomes a whole number of at least zero. The badge then shortens it, while the label keeps
 * it exact, so 10 shows as "9+" but is read out as 10.
 */
import { Inbox } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { formatCount } from './CountBadge';
import './roundButtons.css';
import './InboxButton.css';

interface InboxButtonProps {
  count: number;
  /** Whether a bot is running. */
  working: boolean;
  onClick: () => void;
  place: 'sidebar' | 'header';
  className?: string;
}

/**
 * NaN would pass through `Math.max`, so `|| 0` replaces it first. Both 0.9 and -3 end as 0, and
 * 7.8 ends as 7.
 */
const wholeCount = (count: unknown) => Math.max(0, Math.floor(Number(count)) || 0);

/** The number on the button, or null if nothing is unread. */
export function badgeCountText(count: unknown): string | null {
  const whole = wholeCount(count);
  return whole === 0 ? null : formatCount(whole, 9);
}

export function InboxButton({ count, working, onClick, place, className = '' }: InboxButtonProps) {
  const { t } = useI18n();
  const badge = badgeCountText(count);
  const unread = t('непрочитанных: {value0}', { value0: wholeCount(count) });
  // The badge is null for zero, which drops the unread part from the label.
  const label = badge ? `${t('Входящие')} · ${unread}` : t('Входящие');
  return (
    <button
      type="button"
      className={`inbox-r17e inbox-r17e--${place} ${className}`.trim()}
      data-inbox-r17e={place}
      data-inbox-count-r17e={badge ?? '0'}
      aria-label={label}
      title={label}
      onClick={() => onClick()}
    >
      <Inbox size={place === 'sidebar' ? 19 : 18} aria-hidden="true" />
      {badge && (
        <span
          className="inbox-r17e__badge count count--over"
          data-inbox-badge-r17e=""
          aria-hidden="true"
        >
          {badge}
        </span>
      )}
      {working && <span className="inbox-r17e__dot" data-inbox-dot-r17e="" aria-hidden="true" />}
    </button>
  );
}
