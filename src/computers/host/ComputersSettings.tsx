import { useI18n } from '../../i18n/I18nProvider';
import { SettingsTab } from '../../settings/tabs/SettingsTab';
import { BrowserDesktopsSettings } from './BrowserDesktopsSettings';

/** Where bots can work, and how to get there. */
export function ComputersSettings() {
  const { t } = useI18n();
  return (
    <SettingsTab label={t('Компьютеры и браузер')}>
      <BrowserDesktopsSettings />
    </SettingsTab>
  );
}
