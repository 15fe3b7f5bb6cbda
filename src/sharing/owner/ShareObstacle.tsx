import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findObstacle, type SharePlan } from './sharePlan';

/** Says beside the button why no link can be made yet. */
export function ShareObstacle({ plan }: { plan: SharePlan }) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const obstacle = findObstacle(plan);
  if (!obstacle) return null;
  return (
    <div className="share-obstacle" role="status">
      <p>
        {obstacle === 'seq73.no_model_block'
          ? t('Сначала подключите модель: на ней будет работать гость.')
          : t(obstacle)}
      </p>
      {!plan.choice?.modelId && (
        // A window over the sheet, also on a phone: closing it leads back here.
        <Button size="sm" onClick={() => navigation.open('settings', { settingsTab: 'ai' })}>
          {t('ИИ и модели')}
        </Button>
      )}
    </div>
  );
}
