/*
 * Draws the small shield label of the main bot; since its role is an image, a screen reader
 * announces the label together with the hint from aria-label, while sighted users get the hint as
 * a tooltip.
 */
import { ShieldCheck } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import './ChiefOfStaffBadge.css';

/** Marks the bot that supervises the others. */
export function ChiefOfStaffBadge({ compact = false }: { compact?: boolean }) {
  const { t } = useI18n();
  const label = t('Главный · бейдж бота');
  const hint = t('Следит за вашими ботами, ошибками, моделями и настройками');
  return (
    <span
      className={compact ? 'chief60-badge chief60-badge--compact' : 'chief60-badge'}
      data-chief60-badge=""
      role="img"
      title={hint}
      aria-label={`${label} · ${hint}`}
    >
      <ShieldCheck size={compact ? 10 : 11} aria-hidden="true" />
      {label}
    </span>
  );
}
