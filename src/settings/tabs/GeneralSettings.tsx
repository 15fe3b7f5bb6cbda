/*
 * Lays out the general tab without holding state or passing any between its parts.
 * `GeneralPrefsCard` gets no props and reads its preferences itself.
 */
import { Languages } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Screen } from '../../shell/screens/Screen';
import { GeneralPrefsCard } from './GeneralPrefsCard';
import { SettingsTab } from './SettingsTab';

/** Settings for the language, the chat and the archived bots. */
export function GeneralSettings() {
  const { t } = useI18n();
  // The two archive parts are looked up by name through `Screen`, so no import here leads to them;
  // search for the name strings when you rename one.
  return (
    <SettingsTab label={t('Общие')}>
      <SettingsGroup>
        <SettingsRow
          icon={<Languages />}
          label={t('Язык интерфейса')}
          sub={t('Выберите язык интерфейса.')}
          trailing={<LanguageSwitcher compact />}
        />
      </SettingsGroup>
      <GeneralPrefsCard />
      <section className="settings-card" data-archive676-settings="">
        <Screen name="ArchivedBotsList" props={{ variant: 'settings' }} />
      </section>
      <Screen name="ArchivedChats" />
    </SettingsTab>
  );
}
