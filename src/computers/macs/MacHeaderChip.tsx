import { useI18n } from '../../i18n/I18nProvider';
import { bestMac, macDeviceState, macStateText } from './macDevice';
import { type ConnectedMacsResult, useConnectedMacs } from './macDevicesApi';
import './macs.css';

/** A small label with the status of the account's Mac. */
export function MacHeaderChip({ list }: { list: ConnectedMacsResult | null }) {
  const { t } = useI18n();
  const mac = list && list.source !== 'unavailable' ? bestMac(list.computers) : null;
  if (!mac) return null;
  const state = macDeviceState(mac);
  const lag = { value0: mac.sleepDetectLagSec };
  return (
    <span
      className={`mac-r17-chip is-${state}`}
      role="status"
      data-mac-header-chip-r17={state}
      title={
        state === 'offline'
          ? t('Сон Mac обнаруживается с задержкой до {value0} сек.', lag)
          : undefined
      }
    >
      <span className={`mac-r17__dot is-${state}`} />
      {`${mac.label} · ${macStateText(state)}`}
    </span>
  );
}

/** The same label for components that have not loaded the list of Macs. */
export function AccountMacChip() {
  return <MacHeaderChip list={useConnectedMacs().list} />;
}
