import { useState } from 'react';
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import { useListFocus } from '../../shell/kit/useListFocus';
import { revokeMacDevice } from './devicesClient';
import { MacRow } from './MacRow';
import type { MacDevice } from './macDevice';

interface MacRowsProps {
  macs: MacDevice[];
  /** The list is read anew before the next thing can be done. */
  onDisconnected: (label: string) => Promise<unknown>;
}

const explain = (failure: unknown) =>
  translate('Не удалось отключить компьютер ({value0}). Ничего не изменено — повторите позже.', {
    value0: (failure as Error).message,
  });

/** The linked Macs with their state, and the way to take one off the account. */
export function MacRows({ macs, onDisconnected }: MacRowsProps) {
  const { running, run, error } = useAction(explain);
  /** Whether the Mac with this id is to be disconnected. */
  const [question, setQuestion] = useState({ deviceId: '', isOpen: false });
  const rows = useListFocus<HTMLUListElement>(running !== null);

  const disconnect = async ({ deviceId, label }: MacDevice) => {
    const hasWorked = await run(deviceId, async () => {
      const { ok, error: code } = await revokeMacDevice(deviceId);
      setQuestion({ deviceId, isOpen: false });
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
            question={question.deviceId === mac.deviceId ? question.isOpen : null}
            isBusy={running !== null}
            isRunning={running === mac.deviceId}
            onAsk={(isOpen) => setQuestion({ deviceId: mac.deviceId, isOpen })}
            onDisconnect={disconnect}
          />
        ))}
      </ul>
      {error && <p role="alert">{error}</p>}
    </>
  );
}
