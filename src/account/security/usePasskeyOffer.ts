/*
 * Runs the passkey offer as a small state machine. An effect waits, loads the passkeys and moves
 * the phase from hidden to offer; the returned actions move it on and record the answer in
 * `passkeyOfferMemory`. That memory is shared with the security settings, so an answer given there
 * also ends an open offer here.
 */
import { useEffect, useState } from 'react';
import { hasFullAccess } from '../../engine/session';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { needsConfirmation } from '../devices/deviceRules';
import { getPasskeyErrorCode } from '../passkeys/callPasskeyApi';
import { listPasskeys, type PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeySupportHere } from '../passkeys/passkeySupport';
import { registerPasskey } from '../passkeys/registerPasskey';
import { passkeyDeviceLabel, passkeyOfferMemory, shouldOfferPasskey } from './passkeyOfferRules';

export type OfferPhase = 'hidden' | 'offer' | 'busy' | 'done' | 'cancelled' | 'failed';

const OFFER_DELAY_MS = 1200;

/**
 * Decides shortly after the workspace has opened whether to offer a passkey, and handles the
 * user's response.
 */
export function usePasskeyOffer(enabled: boolean) {
  const { engine } = useWorkspace();
  // On the engine's own computer no sign-in is needed, and devices that may only chat cannot add
  // a passkey.
  const canAdd = useStore(
    engine,
    (state) => state.session?.kind === 'session' && hasFullAccess(state),
  );
  // The default covers a state whose devices are still undefined.
  const isUnconfirmed = useStore(engine, ({ devices = [] }) => needsConfirmation(devices));
  const isWanted = enabled && canAdd && !isUnconfirmed;
  const [phase, setPhase] = useState<OfferPhase>('hidden');
  const [status, setStatus] = useState<PasskeyStatus | null>(null);
  const memory = useStore(passkeyOfferMemory, (state) => state);
  // The user may have added a passkey in the settings meanwhile.
  const isAnswered = phase === 'offer' && memory !== null;

  useEffect(() => {
    // A remembered answer ends the matter before any request is sent.
    if (!isWanted || passkeyOfferMemory.read() !== null) return;
    let isCurrent = true;
    const checkPasskeys = async () => {
      const answer = await listPasskeys(engine.api);
      // Revoked passkeys do not count: an account with two passkeys, both revoked, has an
      // `activeCount` of 0 and can get the offer.
      const isOffered = shouldOfferPasskey({
        activeCount: answer.items.filter(({ revokedAt }) => !revokedAt).length,
        serverSupported: answer.supported,
        environmentSupported: passkeySupportHere(answer.rpId).supported,
        memory: passkeyOfferMemory.read(),
      });
      // The effect may have been cleaned up while the list was loading; clearing the timer cannot
      // stop a request already under way.
      if (!isCurrent || !isOffered) return;
      setStatus(answer);
      setPhase('offer');
    };
    // A failed check leaves the offer hidden without a message. It is not repeated until the
    // engine or `isWanted` changes.
    const timer = setTimeout(() => checkPasskeys().catch(() => {}), OFFER_DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, isWanted]);

  /** `code` is the authenticator code, if the account has an authenticator app. */
  const add = async (code?: string) => {
    // A failure rejects to the caller and leaves phase and memory alone, so a caller other than
    // `accept` has to handle it.
    await registerPasskey(engine.api, passkeyDeviceLabel(), { rpId: status?.rpId, code });
    passkeyOfferMemory.set('enabled');
    setPhase('done');
  };
  const accept = async () => {
    setPhase('busy');
    try {
      await add();
    } catch (failure) {
      // Cancelling and failing count as an answer too, so the offer does not return by itself. The
      // outcome still shows, because a remembered answer hides only the phase `offer`.
      passkeyOfferMemory.set('dismissed');
      setPhase(getPasskeyErrorCode(failure) === 'passkey_cancelled' ? 'cancelled' : 'failed');
    }
  };
  const hide = () => setPhase('hidden');
  const refuse = () => {
    passkeyOfferMemory.set('dismissed');
    hide();
  };
  // The phase is hidden here rather than reset, so it takes effect in the same render in which
  // `isWanted` turns false.
  return {
    phase: isWanted && !isAnswered ? phase : 'hidden',
    recovery: status?.recovery2fa,
    add,
    accept,
    refuse,
    hide,
  } as const;
}
