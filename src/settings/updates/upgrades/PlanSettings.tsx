/*
 * Builds the settings tab for plan and cloud, with the upgrade packages above the starter meter;
 * both load and handle their own data.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { StarterMeterCard } from '../../../models/starter/StarterMeterCard';
import { SettingsTab } from '../../tabs/SettingsTab';
import { UpgradePackagesSection } from './UpgradePackagesSection';

export function PlanSettings() {
  const { t } = useI18n();
  return (
    <SettingsTab label={t('Тариф и облако')}>
      <UpgradePackagesSection />
      <StarterMeterCard />
    </SettingsTab>
  );
}
