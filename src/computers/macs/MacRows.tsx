import { useState } from 'react';
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import { useListFocus } from '../../shell/kit/useListFocus';
import { MacRow } from './MacRow';
import type { MacDevice } from './macDevice';
import { revokeMacDevice } from './macDevicesApi';

interface MacRowsProps {
  macs: MacDevice[];
  /**
   * Called after a Mac was removed. The buttons stay disabled until the returned promise
   * resolves, so that the list can reload first.
   */
  onDisconnected: (label: string) => Promise<unknown>;
}

const formatDisconnectError = (failure: unknown) =>
  translate('Не удалось отключить компьютер ({value0}). Ничего не изменено — повторите позже.', {
    value0: (failure as Error).message,
  });

/** The linked Macs with their status and a button that removes them from the account. */
export function MacRows({ macs, onDisconnected }: MacRowsProps) {
  const { running, run, error } = useAction(formatDisconnectError);
  /** The Mac whose row asks for confirmation. */
  const [confirmation, setConfirmation] = useState({ deviceId: '', isOpen: false });
  const rows = useListFocus<HTMLUListElement>(running !== null);

  const disconnect = async ({ deviceId, label }: MacDevice) => {
    const hasWorked = await run(deviceId, async () => {
      const { ok, error: code } = await revokeMacDevice(deviceId);
      setConfirmation({ deviceId, isOpen: false });
      if (!ok) throw new Error(code ?? '—');
    });
    if (hasWorked) await onDisconnected(label);
  };
  return (
    <>
      <ul ref={rows} className="rows" tabIndex={-1}>
        {macs.map((mac) => (
          <MacRow
            key={mac.deviceId}
            mac={mac}
            isConfirming={confirmation.deviceId === mac.deviceId ? confirmation.isOpen : null}
            isBusy={running !== null}
            isRunning={running === mac.deviceId}
            onAsk={(isOpen) => setConfirmation({ deviceId: mac.deviceId, isOpen })}
            onDisconnect={disconnect}
          />
        ))}
      </ul>
      {error && <p role="alert">{error}</p>}
    </>
  );
}
