import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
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
  const { settingsStore } = useWorkspace();
  const hasSubscriptions = useStore(settingsStore, ({ planUsage, planError }) =>
    planUsage ? planUsage.accounts.length > 0 : planError !== null,
  );
  return (
    <div role="tabpanel" className="settings-panel" aria-label={t('Расходы и лимиты')}>
      <StarterMeterCard />
      {hasSubscriptions && (
        <section
          className="settings-card weekly-usage-card"
          aria-label={t('Недельный лимит')}
          data-weekly-summary=""
        >
          <WeeklyUsageMeter />
        </section>
      )}
      <UsageReportCard />
      <PlanUsageCard />
      <SpendCapsCard />
      <CapsInForceCard />
    </div>
  );
}
