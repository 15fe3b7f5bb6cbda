import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { lastWay } from '../session/lastWay';
import {
  cloudQrDeadline,
  cloudQrPollStep,
  pollCloudQr,
  type QrPoll,
  startCloudQr,
} from './cloudQr';

const QR_SIGNIN_POLL_MS = 2000;

export type QrSignInState =
  | { kind: 'idle' | 'starting' | 'approved' | 'expired' | 'unavailable' }
  | { kind: 'showing'; id: string; token: string; deadline: number; origin?: string }
  /** `isOffline`: the engine has stopped to answer. */
  | { kind: 'error'; isOffline: boolean };

const failed: QrSignInState = { kind: 'error', isOffline: false };

/** Asks again and again until the phone has answered. The result ends it. */
function waitForPhone(
  { id, deadline }: { id: string; deadline: number },
  onEnd: (end: QrSignInState) => void,
): () => void {
  const stopper = new AbortController();
  let failures = 0;
  let isAsking = false;
  const end = (state: QrSignInState) => {
    stop();
    onEnd(state);
  };
  const hear = (answer: QrPoll) => {
    if (answer === 'error') failures += 1;
    else if (answer === 'pending') failures = 0;
    else end({ kind: answer === 'not_available' ? 'unavailable' : answer });
  };
  const timer = setInterval(async () => {
    const step = cloudQrPollStep(Date.now(), deadline, failures);
    if (step === 'expired') return end({ kind: 'expired' });
    if (step === 'failed') return end({ kind: 'error', isOffline: true });
    if (isAsking) return;
    isAsking = true;
    const answer = await pollCloudQr(id, stopper.signal);
    isAsking = false;
    if (!stopper.signal.aborted) hear(answer);
  }, QR_SIGNIN_POLL_MS);
  const stop = () => {
    clearInterval(timer);
    stopper.abort();
  };
  return stop;
}

export function useQrSignIn(onConnected: () => Promise<boolean>) {
  const [state, setState] = useState<QrSignInState>({ kind: 'idle' });
  const isGone = useRef(false);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
    };
  }, []);

  const finish = useEffectEvent(async (end: QrSignInState) => {
    setState(end);
    if (end.kind !== 'approved') return;
    const isIn = await onConnected().catch(() => false);
    if (isIn) lastWay.set('qr');
    else if (!isGone.current) setState(failed);
  });
  useEffect(() => (state.kind === 'showing' ? waitForPhone(state, finish) : undefined), [state]);

  const start = async () => {
    setState({ kind: 'starting' });
    const ticket = await startCloudQr();
    if (isGone.current) return;
    if (ticket === 'not_available') setState({ kind: 'unavailable' });
    else if (ticket === 'error') setState(failed);
    else {
      const { id, token, expiresAt, origin } = ticket;
      const deadline = cloudQrDeadline(expiresAt, Date.now());
      setState({ kind: 'showing', id, token, deadline, origin });
    }
  };
  return { state, start, reset: () => setState({ kind: 'idle' }) };
}
