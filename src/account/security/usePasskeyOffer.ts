import { useEffect, useState } from 'react';
import { hasFullAccess } from '../../engine/session';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { awaitsConfirmation } from '../devices/deviceRules';
import { passkeyFailureCode } from '../passkeys/askPasskeys';
import { listPasskeys } from '../passkeys/listPasskeys';
import { passkeySupportHere } from '../passkeys/passkeySupport';
import { registerPasskey } from '../passkeys/registerPasskey';
import { passkeyDeviceLabel, passkeyOfferMemory, shouldOfferPasskey } from './passkeyOffer';

export type OfferPhase = 'hidden' | 'offer' | 'busy' | 'done' | 'cancelled' | 'failed';

const CALM_MS = 1200;

/** Whether a passkey is suggested now, a moment after the workspace has opened, and what follows. */
export function usePasskeyOffer(enabled: boolean) {
  const { engine } = useWorkspace();
  // At the engine's own computer nobody signs in, and a device that only chats may add none.
  const mayAdd = useStore(
    engine,
    (state) => state.session?.kind === 'session' && hasFullAccess(state),
  );
  const isNew = useStore(engine, ({ devices = [] }) => awaitsConfirmation(devices));
  const isWanted = enabled && mayAdd && !isNew;
  const [phase, setPhase] = useState<OfferPhase>('hidden');
  const [rpId, setRpId] = useState('');
  const memory = useStore(passkeyOfferMemory, (state) => state);
  // Somebody may have added one in the settings meanwhile.
  const isAnswered = phase === 'offer' && memory !== null;

  useEffect(() => {
    if (!isWanted || passkeyOfferMemory.read() !== null) return;
    let isCurrent = true;
    const look = async () => {
      const status = await listPasskeys(engine.api);
      const isOffered = shouldOfferPasskey({
        activeCount: status.items.filter(({ revokedAt }) => !revokedAt).length,
        serverSupported: status.supported,
        environmentSupported: passkeySupportHere(status.rpId).supported,
        memory: passkeyOfferMemory.read(),
      });
      if (!isCurrent || !isOffered) return;
      setRpId(status.rpId);
      setPhase('offer');
    };
    const timer = setTimeout(() => look().catch(() => {}), CALM_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, isWanted]);

  const accept = async () => {
    setPhase('busy');
    try {
      await registerPasskey(engine.api, passkeyDeviceLabel(), { rpId });
      passkeyOfferMemory.set('enabled');
      setPhase('done');
    } catch (failure) {
      passkeyOfferMemory.set('dismissed');
      setPhase(passkeyFailureCode(failure) === 'passkey_cancelled' ? 'cancelled' : 'failed');
    }
  };
  const hide = () => setPhase('hidden');
  const refuse = () => {
    passkeyOfferMemory.set('dismissed');
    hide();
  };
  return { phase: isWanted && !isAnswered ? phase : 'hidden', accept, refuse, hide } as const;
}
