/*
 * Draws a small star that carries an image role and a label, so screen readers announce it too.
 */
import { Star } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';

export function MainBotStar({ className = '' }: { className?: string }) {
  const { t } = useI18n();
  return (
    <Star
      className={`main-bot-star ${className}`.trim()}
      size={12}
      fill="currentColor"
      role="img"
      aria-label={t('Главный бот')}
    />
  );
}
