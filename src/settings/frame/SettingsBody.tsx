import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Screen } from '../../shell/screens/Screen';
import { DesktopOnlyNotice } from './DesktopOnlyNotice';
import { DESKTOP_ONLY_SETTINGS_TABS } from './menu';
import { SettingsPage } from './SettingsPage';
import { isAdvancedTab } from './tabs';

export const useIsCompact = () =>
  useDeviceProfile().capabilities.settingsLayout === 'mobile-compact-5';

interface SettingsBodyProps {
  tab: string;
  /** Everything is wanted, also on a page that has a short form. */
  advanced?: boolean;
}

/** A page of the settings as this device shows it. */
export function SettingsBody({ tab, advanced = false }: SettingsBodyProps) {
  const isCompact = useIsCompact();
  if (!isCompact || !DESKTOP_ONLY_SETTINGS_TABS.includes(tab)) {
    return <SettingsPage tab={tab} advanced={advanced || isAdvancedTab(tab)} />;
  }
  return (
    <>
      {tab === 'computers' && (
        <>
          <Screen name="MyComputersSection" />
          <Screen name="BrowserDesktopsSettings" />
        </>
      )}
      {tab === 'import' && <Screen name="PhoneImportEntryCard" />}
      <DesktopOnlyNotice />
    </>
  );
}
