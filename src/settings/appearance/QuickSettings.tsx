/*
 * Shows a short settings sheet whose theme control reads and writes the workspace's preference
 * directly, so the sheet has no state of its own and nothing to save on closing. The language
 * switcher works without any value from here.
 */
import { Languages, SunMoon } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { Segmented } from '../../shell/kit/Segmented';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './QuickSettings.css';

/** The two choices that everybody needs: language and theme. */
export function QuickSettings({ onClose }: { onClose?: () => void }) {
  const { t } = useI18n();
  const { preference, setPreference } = useWorkspace().theme;
  const themes = [
    { value: 'dark', label: t('Тёмная') },
    { value: 'light', label: t('Светлая') },
    { value: 'system', label: t('Как в системе') },
  ] as const;
  // The top bar depends on `onClose`: without a handler there is nothing to close, and the groups
  // stand alone.
  return (
    <div className="quick-settings">
      {onClose && <SheetTopBar title={t('Настройки')} onClose={onClose} />}
      <SettingsGroup title={t('Оформление')}>
        <div className="quick-settings__row">
          <SunMoon aria-hidden />
          <span>{t('Тема')}</span>
          <Segmented
            label={t('Тема')}
            options={themes}
            value={preference}
            onChange={setPreference}
          />
        </div>
        <div className="quick-settings__row">
          <Languages aria-hidden />
          <span>{t('Язык')}</span>
          <LanguageSwitcher compact />
        </div>
      </SettingsGroup>
    </div>
  );
}

/**
 * Both names give the same component, so a change to its props or layout reaches the users of
 * either name.
 */
export { QuickSettings as SettingsHome, QuickSettings as SettingsShell };
