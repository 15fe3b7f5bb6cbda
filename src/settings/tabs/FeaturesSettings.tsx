/*
 * Renders one switch for each entry of `rows` and takes its position from the config in the
 * settings store. A click goes through `change` to `saveConfig`, and the switch moves once the
 * store holds the new value. Loading errors come from the store, while saving errors and the
 * confirmation come from `useAction`, so the two kinds appear in different places.
 */
import { BookOpen, type LucideIcon, MessageSquareReply, PanelTop } from 'lucide-react';
import type { ConfigFeatures } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Spinner } from '../../shell/kit/Spinner';
import { Switch } from '../../shell/kit/Switch';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useAction } from '../../shell/kit/useAction';
import { useRefreshOnFocus } from '../../shell/kit/useRefreshOnFocus';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { SettingsTab } from './SettingsTab';
import '../layout/settings.css';

/**
 * The order here is the order on the screen. Titles stay untranslated at module level, since `t`
 * exists only inside the component. `id` is the key under which the value is saved.
 */
const rows: {
  id: keyof ConfigFeatures;
  title: string;
  description: string;
  Icon: LucideIcon;
}[] = [
  {
    id: 'skillBurger',
    title: 'Навыки',
    description: 'Готовые сценарии и их запуски.',
    Icon: BookOpen,
  },
  {
    id: 'threadTabs',
    title: 'Вкладки тредов',
    description: 'Показывать открытые диалоги отдельной строкой вкладок.',
    Icon: PanelTop,
  },
  {
    id: 'suggestedReplies',
    title: 'Подсказки ответов',
    description: 'Разрешить движку предлагать быстрые ответы.',
    Icon: MessageSquareReply,
  },
];

/** Switches optional features of the engine. */
export function FeaturesSettings() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // Stays undefined until a config is loaded, which selects the spinner below.
  const features = useStore(settingsStore, (state) => state.config?.features);
  const loadError = useStore(settingsStore, (state) => state.configError);
  // One action serves the whole tab, so a running save locks all the switches, not just the
  // clicked one.
  const { running, error, done, run } = useAction();
  // The method is passed without its store, so `loadConfig` must work without `this`.
  useRefreshOnFocus(settingsStore.loadConfig);
  // Sends only the changed key: turning on the thread tabs saves `{ features: { threadTabs: true }
  // }`. Nothing is set locally, so a failed save needs no rollback.
  const change = (id: keyof ConfigFeatures, value: boolean) =>
    run(
      id,
      () => settingsStore.saveConfig({ features: { [id]: value } }),
      t('Функция сохранена в настройках Tolva.'),
    );
  // A loading error wins over features that are already in the store, and hides the switches until
  // a load succeeds.
  return (
    <SettingsTab label={t('Функции')}>
      <section className="settings-card">
        <header className="settings-card__head">
          <span className="eyebrow">{t('Поведение интерфейса')}</span>
          <h3>{t('Функции')}</h3>
          <Pill>{t('Действует сразу')}</Pill>
        </header>
        {loadError ? (
          <UnavailableState description={loadError} onRetry={() => settingsStore.loadConfig()} />
        ) : features ? (
          <SettingsGroup>
            {rows.map(({ id, title, description, Icon }) => (
              <SettingsRow
                key={id}
                icon={<Icon />}
                label={t(title)}
                sub={t(description)}
                trailing={
                  <Switch
                    label={t(title)}
                    checked={features[id] === true}
                    disabled={running !== null}
                    onChange={(value) => change(id, value)}
                  />
                }
              />
            ))}
          </SettingsGroup>
        ) : (
          <Spinner label={t('Загружаем функции')} />
        )}
        {done && <p role="status">{done}</p>}
        {error && <p role="alert">{error}</p>}
      </section>
      <section className="settings-card">
        <p>{t('Здесь нет рекламных сообщений и переключателя рекламных уведомлений.')}</p>
      </section>
    </SettingsTab>
  );
}
