import { useI18n } from '../../i18n/I18nProvider';
import { StarterMeterCard } from '../starter/StarterMeterCard';
import { CapsInForceCard } from './CapsInForceCard';
import { PlanUsageCard } from './PlanUsageCard';
import { SpendCapsCard } from './SpendCapsCard';
import { UsageReportCard } from './UsageReportCard';
import { WeeklyUsageMeter } from './WeeklyUsageMeter';
import './usage.css';

/** What the bots have spent, and how much they may. */
export function SpendLimitsSettings() {
  const { t } = useI18n();
  return (
    <div role="tabpanel" className="settings-panel" aria-label={t('Расходы и лимиты')}>
      <StarterMeterCard />
      <section
        className="settings-card weekly-usage-card"
        aria-label={t('Недельный лимит')}
        data-weekly-summary=""
      >
        <WeeklyUsageMeter />
      </section>
      <UsageReportCard />
      <PlanUsageCard />
      <SpendCapsCard />
      <CapsInForceCard />
    </div>
  );
}
