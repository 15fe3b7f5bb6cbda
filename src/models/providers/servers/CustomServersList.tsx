import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { CustomServerCard } from './CustomServerCard';
import { isCustomServer } from './serverRules';

/** The settings of the user's own model servers. */
export function CustomServersList() {
  const { t } = useI18n();
  const instances = useStore(useWorkspace().engine, (state) => state.instances);
  const servers = instances.filter((one) => isCustomServer(one) && !one.readOnly && !one.missing);
  if (servers.length === 0) return null;
  return (
    <section className="surface-card settings-card advanced-card" data-r19j-servers="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Ваши серверы')}</span>
        <h3>{t('Заголовки, модели и подключение')}</h3>
      </header>
      {servers.map((instance) => (
        <CustomServerCard key={instance.instanceId} instance={instance} />
      ))}
    </section>
  );
}
