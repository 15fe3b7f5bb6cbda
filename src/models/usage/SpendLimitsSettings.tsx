/*
 * Stacks the cards for spending and limits in one tab panel and passes them no props. The weekly
 * meter is used without `compact` and `active`, so it takes its full form and shows the highest
 * usage of all accounts. It loads nothing itself and depends on plan usage being loaded into the
 * settings store elsewhere.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { StarterMeterCard } from '../starter/StarterMeterCard';
import { ActiveCapsCard } from './ActiveCapsCard';
import { PlanUsageCard } from './PlanUsageCard';
import { SpendCapsCard } from './SpendCapsCard';
import { UsageReportCard } from './UsageReportCard';
import { WeeklyUsageMeter } from './WeeklyUsageMeter';
import './usage.css';

/** The settings page for the spending of the bots and its limits. */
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
      <ActiveCapsCard />
    </div>
  );
}
