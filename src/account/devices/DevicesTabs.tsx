/*
 * Lays out the ways to connect a device as tabs, under a header that names the computer being
 * connected to. One list drives both the tab buttons and their panels, and the content of each
 * panel comes in as a prop named after the tab's id. The chosen tab and the open state of the
 * session list are local to the component. Panels are hidden rather than unmounted, so what the
 * user started in one tab survives a look at another.
 */
import { ChevronDown, Cloud, type LucideIcon, Monitor, Server, Smartphone } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { engineLocation } from '../../engine/client/addresses';
import { isLoopbackHost } from '../../engine/hosts';
import { useI18n } from '../../i18n/I18nProvider';
import { detectPlatform, isMobileDevice } from '../../shell/device/installer';
import { handleTabListKey } from '../../shell/kit/tabListKeys';
import './devices.css';

export type DevicesTabId = 'phone' | 'computer' | 'server';

interface DevicesTab {
  id: DevicesTabId;
  label: string;
  /**
   * The visible text of the button. The full label serves as its accessible name and its tooltip.
   */
  shortLabel: string;
  Icon: LucideIcon;
}

/**
 * The order here is the order on screen. The labels are keys for t(), so they are translated at
 * render time and not in this list.
 */
export const DEVICES_TABS: readonly DevicesTab[] = [
  { id: 'phone', label: 'Телефон', shortLabel: 'Телефон', Icon: Smartphone },
  { id: 'computer', label: 'Компьютер', shortLabel: 'Компьютер', Icon: Monitor },
  { id: 'server', label: 'Свой сервер', shortLabel: 'Сервер', Icon: Server },
];

/**
 * The record requires one content prop for each tab id. A new id therefore does not compile until
 * callers pass its content.
 */
interface DevicesTabsProps extends Record<DevicesTabId, ReactNode> {
  /** Where this Tolva runs. */
  target: 'cloud' | 'mac';
  defaultTab: DevicesTabId;
  afterTabs?: ReactNode;
  sessions: ReactNode;
  /**
   * Stands in the button's text, so the number is visible while the list is closed.
   */
  sessionCount: number;
}

/** A tab for each kind of device that can be connected, with the sign-in sessions below. */
export function DevicesTabs({
  target,
  defaultTab,
  afterTabs,
  sessions,
  sessionCount,
  ...contents
}: DevicesTabsProps) {
  const { t } = useI18n();
  // Ties each button to its panel and keeps the ids unique if the component is mounted twice. With
  // the prefix 'x', the phone tab is 'x-phone' and its panel 'x-phone-panel'.
  const id = useId();
  // The default counts only for the first render. A later change of the prop does not move the
  // user away from the chosen tab.
  const [tab, setTab] = useState(defaultTab);
  const [areSessionsOpen, setSessionsOpen] = useState(false);
  // Only the selected tab has tabIndex 0, so the Tab key enters the list once, and movement inside
  // it is left to handleTabListKey on the list.
  return (
    <div className="devices-r17" data-devices-tabs-r17={tab}>
      <TargetHeader target={target} />
      <div
        className="devices-r17__tabs"
        role="tablist"
        aria-label={t('Что подключить')}
        onKeyDown={handleTabListKey}
      >
        {DEVICES_TABS.map(({ id: name, label, shortLabel, Icon }) => (
          <button
            key={name}
            type="button"
            role="tab"
            id={`${id}-${name}`}
            aria-controls={`${id}-${name}-panel`}
            aria-selected={name === tab}
            aria-label={t(label)}
            title={t(label)}
            tabIndex={name === tab ? 0 : -1}
            data-devices-tab-r17={name}
            onClick={() => setTab(name)}
          >
            <Icon aria-hidden="true" />
            {t(shortLabel)}
          </button>
        ))}
      </div>
      {DEVICES_TABS.map(({ id: name }) => (
        <div
          key={name}
          role="tabpanel"
          id={`${id}-${name}-panel`}
          aria-labelledby={`${id}-${name}`}
          className="devices-r17__panel"
          data-devices-panel-r17={name}
          hidden={name !== tab}
        >
          {contents[name]}
        </div>
      ))}
      {afterTabs}
      <div
        className="devices-r17__sessions"
        data-sign-in-sessions-r17={areSessionsOpen ? 'open' : 'closed'}
      >
        <button
          type="button"
          className="devices__disclosure"
          aria-expanded={areSessionsOpen}
          data-sessions-toggle-r17=""
          onClick={() => setSessionsOpen(!areSessionsOpen)}
        >
          {t('Сессии входа ({value0})', { value0: sessionCount })}
          <ChevronDown aria-hidden="true" />
        </button>
        <div className="devices-r17__panel" hidden={!areSessionsOpen}>
          {sessions}
        </div>
      </div>
    </div>
  );
}

function TargetHeader({ target }: Pick<DevicesTabsProps, 'target'>) {
  const { t } = useI18n();
  // A cloud host needs no computer name or address, so this case returns before the platform is
  // looked up.
  if (target === 'cloud') {
    return (
      <header className="devices-r17__head" data-devices-target-r17="cloud">
        <Cloud aria-hidden="true" />
        <h3 data-devices-head-r17f="cloud">{t('Подключено к Tolva')}</h3>
      </header>
    );
  }
  const computer = detectPlatform().startsWith('mac') ? t('Этот Mac') : t('Этот компьютер');
  // The check for a mobile device wins over the platform name, which then goes unused.
  const thisDevice = isMobileDevice() ? t('Это устройство') : computer;
  // If the page is opened from another device, the header shows the engine's address.
  const { hostname, origin } = engineLocation();
  // A loopback host means that the browser runs on the same machine as the engine, so a name such
  // as "this computer" is correct. Otherwise the origin is shown without its scheme but with its
  // port, if it has one.
  return (
    <header className="devices-r17__head" data-devices-target-r17="mac">
      <Monitor aria-hidden="true" />
      <div>
        <span className="eyebrow">{t('Подключаем к')}</span>
        <h3>{isLoopbackHost(hostname) ? thisDevice : origin.replace(/^https?:\/\//, '')}</h3>
      </div>
    </header>
  );
}
