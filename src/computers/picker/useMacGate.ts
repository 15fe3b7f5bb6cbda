import { useEffect, useState } from 'react';
import { getHostInfo } from '../../engine/computersOverview';
import { translate } from '../../i18n/translate';
import {
  getSurfaceGate,
  hostIsCloud,
  type SurfaceGate,
  setSurfaceGate,
  useConnectedMacs,
} from '../macs/devicesClient';

/** What the engine has not done, in a sentence. */
interface Left {
  /** It will, after an update. */
  pending: boolean;
  text: string;
}

function explainLeft(isMac: boolean, pending: boolean, value0: string): Left {
  const texts = isMac
    ? [
        translate('Выбор Mac заработает после обновления сервера Tolva Cloud.'),
        translate('Сервер не подтвердил выбор Mac ({value0}).', { value0 }),
      ]
    : [
        translate(
          'Блокировка инструментов Mac для этого режима заработает после обновления сервера Tolva Cloud.',
        ),
        translate('Сервер не подтвердил блокировку инструментов Mac ({value0}). Режим сохранён.', {
          value0,
        }),
      ];
  return { pending, text: texts[pending ? 0 : 1] ?? '' };
}

/** On the cloud's own page a bot may be sent to a Mac of the account, or kept away from it. */
export function useMacGate(botId: string, isShown: boolean) {
  const isOnCloud = hostIsCloud(getHostInfo());
  const { list } = useConnectedMacs(isOnCloud && isShown);
  const [surface, setSurface] = useState<SurfaceGate['surface']>(null);
  useEffect(() => {
    if (!isOnCloud || !isShown) return;
    let isCurrent = true;
    getSurfaceGate(botId).then((gate) => isCurrent && setSurface(gate.surface));
    return () => {
      isCurrent = false;
    };
  }, [botId, isOnCloud, isShown]);

  return {
    isOnCloud,
    list,
    isAtMac: surface === 'mac',
    /** The Mac that "this computer" means here. */
    target: isOnCloud ? list?.computers.find(({ online, paused }) => online && !paused) : undefined,
    /** Lets the bot's tools reach this Mac, or none. */
    async open(deviceId: string | null): Promise<Left | null> {
      const wanted = deviceId ? 'mac' : 'cloud_browser';
      const { ok, pending, error } = await setSurfaceGate({ botId, surface: wanted, deviceId });
      if (ok) setSurface(wanted);
      return ok ? null : explainLeft(deviceId !== null, pending, error ?? '—');
    },
  };
}
