/*
 * Shows the settings menu as groups of rows and replaces it with a full screen once a row is open.
 * The open row is local state, but it follows the settings tab in the navigation store, so other
 * code can lead straight to a screen. Pressing a row either sends an event, opens the legal dialog
 * over the list or opens the row's screen, and a row for a tab also writes that tab to the store.
 */
import { useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { tell } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { isOffered, menuRowForTab, SETTINGS_MENU, type SettingsMenuRow } from './menu';
import { PhoneScreen } from './PhoneScreen';
import { SettingsBody } from './SettingsBody';
import { SettingsPanel } from './SettingsPanel';

const themeLabels = { light: 'Светлая', dark: 'Тёмная', system: 'Как в системе' };

/** The second line and the value of a row, where they tell of the workspace itself. */
function useRowFacts(): (row: SettingsMenuRow) => { sub?: string; value?: string } {
  const { t, language } = useI18n();
  const { engine, theme } = useWorkspace();
  const { cloudSession, session, devices, instances } = useStore(engine, (state) => state);
  // Empty or undefined text gives an object without the key, so spreading it into a row passes no
  // sub at all.
  const sub = (text: string | undefined) => (text ? { sub: t(text) } : {});
  // The hooks above run once per render, which leaves a plain function that can be called for each
  // row inside a loop.
  return (row) => {
    switch (row.id) {
      case 'profile': {
        const owner =
          session?.kind === 'loopback'
            ? t('Локальная сессия владельца на этом компьютере.')
            : t('Подключённая cookie-сессия Tolva.');
        // An empty masked address counts as missing too, and the description of the session takes
        // its place.
        return { sub: cloudSession?.emailMasked || owner };
      }
      case 'plan':
        return sub(onCloudHost() ? 'Tolva Cloud (бета)' : row.subtitle);
      case 'devices':
        return { sub: t('Устройств: {value0}', { value0: devices.length }) };
      case 'theme':
        return { value: t(themeLabels[theme.preference]) };
      case 'language':
        // The names are not translated, so each language is written in its own words.
        return { value: language === 'ru' ? 'Русский' : 'English' };
      case 'ai':
        return { value: String(instances.length) };
      default:
        return sub(row.subtitle);
    }
  };
}

/** The settings in a narrow window: a list of rows, each with a screen of its own. */
export function PhoneSettingsMenu() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const tab = useStore(navigation, (state) => state.settingsTab);
  const factsOf = useRowFacts();
  // A tab that belongs to a row opens its screen on the first render; otherwise the list appears.
  const [open, setOpen] = useState(() => menuRowForTab(tab) ?? null);
  const [isLegalOpen, setLegalOpen] = useState(false);
  const [lastTab, setLastTab] = useState(tab);
  // Follows a tab change made elsewhere while rendering. Storing the new tab first ends the
  // repetition: without it the condition would stay true on every render.
  if (tab !== lastTab) {
    setLastTab(tab);
    // A tab without a row leaves the current screen as it is.
    setOpen(menuRowForTab(tab) ?? open);
  }

  // The row may come from the store and not from the filtered list, so it is checked again here.
  // Hooks must stay above this early return.
  if (open && isOffered(open.target)) {
    const { id, title, target } = open;
    return (
      <PhoneScreen
        key={id}
        id={id}
        title={t(id === 'profile' ? 'Аккаунт' : title)}
        onBack={() => setOpen(null)}
      >
        {() => (
          <>
            {target.kind === 'tab' && <SettingsBody tab={target.tab} />}
            {target.kind === 'panel' && <SettingsPanel panel={target.panel} />}
          </>
        )}
      </PhoneScreen>
    );
  }

  const press = (row: SettingsMenuRow) => {
    const { target } = row;
    if (target.kind === 'event') return void tell(target.event);
    if (target.kind === 'panel' && target.panel === 'legal') return setLegalOpen(true);
    if (target.kind === 'tab') {
      // The tab is recorded as seen along with the store change. Otherwise the next render would
      // take it for outside navigation and could replace the pressed row with the one
      // menuRowForTab finds.
      navigation.setSettingsTab(target.tab);
      setLastTab(target.tab);
    }
    setOpen(row);
  };
  return (
    <>
      {SETTINGS_MENU.map((group) => {
        // A group whose rows are all unavailable disappears together with its heading.
        const rows = group.rows.filter((row) => isOffered(row.target));
        if (rows.length === 0) return null;
        return (
          <section key={group.id} className="r18-group" data-settings-r13-group={group.id}>
            <h3 className="r18-group__title">{t(group.title)}</h3>
            <div className="r18-group__card">
              {rows.map((row) => (
                <SettingsRow
                  key={row.id}
                  marks={{ 'data-settings-r13-row': row.id }}
                  label={t(row.title)}
                  {...factsOf(row)}
                  onClick={() => press(row)}
                />
              ))}
            </div>
          </section>
        );
      })}
      <Screen name="VersionCard" />
      {isLegalOpen && <Screen name="AboutDialog" as="window" onClose={() => setLegalOpen(false)} />}
    </>
  );
}
