/*
 * Switches between the platform picker and the sync centre, with the chosen tab as its only state.
 * Picking a platform hands over to `openMigrationHub`, so the import itself does not run inside
 * this section.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Tabs } from '../../shell/kit/Tabs';
import { openMigrationHub } from '../hub/openMigrationHub';
import { MigrationPlatformPicker } from '../hub/PlatformPicker';
import { KovaSyncCentre } from './KovaSyncCentre';
import '../../settings/layout/settings.css';
import './ImportBotsSection.css';

/**
 * Each id is also the end of a text key, for example "mig86.tab_centre". A new id needs its own
 * text and its own branch below, because everything except "platforms" shows the sync centre.
 */
const tabs = ['platforms', 'centre'] as const;
type Tab = (typeof tabs)[number];

/**
 * Two tabs: the assistants to import from, and the bots that were imported from Kova, the
 * predecessor of Tolva.
 */
export function ImportBotsSection({ initialTab = 'platforms' }: { initialTab?: Tab }) {
  const { t } = useI18n();
  // `initialTab` counts only on the first render; changing it later does not switch the tab.
  const [chosen, setChosen] = useState<Tab>(initialTab);
  return (
    <section className="seq86-ib" data-seq86-tab={chosen}>
      <p>{t('mig86.lead')}</p>
      <Tabs
        label={t('mig86.title')}
        tabs={tabs.map((tab) => ({ id: tab, label: t(`mig86.tab_${tab}`) }))}
        chosen={chosen}
        onChoose={setChosen}
      />
      {chosen === 'platforms' ? (
        <div role="tabpanel" aria-label={t('mig86.tab_platforms')}>
          <MigrationPlatformPicker records={[]} onPick={openMigrationHub} />
        </div>
      ) : (
        <KovaSyncCentre />
      )}
    </section>
  );
}

/** Shows `ImportBotsSection` as a page of the settings. */
export const ImportBotsSettingsTab = () => (
  <div className="settings-card" data-seq86-settings="">
    <ImportBotsSection />
  </div>
);
