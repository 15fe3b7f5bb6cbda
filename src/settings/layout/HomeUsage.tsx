import { useI18n } from '../../i18n/I18nProvider';
import { usedPercent } from '../../models/starter/status';
import { useStarterAccess } from '../../models/starter/useStarterAccess';
import { Button } from '../../shell/kit/Button';

/** Shows the used share of the free messages, if the engine counts them. */
export function HomeUsage({ onManagePlan }: { onManagePlan: (() => void) | undefined }) {
  const { t } = useI18n();
  const percent = usedPercent(useStarterAccess().status);
  return (
    <div className="settings-usage" data-r18-usage={percent ?? 'n/a'}>
      <span>{t('Использовано')}</span>
      <strong>{percent === null ? '—' : `${percent}%`}</strong>
      {/* biome-ignore lint/a11y/useSemanticElements: browsers draw a `meter` element in their own colours */}
      <span
        className="settings-usage__meter"
        role="meter"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent ?? 0}
        aria-label={t('Использовано')}
      >
        <span style={{ width: `${percent ?? 0}%` }} />
      </span>
      {onManagePlan && (
        <Button size="sm" data-r18-manage="" data-entry="tab plan" onClick={onManagePlan}>
          {t('Управлять подпиской')}
        </Button>
      )}
    </div>
  );
}
