/*
 * Lays out the devices page for phones as a list with tabs and a detail view on top of the same
 * state. Selecting a row stores its id, which hides the list, shows the details and takes over the
 * back button of the settings; clearing the id undoes all three and returns the focus to the row.
 * The tabs are rebuilt through their key whenever the user asks for the pairing code. Both the
 * page and its session list read the devices from the engine store, while the pairing, computer
 * and footer parts are handed in by the parent.
 */
import { ChevronDown, ChevronRight, Monitor, QrCode, ScanLine, Smartphone } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import type { Device } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { useSettingsBackOverride } from '../../settings/layout/backOverride';
import { FormError } from '../../shell/kit/FormError';
import { Row } from '../../shell/kit/Row';
import { reveal } from '../../shell/kit/reveal';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ScanButton } from '../qr/ScanButton';
import { AnotherPhoneCard } from './AnotherPhoneCard';
import { DeviceDetail, OnlineDot } from './DeviceDetail';
import { type DevicesTabId, DevicesTabs } from './DevicesTabs';
import { deviceKind } from './deviceKind';
import { deviceStatusLine } from './deviceRules';
import './devices.css';

interface PhoneDevicesScreenProps {
  /**
   * Any value other than null marks the open details as busy, whichever device it refers to.
   */
  deviceBusy: string | null;
  error: string | null;
  /** Signs out a device. Never rejects: after a failure the message is in `error`. */
  onRevoke: (device: Device) => Promise<unknown>;
  /** The controls that connect another phone. */
  hostSetup: ReactNode;
  /**
   * Shown at the end of the sessions tab; `computers` goes below the scan card on the computer
   * tab.
   */
  footer: ReactNode;
  computers: ReactNode;
  tabsR17: { target: 'cloud' | 'mac'; defaultTab: DevicesTabId; server: ReactNode };
}

/**
 * The devices page on phones: rows that open the details of a device, and the QR scanner for
 * computers.
 */
export function PhoneDevicesScreen({
  deviceBusy,
  error,
  onRevoke,
  hostSetup,
  footer,
  computers,
  tabsR17,
}: PhoneDevicesScreenProps) {
  const { engine } = useWorkspace();
  const devices = useStore(engine, (state) => state.devices);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Looked up in the store on every render, so the details follow changes to the device and become
  // undefined once it leaves the list.
  const selected = devices.find(({ id }) => id === selectedId);
  // The selected device may have been signed out from another one.
  if (selectedId !== null && !selected) setSelectedId(null);

  /** Each click remounts the tabs, which then show the pairing code. */
  const [codeRequests, setCodeRequests] = useState(0);
  // Stays true after the first request. Going from 0 to 1 changes the key of the tabs, which mount
  // anew on the phone tab with the setup open; if the user folds it and asks again, 2 does the
  // same once more.
  const wantsCode = codeRequests > 0;

  // Memoized on the label and not on the device, so a refreshed list with new objects but the same
  // name does not register the back button again. Null gives the button back to the settings.
  const title = selected?.label;
  useSettingsBackOverride(
    useMemo(
      () => (title === undefined ? null : { title, onBack: () => setSelectedId(null) }),
      [title],
    ),
  );

  // The element that had the focus when a device was opened, normally its row.
  const row = useRef<HTMLElement | null>(null);
  const select = (id: string) => {
    row.current = document.activeElement as HTMLElement | null;
    setSelectedId(id);
  };
  // Runs after the list is visible again, which matters because a hidden element cannot take the
  // focus. On the first render the ref is still null and nothing happens.
  useEffect(() => {
    if (selectedId === null) row.current?.focus();
  }, [selectedId]);

  return (
    <>
      {selected && (
        <>
          <DeviceDetail
            device={selected}
            busy={deviceBusy !== null}
            onRevoke={async () => {
              // If this fails, the list of devices shows the error.
              await onRevoke(selected);
              // Reached after a failure too, because `onRevoke` does not reject. The id is cleared
              // either way, and the sessions tab shows the message.
              setSelectedId(null);
            }}
          />
          {error && <FormError>{error}</FormError>}
        </>
      )}
      {/* Stays mounted to keep its state while a device is open. */}
      <div
        className="settings-stack devices-r13"
        data-devices-r13=""
        data-devices-r17=""
        hidden={selected !== undefined}
      >
        <AnotherPhoneCard onGetCode={() => setCodeRequests(codeRequests + 1)} />
        <DevicesTabs
          key={codeRequests}
          {...tabsR17}
          defaultTab={wantsCode ? 'phone' : tabsR17.defaultTab}
          computer={
            <>
              <ScanCard />
              {computers}
            </>
          }
          phone={
            <HostSetup isCloud={tabsR17.target === 'cloud'} isRequested={wantsCode}>
              {hostSetup}
            </HostSetup>
          }
          sessions={
            <>
              <SessionRows isCloud={tabsR17.target === 'cloud'} onSelect={select} />
              {error && <FormError>{error}</FormError>}
              {footer}
            </>
          }
          sessionCount={devices.length}
        />
      </div>
    </>
  );
}

