import { useEffect, useState } from 'react';
import { EngineError } from '../../../engine/errors';
import { translate } from '../../../i18n/translate';
import { useAction } from '../../../shell/kit/useAction';
import type { ComputerRecord } from '../../shared/computerRecord';
import { type ComputerTier, homeIpAvailable, type NetworkMode } from '../packageRecords';
import { type NetworkResult, readPackageStatus, switchNetworkExit } from '../packagesApi';

const switchFailedText = () => translate('Не удалось переключить сеть. Попробуй ещё раз.');

/** Whether the engine has rejected the switch because this type of computer does not support it. */
const isUnsupported = (failure: unknown): boolean =>
  failure instanceof EngineError &&
  (failure.status === 409 || failure.status === 422) &&
  /tier|unsupported|not_supported/i.test(failure.code ?? '');

/**
 * Returns the note about the result. The engine may have kept the previous mode instead of the
 * requested one.
 */
function formatSwitchResult(requested: NetworkMode, { mode, authUrl }: NetworkResult): string {
  if (authUrl) {
    return translate(
      'Подтверди вход в Tailscale на своём устройстве — после этого сайты будут видеть твой домашний IP.',
    );
  }
  if (mode !== requested) return switchFailedText();
  return mode === 'tailscale_exit'
    ? translate('Готово: сайты видят твой домашний IP')
    : translate('Готово: снова стандартный IP сервера');
}

/**
 * Loads and switches the IP address that websites see when a bot visits them from this computer.
 */
export function useNetworkExit({ computerId, type }: ComputerRecord) {
  const [tier, setTier] = useState<ComputerTier | null>(type === 'byo_vps' ? type : null);
  const [mode, setMode] = useState<NetworkMode | null>(null);
  const [isNotSupported, setNotSupported] = useState(false);
  const [outcome, setOutcome] = useState<{ note: string; authUrl: string | null } | null>(null);
  const { running, run, error } = useAction(switchFailedText);

  useEffect(() => {
    let isCurrent = true;
    readPackageStatus(computerId).then(
      (status) => {
        if (!isCurrent) return;
        if (status.tier) setTier(status.tier);
        // Keeps the current mode if the user has switched before the status was loaded.
        setMode((known) => known ?? status.networkMode);
      },
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [computerId]);

  const shownMode = mode ?? 'server_ip';

  async function switchTo(requested: NetworkMode): Promise<void> {
    if (requested === shownMode) return;
    await run(requested, async () => {
      setOutcome(null);
      try {
        const action = requested === 'tailscale_exit' ? 'connect' : 'disconnect';
        const result = await switchNetworkExit(computerId, action);
        setMode(result.mode);
        setOutcome({ note: formatSwitchResult(requested, result), authUrl: result.authUrl });
      } catch (failure) {
        if (!isUnsupported(failure)) throw failure;
        setNotSupported(true);
      }
    });
  }

  return {
    tier,
    mode: shownMode,
    isAvailable: homeIpAvailable({ type }, tier) && !isNotSupported,
    switching: running,
    note: error ?? outcome?.note,
    authUrl: outcome?.authUrl,
    switchTo,
  };
}
