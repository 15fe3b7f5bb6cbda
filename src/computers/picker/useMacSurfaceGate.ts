import { useEffect, useState } from 'react';
import { getHostInfo } from '../../engine/computersOverview';
import { translate } from '../../i18n/translate';
import {
  getSurfaceGate,
  hostIsCloud,
  type SurfaceGate,
  setSurfaceGate,
  useConnectedMacs,
} from '../macs/macDevicesApi';

/** Explains why the engine has not applied the choice. */
interface GateProblem {
  /** The choice is saved, but takes effect only after the engine is updated. */
  needsEngineUpdate: boolean;
  text: string;
}

function describeGateProblem(
  isMac: boolean,
  needsEngineUpdate: boolean,
  value0: string,
): GateProblem {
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
  return { needsEngineUpdate, text: texts[needsEngineUpdate ? 0 : 1] ?? '' };
}

/** Controls whether the bot's tools may use a Mac of the account. Only the cloud has this gate. */
export function useMacSurfaceGate(botId: string, isShown: boolean) {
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
    /** The Mac that the place "this computer" means when the page comes from the cloud. */
    target: isOnCloud ? list?.computers.find(({ online, paused }) => online && !paused) : undefined,
    /** Allows the bot's tools to run on the Mac with this id. Null allows no Mac. */
    async setGate(deviceId: string | null): Promise<GateProblem | null> {
      const requested = deviceId ? 'mac' : 'cloud_browser';
      const { ok, pending, error } = await setSurfaceGate({ botId, surface: requested, deviceId });
      if (ok) setSurface(requested);
      return ok ? null : describeGateProblem(deviceId !== null, pending, error ?? '—');
    },
  };
}
