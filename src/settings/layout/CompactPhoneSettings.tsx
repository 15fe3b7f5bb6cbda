/*
 * Shows the phone settings as one of three views: a screen with its parts, a single tab on its own
 * page, or the home list. The view follows from two local states, open and deepTab, where open
 * wins. Both start from the settings tab in the navigation store and are set again when that tab
 * changes from outside. Going back clears both but leaves the store as it is.
 */
import { type RefObject, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Button } from '../../shell/kit/Button';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { usePageFocus } from '../../shell/kit/usePageFocus';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PhoneScreen } from './PhoneScreen';
import { SettingsBody } from './SettingsBody';
import { SettingsPanel } from './SettingsPanel';
import {
  deepScreenTitle,
  MOBILE_SETTINGS_SCREENS,
  type MobileSettingsScreen,
  mobileScreenForTab,
  type SettingsTarget,
  standaloneTabFor,
} from './settingsMenu';

/**
 * Undefined for a screen without a tab part. Callers use the result both to choose the stored tab
 * and to decide which part stays visible beside a detail.
 */
const getFirstTab = ({ parts }: MobileSettingsScreen) =>
  parts.find((part) => part.kind === 'tab')?.tab;

/**
 * Draws one part of a screen by its kind. The checks on kind narrow the type step by step, so the
 * code after them deals with panels, and the legal panel comes last as the only one that needs
 * onLegal.
 */
function Part({ part, onLegal }: { part: SettingsTarget; onLegal: () => void }) {
  const { t } = useI18n();
  if (part.kind === 'tab') return <SettingsBody tab={part.tab} />;
  // An empty, hidden element that shows nothing itself. The data attribute is its only means of
  // being found.
  if (part.kind === 'slot') return <div hidden data-mobile-push-slot="" />;
  if (part.kind === 'event') {
    return (
      <SettingsGroup>
        <SettingsRow
          dataAttributes={{ 'data-mobile-settings-open-apps': '' }}
          label={t('Приложения и MCP')}
          sub={t('Подключение сервисов и приложений')}
          opensDialog
          onClick={() => emitPageEvent(part.event)}
        />
      </SettingsGroup>
    );
  }
  if (part.panel !== 'legal') return <SettingsPanel panel={part.panel} />;
  return (
    <SettingsGroup>
      <Screen name="ReportBugButton" />
      <SettingsRow
        dataAttributes={{ 'data-mobile-settings-legal': '' }}
        label={t('Правовые документы')}
        opensDialog
        onClick={onLegal}
      />
    </SettingsGroup>
  );
}

/** The phone settings of the classic interface: five screens, and a link to the full settings. */
export function CompactPhoneSettings({
  containerRef,
}: {
  containerRef: RefObject<HTMLElement | null>;
}) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const { capabilities, setOverride } = useDeviceProfile();
  const tab = useStore(navigation, (state) => state.settingsTab);
  // Read from the store once, on mount, so that the settings open directly on the screen of the
  // current tab. Null means the home list, unless deepTab is set.
  const [open, setOpen] = useState(() => mobileScreenForTab(tab) ?? null);
  const [deepTab, setDeepTab] = useState(() => standaloneTabFor(tab));
  const [isLegalOpen, setLegalOpen] = useState(false);
  const page = open?.id ?? deepTab;
  // The home list has no page id and passes an empty list. The selector names the back button.
  usePageFocus(containerRef, page ? [page] : [], '[data-settings-r13-back]');
  const [lastTab, setLastTab] = useState(tab);
  // State is adjusted during rendering, which React repeats at once, so the old screen is not
  // painted first. Updating lastTab makes the condition false on the repeat. Without that,
  // rendering would loop.
  if (tab !== lastTab) {
    setLastTab(tab);
    // A tab that belongs to no screen leaves the open one in place.
    setOpen(mobileScreenForTab(tab) ?? open);
    setDeepTab(standaloneTabFor(tab));
  }
  const closeLegal = () => setLegalOpen(false);
  // The stored tab still equals lastTab after this, so the block above does not reopen the page
  // that was just left.
  const onBack = () => {
    setOpen(null);
    setDeepTab(null);
  };

  if (open) {
    // While a detail is shown, the parts are filtered down to this tab. A screen without a tab
    // then shows no parts.
    const firstTab = getFirstTab(open);
    return (
      <>
        <PhoneScreen
          key={open.id}
          id={open.id}
          title={t(open.title)}
          onBack={onBack}
          dataAttributes={{ 'data-mobile-settings-screen': open.id }}
        >
          {(hasDetail) =>
            open.parts
              .filter((part) => !hasDetail || (part.kind === 'tab' && part.tab === firstTab))
              .map((part) => (
                <Part key={JSON.stringify(part)} part={part} onLegal={() => setLegalOpen(true)} />
              ))
          }
        </PhoneScreen>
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
  if (deepTab) {
    return (
      <PhoneScreen
        key={deepTab}
        id={deepTab}
        title={t(deepScreenTitle(deepTab))}
        onBack={onBack}
        dataAttributes={{ 'data-mobile-settings-deep': deepTab }}
      >
        {() => <SettingsBody tab={deepTab} />}
      </PhoneScreen>
    );
  }
  // The tab is written to the store and to lastTab together. Otherwise the next render would take
  // it for an outside change and choose the screen from the tab again, instead of keeping the one
  // that was tapped.
  const openScreen = (screen: MobileSettingsScreen) => {
    const first = getFirstTab(screen);
    // A screen without a tab opens too, but the stored tab keeps its old value.
    if (first) {
      navigation.setSettingsTab(first);
      setLastTab(first);
    }
    setOpen(screen);
  };
  return (
    <>
      <SettingsGroup>
        {MOBILE_SETTINGS_SCREENS.map((screen) => (
          <SettingsRow
            key={screen.id}
            dataAttributes={{ 'data-mobile-settings-row': screen.id, 'data-entry': screen.id }}
            label={t(screen.title)}
            sub={t(screen.subtitle)}
            onClick={() => openScreen(screen)}
          />
        ))}
      </SettingsGroup>
      {capabilities.showDesktopOverrideToggle && (
        <div className="settings-notice" data-mobile-desktop-override-card="">
          <p>{t('Нужны все настройки — модели, сейф, компьютеры, импорт?')}</p>
          <Button data-mobile-desktop-override-btn="" onClick={() => setOverride('desktop')}>
            {t('Показать полную версию (Desktop)')}
          </Button>
        </div>
      )}
      <Screen name="VersionCard" />
    </>
  );
}
