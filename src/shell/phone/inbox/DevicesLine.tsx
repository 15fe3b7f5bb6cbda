/*
 * Renders a button that shows how many devices are online out of the whole list and opens the
 * device settings when pressed. The counts are worked out anew on each render against the current
 * time; no timer here refreshes them as devices age.
 */
import { Monitor } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { countOnlineDevices } from './onlineDevices';

export function DevicesLine() {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const devices = useStore(engine, (state) => state.devices);
  const { online, total } = countOnlineDevices(devices);
  return (
    <button
      type="button"
      className="mobile-inbox-w1__devices"
      data-mobile-devices-line=""
      onClick={() => callbacks.onOpenSettings('devices')}
    >
      <Monitor aria-hidden="true" />
      <span>
        {total === 0
          ? t('Устройства не подключены')
          : t('Устройств в сети: {value0} из {value1}', { value0: online, value1: total })}
      </span>
      <strong>{t('QR / Устройства')}</strong>
    </button>
  );
}
