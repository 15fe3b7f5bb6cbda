/*
 * Builds the settings page for devices and decides which layout and which connection controls it
 * gets. The device profile and the engine's status yield three facts: phone layout, cloud host and
 * desktop app. From these come the default tab and the setup block, which goes unchanged into
 * either the phone screen or the tabs. The page also holds the remote access state, because the
 * reach panel fills it and the pairing code card reads it. Device actions are shared in the same
 * way, and their step-up dialog is rendered beside the layouts.
 */
import { ChevronDown, Server } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { reveal } from '../../shell/kit/reveal';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PasskeyStepUpModal } from '../passkeys/PasskeyStepUpModal';
import type { CompanionState } from './companion';
import { DesktopReachPanel } from './DesktopReachPanel';
import { DevicesTabs } from './DevicesTabs';
import { defaultDevicesTab } from './deviceRules';
import { NewDeviceCardSlot } from './NewDeviceCard';
import { PairingCodeCard } from './PairingCodeCard';
import { PhoneDevicesScreen } from './PhoneDevicesScreen';
import { DevicesFooter, SessionList } from './SessionList';
import { useDeviceActions } from './useDeviceActions';
import { useEngineCompanion } from './useEngineCompanion';
import './devices.css';

function OwnServerCard() {
  const { t } = useI18n();
  return (
    <section className="surface-card settings-card devices-r17__server" data-devices-server-r17="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Свой сервер')}</span>
        <Server aria-hidden="true" />
        <h3>{t('Tolva на своём сервере или Mac mini')}</h3>
      </header>
      <p>
        {t(
          'Запустите Tolva на своём компьютере или сервере и откройте его адрес в браузере — вход тем же QR с телефона. Данные остаются на вашем железе.',
        )}
      </p>
      <ol>
        <li>{t('Установите Tolva.app на Mac или Tolva Engine на сервер.')}</li>
        <li>{t('Откройте доступ: Tailscale, свой домен с HTTPS или та же сеть Wi-Fi.')}</li>
        <li>{t('Откройте адрес сервера на телефоне и войдите по QR со вкладки «Телефон».')}</li>
      </ol>
    </section>
  );
}

interface RemoteAccessSectionProps {
  isOpen: boolean;
  onToggle: (isOpen: boolean) => void;
  children: ReactNode;
}

/**
 * The collapsible settings for remote access. The children stay mounted while hidden, because
 * they load the state that the pairing code card needs.
 */
function RemoteAccessSection({ isOpen, onToggle, children }: RemoteAccessSectionProps) {
  const { t } = useI18n();
  // The ref changes from undefined to reveal on opening, so React calls reveal with the element
  // each time the section opens. Later renders pass the same function and do not call it again.
  return (
    <div>
      <button
        type="button"
        className="devices__disclosure"
        aria-expanded={isOpen}
        onClick={() => onToggle(!isOpen)}
      >
        {t('Доступ к этому компьютеру: Wi‑Fi, Tailscale, телефоны')}
        <ChevronDown aria-hidden="true" />
      </button>
      <div ref={isOpen ? reveal : undefined} className="devices-r17__panel" hidden={!isOpen}>
        {children}
      </div>
    </div>
  );
}

/**
 * The limit is inclusive: a width of 760 counts as narrow, 761 does not.
 */
const PHONE_WIDTH = 760;

