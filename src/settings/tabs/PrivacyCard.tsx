/*
 * Shows three switches over the privacy part of the config. `save` builds the handler for a row,
 * and `PrivacyToggleRow` runs it, locks itself meanwhile and shows an error. The rows are linked
 * only through the store: once private mode is saved there, the other two are disabled.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PrivacyToggleRow } from './PrivacyToggleRow';

/** Privacy settings of the engine. */
export function PrivacyCard() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const privacy = useStore(settingsStore, (state) => state.config?.privacy);
  const loadError = useStore(settingsStore, (state) => state.configError);
  // Takes the key first and returns the handler for that row. It must return the promise and let a
  // rejection through, because the row needs both; a rejection also skips the notice.
  const save = (name: keyof NonNullable<typeof privacy>) => async (value: boolean) => {
    await settingsStore.saveConfig({ privacy: { [name]: value } });
    engine.setNotice(t('Настройки приватности сохранены'));
  };
  // Private mode only locks the other rows. Their `checked` still shows the stored value, so usage
  // data can appear on but locked.
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Приватность')}</span>
        <h3>{t('Ваши данные остаются под вашим контролем')}</h3>
      </header>
      {loadError ? (
        <UnavailableState description={loadError} onRetry={() => settingsStore.loadConfig()} />
      ) : privacy ? (
        <SettingsGroup>
          <PrivacyToggleRow
            label={t('Приватный режим')}
            description={t('Отключает телеметрию и данные ежедневной отметки.')}
            checked={privacy.offTheGrid}
            onChange={save('offTheGrid')}
          />
          <PrivacyToggleRow
            label={t('Обезличенные данные об использовании')}
            description={t('Работает, только когда приватный режим выключен.')}
            checked={privacy.usageData}
            disabled={privacy.offTheGrid}
            onChange={save('usageData')}
          />
          <PrivacyToggleRow
            label={t('Ежедневная отметка')}
            description={t('Разрешает движку раз в день подавать служебный сигнал.')}
            checked={privacy.dailyCheckin}
            disabled={privacy.offTheGrid}
            onChange={save('dailyCheckin')}
          />
        </SettingsGroup>
      ) : (
        <Spinner label={t('Загружаем настройки приватности')} />
      )}
    </section>
  );
}
