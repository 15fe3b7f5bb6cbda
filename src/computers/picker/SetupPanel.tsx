/*
 * Shows what a place still lacks and the buttons that help to set it up. The outer panel scrolls
 * itself into view, names itself for screen readers and hands over to one of three bodies, picked
 * by the place id. The bodies change nothing themselves: they lead to the settings or show the
 * recheck button, both of which the parent supplies through the setup actions.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { browserLabelForHost } from '../../engine/computersOverview';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { useI18n } from '../../i18n/I18nProvider';
import { detectPlatform } from '../../shell/device/installer';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Button } from '../../shell/kit/Button';
import { MacPermissionsHelper } from '../browserSettings/MacPermissionsHelper';
import type { SettingsAnchor } from './settingsAnchor';
import type { WorkPlaceId, WorkPlaces } from './workPlaces';

export interface SetupActions {
  /**
   * When this is absent, the bodies leave out their settings buttons and keep the recheck button.
   * The anchor names the part of the settings to land on; without one the settings just open.
   */
  openSettings?: (anchor?: SettingsAnchor) => void;
  isCloudOffered: boolean;
  /** The button that checks again whether the place is ready. */
  recheck: ReactNode;
}

interface SetupPanelProps {
  id: WorkPlaceId;
  places: WorkPlaces;
  setup: SetupActions;
}

/** Explains what is missing before the bot can work in a place, with buttons to set it up. */
export function SetupPanel({ id, places, setup }: SetupPanelProps) {
  const { t } = useI18n();
  const panel = useRef<HTMLFieldSetElement>(null);
  // The initializer function runs once per mount, so the platform is not detected again on each
  // render.
  const [isOnMac] = useState(() => detectPlatform().startsWith('mac'));
  useEffect(() => {
    // Runs once after mounting. With 'nearest' the page moves no further than needed, and not at
    // all when the panel is already in view.
    panel.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  // Holds names for two places only; for any other id the aria-label below falls back to the
  // browser label of this host.
  const names: Partial<Record<WorkPlaceId, string>> = {
    local:
      isOnMac || places.isMacOnline
        ? t('Нужны права macOS (Универсальный доступ и Запись экрана)')
        : t('Этот компьютер'),
    cloud: t('Облачный компьютер'),
  };
  // The browser body is the default branch: an id that is neither 'local' nor 'cloud' ends up
  // there.
  const Body = id === 'local' ? LocalSetup : id === 'cloud' ? CloudSetup : BrowserSetup;
  return (
    <fieldset
      ref={panel}
      className="surface-setup"
      aria-label={names[id] ?? browserLabelForHost().label}
    >
      <Body places={places} setup={setup} />
    </fieldset>
  );
}

type BodyProps = Omit<SetupPanelProps, 'id'>;

/**
 * The notice, if there is one, stands above either branch. The macOS helper needs both missing
 * permissions and a device that allows the local place without an online host; otherwise the
 * readiness label explains the state. The recheck button goes into the helper in the first case
 * and into the button row in the second, so it appears once.
 */
function LocalSetup({ places: { notice, needsPermissions, readiness }, setup }: BodyProps) {
  const { t } = useI18n();
  const { capabilities } = useDeviceProfile();
  // With the desktop bridge present the page already runs in the app, so the advice to open the
  // app is left out.
  const isInApp = hasDesktopBridge();
  return (
    <>
      {notice && (
        <div role="status">
          <strong>{notice.actionTitle ?? t('Этот компьютер не подключён')}</strong>
          {notice.actionDetail && <p>{notice.actionDetail}</p>}
        </div>
      )}
      {needsPermissions && capabilities.allowLocalSurfaceWithoutOnlineHost ? (
        <MacPermissionsHelper recheck={setup.recheck} />
      ) : (
        <>
          <p>{readiness.local.label}</p>
          {!isInApp && (
            <p>
              {t('Откройте это рабочее пространство в приложении Tolva: оно покажет боту экран.')}
            </p>
          )}
          <div className="surface-setup__buttons">{setup.recheck}</div>
        </>
      )}
    </>
  );
}

function CloudSetup({ setup }: BodyProps) {
  const { t } = useI18n();
  const { capabilities } = useDeviceProfile();
  // Each settings button depends on this callback and on a condition of its own: the cloud offer
  // for the first, the device's SSH administration for the second. If both fail, only the recheck
  // button remains.
  const open = setup.openSettings;
  return (
    <>
      <p>
        {t(
          'Облачный компьютер — отдельный рабочий стол в Tolva Cloud или на вашем сервере. Подключите его облачным доступом Tolva или ключом провайдера — здесь ничего не покупается.',
        )}
      </p>
      <div className="surface-setup__buttons">
        {open && setup.isCloudOffered && (
          <Button variant="primary" size="sm" onClick={() => open('tolva-cloud')}>
            {t('Подключить Tolva Cloud / облачный компьютер')}
          </Button>
        )}
        {open && capabilities.showVpsSshAdmin && (
          <Button size="sm" onClick={() => open('byo-vps')}>
            {t('Добавить свой сервер (VPS / SSH)')}
          </Button>
        )}
        {setup.recheck}
      </div>
    </>
  );
}

function BrowserSetup({ places: { hasNoBrowser, readiness }, setup }: BodyProps) {
  const { t } = useI18n();
  // The button below calls this inside an arrow function, so that the click event is not passed on
  // as an anchor.
  const open = setup.openSettings;
  const isCloud = browserLabelForHost().cloud === true;
  // Used only when the browser is known to be missing. In other states, such as a check that has
  // not finished, the readiness label is shown and there is no setup button.
  const missing = isCloud
    ? t(
        'Облачный браузер ещё не установлен на вашем Tolva Node. После установки бот сможет открывать сайты и искать в изолированном Chrome.',
      )
    : t(
        'Встроенный браузер ещё не установлен на этом компьютере. После установки бот сможет открывать сайты и искать в Chrome.',
      );
  return (
    <>
      <p>{hasNoBrowser ? missing : readiness.browser.label}</p>
      <div className="surface-setup__buttons">
        {hasNoBrowser && open && (
          <Button variant="primary" size="sm" onClick={() => open()}>
            {isCloud ? t('Настроить облачный браузер') : t('Настроить браузер')}
          </Button>
        )}
        {setup.recheck}
      </div>
    </>
  );
}
