import { useEffect, useState } from 'react';
import { hasFullAccess } from '../../engine/session';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { awaitsConfirmation } from '../devices/deviceRules';
import { passkeyFailureCode } from '../passkeys/askPasskeys';
import { listPasskeys, type PasskeyStatus } from '../passkeys/listPasskeys';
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
  const [status, setStatus] = useState<PasskeyStatus | null>(null);
  const memory = useStore(passkeyOfferMemory, (state) => state);
  // Somebody may have added one in the settings meanwhile.
  const isAnswered = phase === 'offer' && memory !== null;

  useEffect(() => {
    if (!isWanted || passkeyOfferMemory.read() !== null) return;
    let isCurrent = true;
    const look = async () => {
      const answer = await listPasskeys(engine.api);
      const isOffered = shouldOfferPasskey({
        activeCount: answer.items.filter(({ revokedAt }) => !revokedAt).length,
        serverSupported: answer.supported,
        environmentSupported: passkeySupportHere(answer.rpId).supported,
        memory: passkeyOfferMemory.read(),
      });
      if (!isCurrent || !isOffered) return;
      setStatus(answer);
      setPhase('offer');
    };
    const timer = setTimeout(() => look().catch(() => {}), CALM_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, isWanted]);

  /** `code` is the one of the authenticator app, where there is one. */
  const add = async (code?: string) => {
    await registerPasskey(engine.api, passkeyDeviceLabel(), { rpId: status?.rpId, code });
    passkeyOfferMemory.set('enabled');
    setPhase('done');
  };
  const accept = async () => {
    setPhase('busy');
    try {
      await add();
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
  return {
    phase: isWanted && !isAnswered ? phase : 'hidden',
    recovery: status?.recovery2fa,
    add,
    accept,
    refuse,
    hide,
  } as const;
}
