/*
 * Decides whether a tab is shown as its real page or as a phone replacement. The replacement needs
 * two things at once: a compact device profile and a tab marked as meant for the desktop. It ends
 * in a notice whose button switches the device profile, after which the same tab can open in the
 * desktop layout.
 */
import { MonitorSmartphone } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Button } from '../../shell/kit/Button';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { findTab } from '../pages';
import { SettingsPage } from './SettingsPage';
import { isAdvancedTab } from './settingsTabs';

/**
 * Compares with one exact layout name, so every other value counts as not compact.
 */
export const useIsCompact = () =>
  useDeviceProfile().capabilities.settingsLayout === 'mobile-compact-5';

/**
 * Shown on phones instead of a tab that needs a large screen. Offers to switch to the desktop
 * layout.
 */
function DesktopOnlyNotice({ tab }: { tab: string }) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const { setOverride } = useDeviceProfile();
  return (
    <div role="tabpanel" className="settings-notice" data-desktop-only-notice-w1="">
      <MonitorSmartphone aria-hidden="true" />
      <p>{t('Этот раздел доступен в полной версии (Desktop) или в приложении на компьютере.')}</p>
      <Button
        data-mobile-desktop-override-btn=""
        onClick={() => {
          // The desktop layout opens the tab held in the navigation store. The settings home keeps
          // its open page in its own state, so without this line the switch could land on a
          // different tab.
          navigation.setSettingsTab(tab);
          setOverride('desktop');
        }}
      >
        {t('Показать полную версию (Desktop)')}
      </Button>
    </div>
  );
}

interface SettingsBodyProps {
  tab: string;
  /** Shows the full tab, even if it has a shorter version. */
  advanced?: boolean;
}

/** Renders a settings tab in the form that fits the device. */
export function SettingsBody({ tab, advanced = false }: SettingsBodyProps) {
  const isCompact = useIsCompact();
  // An unknown tab has no `isForDesktop` and also takes this branch, where `SettingsPage` renders
  // nothing.
  if (!isCompact || !findTab(tab)?.isForDesktop) {
    return <SettingsPage tab={tab} advanced={advanced || isAdvancedTab(tab)} />;
  }
  // The key remounts the wrapper for each tab. `computers` and `import` offer a few parts that
  // work here above the notice; other tabs get the notice alone.
  return (
    <RevealWhenLoaded key={tab} className="settings-panel">
      {tab === 'computers' && (
        <div className="settings-panel my-computers-phone-seq55">
          <Screen name="MyComputersSection" />
          <Screen name="BrowserDesktopsSettings" />
        </div>
      )}
      {tab === 'import' && <Screen name="PhoneImportEntryCard" />}
      <DesktopOnlyNotice tab={tab} />
    </RevealWhenLoaded>
  );
}