/**
 * Leads to the scanner for signing in a computer: that computer shows the QR code and this phone
 * reads it.
 */
function ScanCard() {
  const { t } = useI18n();
  return (
    <section className="surface-card settings-card devices-r13__qr" data-devices-qr-card-r13="">
      <header className="settings-card__head">
        <QrCode aria-hidden="true" />
        <h3>{t('Авторизовать свой компьютер')}</h3>
      </header>
      <p data-devices-qr-hint-r13="">
        {t('На компьютере выберите «Войти с телефона (QR)» и наведите камеру на QR-код')}
      </p>
      <ScanButton variant="primary" data-devices-scan-r13="">
        <ScanLine aria-hidden="true" />
        {t('Авторизовать свой компьютер')}
      </ScanButton>
    </section>
  );
}

interface HostSetupProps {
  isCloud: boolean;
  /** The user has just asked for the pairing code. */
  isRequested: boolean;
  /**
   * Mounted only while the section is open, so folding it discards any state these controls keep
   * inside themselves.
   */
  children: ReactNode;
}

/**
 * A foldable section around the pairing controls. When it was requested, `reveal` receives the
 * element as a ref on mounting, so it acts once per request and not on every render.
 */
function HostSetup({ isCloud, isRequested, children }: HostSetupProps) {
  const { t } = useI18n();
  // The prop sets only the initial value. A later request still opens the section because the
  // changed key on the tabs mounts this component afresh.
  const [isOpen, setOpen] = useState(isRequested);
  return (
    <div
      ref={isRequested ? reveal : undefined}
      className="devices-r13__host"
      data-devices-host-r13={isOpen ? 'open' : 'closed'}
    >
      <button
        type="button"
        className="devices__disclosure"
        aria-expanded={isOpen}
        data-devices-host-toggle-r13=""
        onClick={() => setOpen(!isOpen)}
      >
        {isCloud
          ? t('Подключить другой телефон к этому облаку')
          : t('Подключить другой телефон к этому Tolva')}
        <ChevronDown aria-hidden="true" />
      </button>
      {isOpen && (
        <div className="devices-r17__panel" data-devices-host-body-r13="">
          {children}
        </div>
      )}
    </div>
  );
}

interface SessionRowsProps {
  isCloud: boolean;
  onSelect: (id: string) => void;
}

/**
 * Shows exactly one of three things below the heading: the loading error, a hint that there are no
 * sessions, or the rows.
 */
function SessionRows({ isCloud, onSelect }: SessionRowsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const devices = useStore(engine, (state) => state.devices);
  // An error takes precedence over the list, so rows from an earlier load are not shown beside it.
  const failure = useStore(engine, (state) => state.sectionErrors.devices);
  return (
    <section className="devices-r13__list-wrap" aria-labelledby="devices-r13-title">
      <h3 id="devices-r13-title" data-devices-sessions-title-r16="">
        {t('Активные сессии входа')}
      </h3>
      <p data-devices-sessions-hint-r16="">
        {isCloud
          ? t(
              'Браузеры и телефоны, на которых выполнен вход в ваш облачный аккаунт. Это не компьютеры для управления экраном — они ниже, в «Подключённых компьютерах».',
            )
          : t(
              'Браузеры и телефоны, на которых выполнен вход в этот Tolva. Компьютеры для управления экраном — на вкладке «Компьютер».',
            )}
      </p>
      {failure && <p role="alert">{failure}</p>}
      {!failure && devices.length === 0 && (
        <p>{t('Сессии входа появятся здесь после входа из другого браузера или телефона.')}</p>
      )}
      {!failure && devices.length > 0 && (
        <div className="settings-card rows" data-devices-list-r13="">
          {devices.map((device) => (
            <Row
              key={device.id}
              className="settings-r13__row devices-r13__row"
              data-device-row-r13={device.id}
              press={{ onClick: () => onSelect(device.id) }}
              mark={
                <>
                  <OnlineDot device={device} />
                  {deviceKind(device) === 'phone' ? (
                    <Smartphone aria-hidden="true" />
                  ) : (
                    <Monitor aria-hidden="true" />
                  )}
                </>
              }
              title={<strong>{device.label}</strong>}
              note={deviceStatusLine(device)}
              end={<ChevronRight aria-hidden="true" />}
            />
          ))}
        </div>
      )}
    </section>
  );
}
