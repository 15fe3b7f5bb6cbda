/*
 * Chooses between three layouts of the settings by the window's width and by useIsCompact. A wide
 * window that is not compact gets DesktopSettings, which works out the page to show from the asked
 * one in the navigation store and from its own advanced switch, and hands the same tab to the list
 * and to the page. Otherwise one of the two phone layouts is drawn into a wrapper whose ref it
 * receives as its place.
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
import { effectiveTab, isAdvancedTab } from './tabs';
import './settings.css';
import './SettingsShell.css';

const phoneWidth = '(max-width: 760px)';

/**
 * Stands at module level so that it stays the same function between renders; useSyncExternalStore
 * subscribes anew whenever it is given another one. Without matchMedia nothing is watched, and the
 * cleanup does nothing.
 */
function watchWidth(notify: () => void): () => void {
  const query = window.matchMedia?.(phoneWidth);
  query?.addEventListener('change', notify);
  return () => query?.removeEventListener('change', notify);
}

export const usePhoneSettingsLayout = () =>
  useSyncExternalStore(watchWidth, () => mediaMatches(phoneWidth));

/** All settings in one window: the list of sections beside the open page. */
function DesktopSettings() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const asked = useStore(navigation, (state) => state.settingsTab);
  // Whoever is led to one of the advanced pages sees them all for as long as the window is open.
  const [isAdvanced, setAdvanced] = useState(() => isAdvancedTab(asked));
  const [lastAsked, setLastAsked] = useState(asked);
  // Compared while rendering rather than in an effect, so React starts this pass over before
  // anything is painted; with an effect, 'ai' would show up first in place of an advanced page.
  // Storing the new value is what ends the repetition.
  if (asked !== lastAsked) {
    setLastAsked(asked);
    if (isAdvancedTab(asked)) setAdvanced(true);
  }
  // The store keeps the asked page even when another is shown: with an advanced page asked and the
  // switch off this gives 'ai', and turning the switch on brings the asked page back.
  const tab = effectiveTab(asked, isAdvanced);
  const layout = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page begins at its top
  useLayoutEffect(() => {
    const scroller = layout.current?.closest('.settings-wave')?.parentElement;
    if (!layout.current || !scroller) return;
    // How far the top of the layout has been scrolled above the top of the scroller. With the
    // scroller at 100 and the layout at -200 it is 300, and scrollTop goes down by 300; a negative
    // value means that the title is still in view, and the position is left alone.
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

/** The settings of the classic interface, and of a phone that shows the desktop layout. */
export function SettingsShell() {
  const isNarrow = usePhoneSettingsLayout();
  const isCompact = useIsCompact();
  const place = useRef<HTMLDivElement>(null);
  if (!isNarrow && !isCompact) return <DesktopSettings />;
  return (
    <div
      ref={place}
      className="settings-wave settings-wave--r13"
      data-settings-phone-r13=""
      data-settings-compact-w1={isCompact || undefined}
    >
      {isCompact ? <CompactPhoneSettings place={place} /> : <PhoneSettingsMenu place={place} />}
    </div>
  );
}
