/*
 * Combines a read-only status card with two appearance preferences. `NodeStatus` derives its
 * counts and connection text from the engine store, while `NodeSettings` reads the sidebar color
 * and the main bot's visibility from the navigation store. Changes go back through
 * `savePreferences`, and the controls move when that store changes.
 */
import { Check, Cpu, Star } from 'lucide-react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { formatCountedNoun } from '../../i18n/pluralForms';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';
import { useStore } from '../../shell/kit/useStore';
import { SIDEBAR_TOP_COLORS, type SidebarColor } from '../../shell/screens/preferences';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { Choices } from './Choices';
import { ConnectionPill } from './ConnectionPill';
import { SettingsTab } from './SettingsTab';
import '../layout/settings.css';
import { SettingsFacts } from './SettingsFacts';
import './NodeSettings.css';

/**
 * Sets the order of the swatches. The ids must be keys of `SIDEBAR_TOP_COLORS`, which supplies the
 * background that is actually painted; the labels are translated on render.
 */
const colors: { id: SidebarColor; label: string }[] = [
  { id: 'brass', label: 'Латунь' },
  { id: 'obsidian', label: 'Обсидиан' },
  { id: 'sage', label: 'Шалфей' },
  { id: 'blue', label: 'Синий' },
];

/**
 * Only an explicit `false` rules an instance out. One that is available and has `authenticated`
 * undefined still counts as ready.
 */
const isReady = ({ available, authenticated }: ProviderInstance) =>
  available && authenticated !== false;

/**
 * Kept apart from `NodeSettings`, so its subscriptions to the engine re-render this card and not
 * the whole tab.
 */
function NodeStatus() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Only `open` counts as connected here; with any other phase the text says that the connection
  // is being restored.
  const isConnected = useStore(engine, (state) => state.livePhase === 'open');
  const devices = useStore(engine, (state) => state.devices.length);
  // Selects the count and not the filtered array, since `filter` creates a new array on each call,
  // which would never equal the previous one.
  const models = useStore(engine, (state) => state.instances.filter(isReady).length);
  const bots = useStore(engine, (state) => state.bots.length);
  // Pairs of label and value. The label for bots depends on the count, because the noun changes
  // its form with the number; `as const` keeps the pairs as tuples.
  const facts = [
    [t('Устройства'), devices],
    [t('готовых ИИ'), models],
    [formatCountedNoun(bots, t('ботов')), bots],
  ] as const;
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Tolva Node')}</span>
        <Cpu className="node-pulse" aria-hidden />
        <h3>{t('Работает')}</h3>
        <ConnectionPill />
      </header>
      <p>
        {t('Синхронизация:')} {isConnected ? t('подключена') : t('восстанавливается')}.
      </p>
      <SettingsFacts facts={facts} />
    </section>
  );
}

/** Shows the status of the engine, and changes the appearance of the bot list. */
export function NodeSettings() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const sidebarColor = useStore(navigation, (state) => state.sidebarColor);
  const showMainBot = useStore(navigation, (state) => state.showMainBot);
  // The options are rebuilt on each render, because the check mark inside a swatch depends on the
  // current color. It is hidden from screen readers, as `Choices` already marks the active button
  // with `aria-pressed`. Each control saves only its own key.
  return (
    <SettingsTab label={t('Tolva Node')}>
      <Screen name="ComputerSetupEntry" />
      <Screen name="WebToAppHandoffCard" />
      <NodeStatus />
      <section className="settings-card">
        <header className="settings-card__head">
          <span className="eyebrow">{t('Боковая панель')}</span>
          <h3>{t('Цвет верха боковой панели')}</h3>
        </header>
        <Choices
          label={t('Цвет верха боковой панели')}
          className="sidebar-colors"
          options={colors.map(({ id, label }) => ({
            id,
            content: (
              <>
                <span style={{ background: SIDEBAR_TOP_COLORS[id] }}>
                  {id === sidebarColor && <Check aria-hidden />}
                </span>
                {t(label)}
              </>
            ),
          }))}
          value={sidebarColor}
          onChoose={(color) => navigation.savePreferences({ sidebarColor: color })}
        />
        <small>{t('Цвет сохраняется в этом браузере и не меняет настройки Tolva и ботов.')}</small>
      </section>
      <SettingsGroup>
        <SettingsRow
          icon={<Star />}
          label={t('Показывать главного бота')}
          sub={t(
            'Влияет только на видимость строки Tolva в списке. Бот, история и задачи сохраняются.',
          )}
          trailing={
            <Switch
              label={t('Показывать главного бота')}
              checked={showMainBot}
              onChange={(value) => navigation.savePreferences({ showMainBot: value })}
            />
          }
        />
      </SettingsGroup>
    </SettingsTab>
  );
}
