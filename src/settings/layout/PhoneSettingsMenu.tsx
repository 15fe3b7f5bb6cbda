/*
 * Shows the settings as grouped rows and, once a row is picked, replaces the whole list with that
 * row's screen. The `open` state holds the picked row: it starts from the tab in the navigation
 * store and is worked out again when the store's pane key changes. A tap goes one of three ways:
 * it emits a page event, shows the legal window over the list, or puts the row in `open`. The
 * state shown beside the rows is read once per render and then looked up row by row.
 */
import { type RefObject, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { usedPercent } from '../../models/starter/status';
import { useStarterAccess } from '../../models/starter/useStarterAccess';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { usePageFocus } from '../../shell/kit/usePageFocus';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PhoneScreen } from './PhoneScreen';
import { SettingsBody } from './SettingsBody';
import { SettingsPanel } from './SettingsPanel';
import { menuRowForTab, SETTINGS_MENU, type SettingsMenuRow } from './settingsMenu';

/**
 * Keyed by the stored preference, so `system` has a label of its own and isn't resolved to light
 * or dark. The values are passed through `t` before they are shown.
 */
const themeLabels = { light: 'Светлая', dark: 'Тёмная', system: 'Как в системе' };

const isLegal = ({ target }: SettingsMenuRow) =>
  target.kind === 'panel' && target.panel === 'legal';
/**
 * Must agree with the first two branches of `openRow`: these are the rows that leave the list in
 * place.
 */
const opensWindow = (row: SettingsMenuRow) => row.target.kind === 'event' || isLegal(row);

/**
 * Returns the subtitle and the value of a row. Some rows show the current state of the workspace.
 */
function useRowTexts(): (row: SettingsMenuRow) => { sub?: string; value?: string } {
  // All hooks run here, once per render of the menu. The function returned below calls none, which
  // is why it can be used inside the loops over groups and rows.
  const { t, language } = useI18n();
  const { engine, theme } = useWorkspace();
  const { cloudSession, session, devices, instances } = useStore(engine, (state) => state);
  const used = usedPercent(useStarterAccess().status);
  // Returns an empty object for a missing or empty subtitle, so `t` is never called without a
  // text.
  const sub = (text: string | undefined) => (text ? { sub: t(text) } : {});
  return (row) => {
    switch (row.id) {
      case 'profile': {
        const owner =
          session?.kind === 'loopback'
            ? t('Локальная сессия владельца на этом компьютере.')
            : t('Подключённая cookie-сессия Tolva.');
        // `||` makes an empty masked address fall back to the session text too, which `??` would
        // not.
        return { sub: cloudSession?.emailMasked || owner };
      }
      case 'usage':
        // Only null turns into a dash. A usage of 0 is a real figure and shows as "0%".
        return { value: used === null ? '—' : `${used}%` };
      case 'plan':
        return sub(onCloudHost() ? 'Tolva Cloud (бета)' : row.subtitle);
      case 'devices':
        return { sub: t('Устройств: {value0}', { value0: devices.length }) };
      case 'theme':
        return { value: t(themeLabels[theme.preference]) };
      case 'language':
        // Language names are written in their own language and are not translated.
        return { value: language === 'ru' ? 'Русский' : 'English' };
      case 'ai':
        return { value: String(instances.length) };
      default:
        return sub(row.subtitle);
    }
  };
}

/** The settings in a narrow window. Each row opens its own screen. */
export function PhoneSettingsMenu({
  containerRef,
}: {
  /**
   * The element belongs to the caller and surrounds both the list and the open screen, so it stays
   * mounted while one replaces the other.
   */
  containerRef: RefObject<HTMLElement | null>;
}) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const tab = useStore(navigation, (state) => state.settingsTab);
  const paneKey = useStore(navigation, (state) => state.settingsPaneKey);
  const getRowTexts = useRowTexts();
  // A tab without a menu row starts on the list.
  const [open, setOpen] = useState(() => menuRowForTab(tab) ?? null);
  const [isLegalOpen, setLegalOpen] = useState(false);
  // The path is empty on the list and holds the row id on a screen. The same id is set as
  // `data-entry` on the row, so the two must stay equal for the focus to find its way back.
  usePageFocus(containerRef, open ? [open.id] : [], '[data-settings-r13-back]');
  const [lastPaneKey, setLastPaneKey] = useState(paneKey);
  // Compared while rendering, not in an effect, so the old screen is never painted after a new
  // request. Storing the key first is what ends the repeated render; without it the condition
  // would stay true.
  if (paneKey !== lastPaneKey) {
    setLastPaneKey(paneKey);
    // Unlike at the start, a tab without a row keeps whatever is open now.
    setOpen(menuRowForTab(tab) ?? open);
  }

  // Every hook has to stay above this early return, because the number of hooks may not differ
  // between the list and a screen.
  if (open) {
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

  // Handed to both the window around the dialog and the dialog itself, so either can close it.
  const closeLegal = () => setLegalOpen(false);
  // The order matters: event rows and the legal row return before `setOpen`, so the list stays
  // visible. A tab row also writes its tab to the navigation store, which the desktop layout
  // reads, so widening the window shows the same tab. Panel rows leave the store alone.
  const openRow = (row: SettingsMenuRow) => {
    const { target } = row;
    if (target.kind === 'event') return void emitPageEvent(target.event);
    if (isLegal(row)) return setLegalOpen(true);
    if (target.kind === 'tab') navigation.setSettingsTab(target.tab);
    setOpen(row);
  };
  return (
    <>
      {SETTINGS_MENU.map((group) => {
        return (
          <div key={group.id} data-settings-r13-group={group.id}>
            <SettingsGroup title={t(group.title)}>
              {group.rows.map((row) => {
                const { sub, value } = getRowTexts(row);
                return (
                  <SettingsRow
                    key={row.id}
                    dataAttributes={{ 'data-settings-r13-row': row.id, 'data-entry': row.id }}
                    icon={row.id === 'profile' && <span className="phone-settings__face">T</span>}
                    label={t(row.title)}
                    sub={sub && <span data-settings-r13-sub="">{sub}</span>}
                    value={value && <span data-settings-r13-value="">{value}</span>}
                    opensDialog={opensWindow(row)}
                    onClick={() => openRow(row)}
                  />
                );
              })}
            </SettingsGroup>
          </div>
        );
      })}
      <Screen name="VersionCard" />
      {isLegalOpen && (
        <Screen
          name="AboutDialog"
          as="window"
          onClose={closeLegal}
          props={{ onClose: closeLegal }}
        />
      )}
    </>
  );
}
