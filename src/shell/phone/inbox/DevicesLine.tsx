import { Monitor } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { useStore } from '../../kit/useStore';
import { countOnlineDevices } from './onlineDevices';
import { slots } from './slots';

interface DevicesLineProps {
  engine: EngineState;
  onOpenDevices: () => void;
}

export function DevicesLine({ engine, onOpenDevices }: DevicesLineProps) {
  const { t } = useI18n();
  const devices = useStore(engine, (state) => state.devices);
  const { online, total } = countOnlineDevices(devices);
  const content = (
    <>
      <Monitor aria-hidden="true" />
      <span>
        {total === 0
          ? t('Устройства не подключены')
          : t('Устройств в сети: {value0} из {value1}', { value0: online, value1: total })}
      </span>
    </>
  );
  if (!slots.hasDeviceSettings) {
    return (
      <p className="mobile-inbox-w1__devices" data-mobile-devices-line="">
        {content}
      </p>
    );
  }
  return (
    <button
      type="button"
      className="mobile-inbox-w1__devices"
      data-mobile-devices-line=""
      onClick={() => onOpenDevices()}
    >
      {content}
      <strong>{t('QR / Устройства')}</strong>
    </button>
  );
}
