import { useI18n } from '../../i18n/I18nProvider';
import { findMissingModelReason, type SharePlan } from './sharePlan';

/** Explains next to the button why no link can be created yet. */
export function ShareObstacle({ plan }: { plan: SharePlan }) {
  const { t } = useI18n();
  const obstacle = findMissingModelReason(plan);
  if (!obstacle) return null;
  return (
    <p className="share-obstacle" role="status">
      {obstacle === 'seq73.no_model_block'
        ? t('Сначала подключите модель: на ней будет работать гость.')
        : t(obstacle)}
    </p>
  );
}
