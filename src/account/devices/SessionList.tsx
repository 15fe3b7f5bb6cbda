/*
 * Shows the signed-in devices as a card with one row per device and buttons that sign out several
 * at once. The list and its load error are read from the engine store, while sign-outs go through
 * the `actions` object that the parent passes in. The card, its rows and its footer share that
 * object, so an action started in one place blocks the sign-out buttons in the others.
 */
import { Monitor, Smartphone } from 'lucide-react';
import type { Device } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { deviceKind } from './deviceKind';
import { accessText } from './deviceRules';
import type { DeviceActions } from './useDeviceActions';

/** The signed-in devices on wide screens. */
export function SessionList({ actions }: { actions: DeviceActions }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const devices = useStore(engine, (state) => state.devices);
  // An error hides both the list and the empty state, so a failed load is not mistaken for having
  // no other sessions.
  const failure = useStore(engine, (state) => state.sectionErrors.devices);
  // Serves both the refresh button and the retry after an error. The new list arrives through the
  // store subscriptions above, not through the return value.
  const load = () => engine.loadSection('devices');
  return (
    <section className="surface-card settings-card" data-sign-in-sessions-list-r17="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Браузеры и телефоны')}</span>
        <h3>{t('Активные сессии входа')}</h3>
        <RefreshButton onRefresh={load} />
      </header>
      <p>{t('Проверьте, какие устройства могут открывать ваш Tolva.')}</p>
      {failure && <UnavailableState description={failure} onRetry={load} />}
      {!failure && devices.length === 0 && (
        <EmptyState
          compact
          icon={<Smartphone />}
          title={t('Других сессий нет')}
          description={t('Подключённые браузеры и устройства появятся здесь после входа.')}
        />
      )}
      {!failure && devices.length > 0 && (
        <div className="device-list rows">
          {devices.map((device) => (
            <SessionRow key={device.id} device={device} actions={actions} />
          ))}
        </div>
      )}
      {actions.error && <FormError>{actions.error}</FormError>}
      <footer className="devices-468__footer devices-468__footer-496">
        <p>{t('Эта сессия останется активной.')}</p>
        <DevicesFooter actions={actions} />
      </footer>
    </section>
  );
}

function SessionRow({ device, actions }: { device: Device; actions: DeviceActions }) {
  const { t } = useI18n();
  const { id, label, os, browser, ip, city, lastSeenAt } = device;
  // The kind decides only which icon the row gets, for example the phone icon for the system
  // "iOS".
  const isPhone = deviceKind({ os, label }) === 'phone';
  const facts = [os, browser, ip, city].filter(Boolean).join(' · ');
  // A missing or zero time has no date to show, so the row then only says that the session is
  // active.
  const lastActivity = lastSeenAt
    ? `${t('Последняя активность')}: ${formatDateTime(lastSeenAt)}`
    : t('Сессия активна');
  return (
    <Row
      className="simple-row device-row-468"
      data-device-id={id}
      isMultiline
      mark={isPhone ? <Smartphone aria-hidden="true" /> : <Monitor aria-hidden="true" />}
      title={<strong>{label}</strong>}
      aside={
        <>
          {device.current && <Pill tone="success">{t('Это устройство')}</Pill>}
          {device.isNew && <Pill tone="warning">{t('Новое')}</Pill>}
        </>
      }
      note={facts || undefined}
      facts={`${accessText(device)} · ${lastActivity}`}
      actions={
        <Button
          size="sm"
          disabled={actions.busy !== null}
          onClick={() => actions.disconnect(device)}
        >
          {actions.busy === id && <Spinner />}
          {t('Отключить')}
        </Button>
      }
    />
  );
}

/** The buttons that sign out several devices at once. */
export function DevicesFooter({ actions }: { actions: DeviceActions }) {
  const { t } = useI18n();
  // Null means that nothing is running. Otherwise it holds "others", "all" or the id of the one
  // device being disconnected. Any value disables both buttons, but the spinner appears only on
  // the button whose own action is running.
  const { busy } = actions;
  return (
    <div className="settings-card__actions">
      <Button disabled={busy !== null} onClick={actions.disconnectOthers}>
        {busy === 'others' && <Spinner />}
        {t('Выйти на остальных устройствах')}
      </Button>
      <Button
        variant="danger"
        disabled={busy !== null}
        data-disconnect-all=""
        onClick={actions.disconnectAll}
      >
        {busy === 'all' && <Spinner />}
        {t('Выйти везде')}
      </Button>
    </div>
  );
}
