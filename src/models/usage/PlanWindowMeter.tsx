/*
 * Draws one limit window of a subscription in up to three parts: the reset date, the reported
 * percentages and a bar. A window that is null or not available gets a short notice instead.
 */
import type { UsageWindow } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { clampPercent, windowUsedPercent } from './planWindows';
import { resetDateText } from './resetTexts';
import { UsageBar } from './UsageBar';

/** One usage limit of a subscription. Shows only the values that the provider reports. */
export function PlanWindowMeter({ label, window }: { label: string; window: UsageWindow | null }) {
  const { t } = useI18n();
  if (!window?.available) {
    return (
      <div className="plan-window">
        <strong>{label}</strong>
        <small>{t('Провайдер не сообщил этот лимит')}</small>
      </div>
    );
  }
  const { usedPercent, remainingPercent, resetsAt } = window;
  // The texts below print the provider's own numbers, each only if it was reported. The bar uses
  // this value instead, so the two have separate null checks.
  const used = windowUsedPercent(window);
  // The 0 is only a filler for null. The bar is not rendered then, so an unknown share never looks
  // like an unused limit.
  const percent = used === null ? 0 : clampPercent(used);
  return (
    <div className="plan-window">
      <div className="plan-window__line">
        <strong>{label}</strong>
        <small>{resetDateText(resetsAt)}</small>
      </div>
      <div className="plan-window__line">
        {usedPercent !== null && (
          <span>
            {t('Использовано')} {Math.round(usedPercent)}%
          </span>
        )}
        {remainingPercent !== null && (
          <span>
            {t('Осталось')} {Math.round(remainingPercent)}%
          </span>
        )}
        {used === null && <span>{t('Процент не сообщается')}</span>}
      </div>
      {used !== null && (
        <UsageBar
          role="meter"
          percent={percent}
          label={t('{value0}: использовано {value1}%', {
            value0: label,
            value1: Math.round(percent),
          })}
        />
      )}
    </div>
  );
}
