/*
 * Asks about newly signed-in devices, one at a time, in whichever of several places on the screen
 * has the highest priority. The outer slot picks the device from the engine's list, the inner one
 * registers its place in a shared store and checks whether it is active, and the card does the
 * confirming or disconnecting. Answers change the engine's device list and hiding changes the
 * shared store, so either way the outer slot picks again and the next device follows.
 */
import { Smartphone, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { confirmDevice, revokeDevice } from '../../engine/endpoints/devices';
import type { Device } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { canConfirmDevices } from './deviceRules';
import {
  activeNewDeviceSlot,
  dismissNewDevice,
  newDeviceSlots,
  registerSlot,
} from './newDeviceSlots';
import './NewDeviceCard.css';

interface NewDeviceCardProps {
  device: Device;
  onDismiss: () => void;
}

/** Asks the owner whether a newly signed-in device is theirs. */
export function NewDeviceCard({ device, onDismiss }: NewDeviceCardProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  const [isConfirmed, setConfirmed] = useState(false);
  // Without a pairing code, the end of the id serves as one: the id 'laptop' gives 'OP'.
  const code = device.pairingCode ?? device.id.slice(-2).toUpperCase();

  // The order matters. The card changes to its confirmed form only after the engine has accepted,
  // and before the reload, so a failed reload does not bring the question back. Once the reloaded
  // list no longer marks the device as new, the slot drops the card; the notice belongs to the
  // engine and does not depend on it.
  const confirm = () =>
    run('confirm', async () => {
      await confirmDevice(engine.api, device.id);
      setConfirmed(true);
      await engine.loadSection('devices');
      engine.setNotice(t('Устройство подтверждено'));
    });
  // Keeps no flag of its own, since the card goes away when the reloaded list lacks the device.
  const disconnect = () =>
    run('disconnect', async () => {
      await revokeDevice(engine.api, device.id);
      await engine.loadSection('devices');
      engine.setNotice(t('Устройство отключено. Данные и история сохранены.'));
    });

  // Shared by the question and the confirmed form, and not disabled during an action, so the card
  // can be hidden at any time.
  const dismiss = (
    <IconButton
      className="new-device-468__dismiss"
      label={t('Скрыть на время')}
      onClick={onDismiss}
    >
      <X />
    </IconButton>
  );
  if (isConfirmed) {
    return (
      <div className="new-device-468 is-confirmed" data-device-id={device.id} role="status">
        <strong>{t('Устройство подтверждено')}</strong>
        {dismiss}
      </div>
    );
  }
  return (
    <section className="new-device-468" data-device-id={device.id} aria-live="polite">
      <Smartphone aria-hidden="true" />
      <div className="new-device-468__words">
        <strong>
          {t('Новое устройство подключилось · код {value0} — это вы?', { value0: code })}
        </strong>
        <p>
          {t('Если это были не вы, отключите устройство сейчас. История и файлы не удаляются.')}
        </p>
        {error && <FormError>{error}</FormError>}
      </div>
      {dismiss}
      <div className="new-device-468__actions">
        <Button size="sm" disabled={running !== null} onClick={confirm}>
          {running === 'confirm' && <Spinner />}
          {t('Да, это я')}
        </Button>
        <Button size="sm" variant="danger" disabled={running !== null} onClick={disconnect}>
          {running === 'disconnect' && <Spinner />}
          {t('Отключить сейчас')}
        </Button>
      </div>
    </section>
  );
}

interface NewDeviceCardSlotProps {
  slot: string;
  priority: number;
}

/** A place for the card. It shows one new device at a time. */
export function NewDeviceCardSlot(place: NewDeviceCardSlotProps) {
  const { engine } = useWorkspace();
  const canConfirm = useStore(engine, ({ devices }) => canConfirmDevices(devices));
  // Read from the shared store, so hiding a device in one slot hides it in the others too.
  const dismissed = useStore(newDeviceSlots, (slots) => slots.dismissed);
  // Takes the first match in list order. With laptop and stranger both new and laptop dismissed,
  // the result is stranger.
  const device = useStore(engine, ({ devices }) =>
    devices.find(({ id, isNew }) => isNew && !dismissed.includes(id)),
  );
  // The key gives each device a fresh card. Without it, the confirmed state of one device would
  // carry over to the next.
  return canConfirm && device ? <DeviceSlot key={device.id} device={device} {...place} /> : null;
}

/** If several slots exist for a device, only the one with the highest priority shows the card. */
function DeviceSlot({ device, slot, priority }: NewDeviceCardSlotProps & { device: Device }) {
  const isActive = useStore(
    newDeviceSlots,
    (slots) => activeNewDeviceSlot(device.id, slots) === slot,
  );
  // Registers the place even while another slot is active, so this one can take over when that one
  // goes. The hook must stay above the early return, and the function that registerSlot returns is
  // the effect's cleanup.
  useEffect(() => registerSlot(device.id, { name: slot, priority }), [device.id, slot, priority]);
  if (!isActive) return null;
  return (
    <div data-new-device-slot566={slot}>
      <NewDeviceCard device={device} onDismiss={() => dismissNewDevice(device.id)} />
    </div>
  );
}