/** The settings page for connecting devices and for the signed-in devices. */
export function DevicesSettings() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { kind, viewportWidth, capabilities } = useDeviceProfile();
  const actions = useDeviceActions();
  const status = useStore(engine, (state) => state.surfaceStatus);
  const count = useStore(engine, (state) => state.devices.length);

  // Only the presence of a status matters to the effect below. Depending on the status itself
  // would run the effect again on each update, and a refresh that leaves it null does not start
  // another one.
  const hasStatus = status !== null;
  useEffect(() => {
    if (!hasStatus) void engine.refreshSurfaceStatus();
  }, [engine, hasStatus]);
  // An effect may return only a cleanup function or nothing, so void drops whatever loadSection
  // returns.
  useEffect(() => void engine.loadSection('devices'), [engine]);

  const isDesktopApp = kind === 'desktop-app';
  const isNarrow = viewportWidth <= PHONE_WIDTH;
  // The desktop app keeps the wide layout even in a small window. At a width of 700 a browser gets
  // the phone layout and the desktop app does not; at 1000 a browser gets it only through its
  // layout capability.
  const phone = (isNarrow || capabilities.settingsLayout === 'mobile-compact-5') && !isDesktopApp;
  // The host check answers at once, while the status is null until it has loaded, so this value
  // can turn from false to true after the first render.
  const isCloud = onCloudHost() || status?.config?.host579d?.isCloudHost === true;
  const target = isCloud ? 'cloud' : 'mac';
  const defaultTab = defaultDevicesTab({ phone, cloud: isCloud, desktopApp: isDesktopApp });

  const companion = useEngineCompanion(isDesktopApp);
  // Null until the state has been loaded. It lives here rather than in the panel because the
  // pairing code card, a sibling of the panel, needs it too.
  const [state, setState] = useState<CompanionState | null>(null);
  const [isAccessOpen, setAccessOpen] = useState(false);
  // Keeps one object until the engine or the language function changes, so a hook that receives it
  // can list it as a dependency without running on each render.
  const pairingApi = useMemo(
    () => ({
      create: () =>
        createPairing(engine.api, { label: t('Tolva · Телефон'), ttlMs: PAIRING_CODE_TTL_MS }),
      cancel: (codeId: string) => cancelPairing(engine.api, codeId),
    }),
    [engine, t],
  );
  // Used in at most one place below. Two mounted copies would each run their own action on the
  // same state.
  const remoteAccessPanel = (
    <DesktopReachPanel
      bridge={companion}
      remoteAccess={{ state, setState }}
      notify={engine.setNotice}
      pairingApi={pairingApi}
    />
  );
  // With a companion, the pairing code card comes first and can open the collapsed access section.
  // Without one, the desktop app shows the panel directly and the card gets no remote access. In
  // that case an undefined companion lets the panel look for its default bridge, while null leaves
  // the panel empty. Outside the desktop app only the card remains.
  const hostSetup = companion ? (
    <>
      <PairingCodeCard remoteAccess={{ state, onOpenSettings: () => setAccessOpen(true) }} />
      <RemoteAccessSection isOpen={isAccessOpen} onToggle={setAccessOpen}>
        {remoteAccessPanel}
      </RemoteAccessSection>
    </>
  ) : (
    <>
      {isDesktopApp && remoteAccessPanel}
      <PairingCodeCard />
    </>
  );
  // The step-up dialog stands outside both layouts, so a change of width that swaps the layout
  // does not unmount it.
  return (
    <div
      className={phone ? 'devices-468 devices-r13-wrap' : 'settings-stack devices-468'}
      role="tabpanel"
      aria-label={t('Устройства')}
      data-devices-r17={phone ? undefined : ''}
    >
      <NewDeviceCardSlot slot="settings" priority={2} />
      {phone ? (
        <PhoneDevicesScreen
          deviceBusy={actions.busy}
          error={actions.error}
          onRevoke={actions.disconnect}
          hostSetup={hostSetup}
          computers={<Screen name="ConnectedMacsSection" props={{ compact: true }} />}
          tabsR17={{ target, defaultTab, server: <OwnServerCard /> }}
          footer={
            <footer className="devices-r13__footer">
              <DevicesFooter actions={actions} />
            </footer>
          }
        />
      ) : (
        <DevicesTabs
          target={target}
          defaultTab={defaultTab}
          phone={hostSetup}
          computer={<Screen name="ConnectedMacsSection" />}
          server={<OwnServerCard />}
          afterTabs={<Screen name="PasskeysPanel" />}
          sessions={<SessionList actions={actions} />}
          sessionCount={count}
        />
      )}
      {actions.stepUp && <PasskeyStepUpModal {...actions.stepUp} />}
    </div>
  );
}
