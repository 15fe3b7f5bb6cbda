import { useEffect, useState } from 'react';
import { EngineError } from '../../../engine/errors';
import { translate } from '../../../i18n/translate';
import { useAction } from '../../../shell/kit/useAction';
import type { ComputerRecord } from '../../core/records';
import { type NetworkResult, readPackageStatus, switchNetworkExit } from '../packagesApi';
import { type ComputerTier, homeIpAvailable, type NetworkMode } from '../records';

const notSwitched = () => translate('Не удалось переключить сеть. Попробуй ещё раз.');

/** The engine says that this kind of computer has no other way out. */
const isRefusal = (failure: unknown): boolean =>
  failure instanceof EngineError &&
  (failure.status === 409 || failure.status === 422) &&
  /tier|unsupported|not_supported/i.test(failure.code ?? '');

/** What the answer means to the user. It may be another mode than the one that was asked for. */
function describeSwitch(wanted: NetworkMode, { mode, authUrl }: NetworkResult): string {
  if (authUrl) {
    return translate(
      'Подтверди вход в Tailscale на своём устройстве — после этого сайты будут видеть твой домашний IP.',
    );
  }
  if (mode !== wanted) return notSwitched();
  return mode === 'tailscale_exit'
    ? translate('Готово: сайты видят твой домашний IP')
    : translate('Готово: снова стандартный IP сервера');
}

/** Whose address websites see when a bot visits them from this computer. */
export function useNetworkExit({ computerId, type }: ComputerRecord) {
  const [tier, setTier] = useState<ComputerTier | null>(type === 'byo_vps' ? type : null);
  const [mode, setMode] = useState<NetworkMode | null>(null);
  const [isRefused, setRefused] = useState(false);
  const [outcome, setOutcome] = useState<{ note: string; authUrl: string | null } | null>(null);
  const { running, run, error } = useAction(notSwitched);

  useEffect(() => {
    let isCurrent = true;
    readPackageStatus(computerId).then(
      (status) => {
        if (!isCurrent) return;
        if (status.tier) setTier(status.tier);
        // The user may have been quicker.
        setMode((known) => known ?? status.networkMode);
      },
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [computerId]);

  const shownMode = mode ?? 'server_ip';

  async function switchTo(wanted: NetworkMode): Promise<void> {
    if (wanted === shownMode) return;
    await run(wanted, async () => {
      setOutcome(null);
      try {
        const action = wanted === 'tailscale_exit' ? 'connect' : 'disconnect';
        const result = await switchNetworkExit(computerId, action);
        setMode(result.mode);
        setOutcome({ note: describeSwitch(wanted, result), authUrl: result.authUrl });
      } catch (failure) {
        if (!isRefusal(failure)) throw failure;
        setRefused(true);
      }
    });
  }

  return {
    tier,
    mode: shownMode,
    isAvailable: homeIpAvailable({ type }, tier) && !isRefused,
    switching: running,
    note: error ?? outcome?.note,
    authUrl: outcome?.authUrl,
    switchTo,
  };
}
