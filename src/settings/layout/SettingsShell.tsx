/*
 * Chooses between the desktop layout, the compact phone settings and the narrow menu. The choice
 * rests on two separate signals, the window width and the device profile, and the desktop layout
 * needs both a wide window and a profile that isn't compact. On the desktop the requested tab
 * comes from the navigation store, is adjusted to the advanced switch, and then drives both the
 * list and the page beside it.
 */
import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { PageTitle } from '../../shell/kit/PageTitle';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CompactPhoneSettings } from './CompactPhoneSettings';
import { PhoneSettingsMenu } from './PhoneSettingsMenu';
import { SectionList } from './SectionList';
import { useIsCompact } from './SettingsBody';
import { SettingsPage } from './SettingsPage';
import { getVisibleTab, isAdvancedTab } from './settingsTabs';
import './settings.css';
import './SettingsShell.css';

/**
 * Used for both the subscription and the reading. If they differed, the layout could change
 * without a new render. A width of exactly 760 pixels still matches.
 */
const phoneQuery = '(max-width: 760px)';

/**
 * Defined outside the hook so that it stays the same function; a new one on each render would make
 * `useSyncExternalStore` subscribe again every time. Without `matchMedia` nothing is watched, and
 * the cleanup does nothing.
 */
function watchWidth(notify: () => void): () => void {
  const query = window.matchMedia?.(phoneQuery);
  query?.addEventListener('change', notify);
  return () => query?.removeEventListener('change', notify);
}

export const usePhoneSettingsLayout = () =>
  useSyncExternalStore(watchWidth, () => mediaMatches(phoneQuery));

/** The settings in one window: a list of tabs beside the open one. */
function DesktopSettings() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const requestedTab = useStore(navigation, (state) => state.settingsTab);
  // Opening an advanced tab through a link also shows the other advanced tabs while the window is
  // open.
  const [isAdvanced, setAdvanced] = useState(() => isAdvancedTab(requestedTab));
  const [lastRequestedTab, setLastRequestedTab] = useState(requestedTab);
  // Acts only when the requested tab changes. Without the comparison the switch would turn itself
  // back on whenever the user turned it off with an advanced tab requested. Moving to a basic tab
  // doesn't turn it off.
  if (requestedTab !== lastRequestedTab) {
    setLastRequestedTab(requestedTab);
    if (isAdvancedTab(requestedTab)) setAdvanced(true);
  }
  // The tab that is really shown can differ from the requested one, so the list and the page both
  // use this value.
  const tab = getVisibleTab(requestedTab, isAdvanced);
  const layout = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the top when another page opens
  useLayoutEffect(() => {
    // The scrolling element lies outside this component, as the parent of the `settings-wave`
    // element. If it can't be found, the position is left alone.
    const scroller = layout.current?.closest('.settings-wave')?.parentElement;
    if (!layout.current || !scroller) return;
    // How far the top of the layout has moved above the top of the scroller. With the scroller at
    // 100 and the layout at -200 this is 300, and scrolling back by 300 lines the two up. A value
    // of zero or less means that the top is still in view, so nothing moves.
    const hidden =
      scroller.getBoundingClientRect().top - layout.current.getBoundingClientRect().top;
    if (hidden > 0) scroller.scrollTop -= hidden;
  }, [tab]);
  return (
    <div className="settings-wave">
      <PageTitle
        eyebrow={t('Ваш кабинет')}
        title={t('Настройки')}
        description={t('Язык, модели, устройства и данные — всё в одном месте.')}
      />
      <div ref={layout} className="settings-layout">
        <SectionList
          tab={tab}
          isAdvanced={isAdvanced}
          onAdvanced={setAdvanced}
          onTab={navigation.setSettingsTab}
        />
        <div className="settings-layout__page">
          <SettingsPage key={tab} tab={tab} advanced={isAdvanced} />
        </div>
      </div>
      <footer data-settings-version-footer="">
        <Screen name="VersionCard" />
      </footer>
    </div>
  );
}

/** The settings of the classic interface, and of phones that show the desktop layout. */
export function SettingsShell() {
  const isNarrow = usePhoneSettingsLayout();
  const isCompact = useIsCompact();
  const containerRef = useRef<HTMLDivElement>(null);
  // A compact profile keeps the phone layout even in a wide window. When the window is narrow as
  // well, the compact settings take precedence over the menu.
  if (!isNarrow && !isCompact) return <DesktopSettings />;
  // `|| undefined` leaves the attribute out when the profile isn't compact; a plain false would be
  // written as the text "false", and a selector for the attribute would still match.
  return (
    <div
      ref={containerRef}
      className="settings-wave settings-wave--r13"
      data-settings-phone-r13=""
      data-settings-compact-w1={isCompact || undefined}
    >
      {isCompact ? (
        <CompactPhoneSettings containerRef={containerRef} />
      ) : (
        <PhoneSettingsMenu containerRef={containerRef} />
      )}
    </div>
  );
}
