/*
 * Drives the computer's side of a QR sign-in as a state machine. `start` gets a ticket and moves
 * to `showing`, which makes an effect poll until the phone approves, the deadline passes or
 * requests keep failing. An approval is final only after `onConnected` confirms the session.
 * Leaving `showing` for any reason runs the effect's cleanup, which stops the timer and aborts an
 * open request.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { lastSignInMethod } from '../session/lastSignInMethod';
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
  /** `isOffline`: the engine no longer responds. */
  | { kind: 'error'; isOffline: boolean };

const failed: QrSignInState = { kind: 'error', isOffline: false };

/**
 * Polls until the phone has approved the sign-in or it has failed. Returns a function that stops
 * it.
 */
function pollForApproval(
  { id, deadline }: { id: string; deadline: number },
  onEnd: (end: QrSignInState) => void,
): () => void {
  const controller = new AbortController();
  let failures = 0;
  let isPolling = false;
  // Stops before reporting, so no later tick can report a second end. `stop` is defined below, but
  // `end` first runs from the timer, when it exists.
  const end = (state: QrSignInState) => {
    stop();
    onEnd(state);
  };
  // A `pending` answer resets the count, so only errors in a row add up. After the third, the next
  // tick ends polling.
  const handleResponse = (answer: QrPoll) => {
    if (answer === 'error') failures += 1;
    else if (answer === 'pending') failures = 0;
    else end({ kind: answer === 'not_available' ? 'unavailable' : answer });
  };
  const timer = setInterval(async () => {
    // Checked on every tick, even while a request is open, so a slow request cannot hold up the
    // deadline.
    const step = cloudQrPollStep(Date.now(), deadline, failures);
    if (step === 'expired') return end({ kind: 'expired' });
    if (step === 'failed') return end({ kind: 'error', isOffline: true });
    if (isPolling) return;
    isPolling = true;
    const answer = await pollCloudQr(id, controller.signal);
    isPolling = false;
    // An aborted request may still return an answer, which must not change the state any more.
    if (!controller.signal.aborted) handleResponse(answer);
  }, QR_SIGNIN_POLL_MS);
  const stop = () => {
    clearInterval(timer);
    controller.abort();
  };
  return stop;
}

export function useQrSignIn(onConnected: () => Promise<boolean>) {
  const [state, setState] = useState<QrSignInState>({ kind: 'idle' });
  const isUnmounted = useRef(false);
  useEffect(() => {
    // Set again here because React's Strict Mode runs the cleanup and the effect once more on the
    // same component.
    isUnmounted.current = false;
    return () => {
      isUnmounted.current = true;
    };
  }, []);

  const finish = useEffectEvent(async (end: QrSignInState) => {
    setState(end);
    if (end.kind !== 'approved') return;
    // A rejected `onConnected` counts as not signed in, and the method is remembered only after
    // success.
    const isSignedIn = await onConnected().catch(() => false);
    if (isSignedIn) lastSignInMethod.set('qr');
    else if (!isUnmounted.current) setState(failed);
  });
  useEffect(() => (state.kind === 'showing' ? pollForApproval(state, finish) : undefined), [state]);

  const start = async () => {
    setState({ kind: 'starting' });
    const ticket = await startCloudQr();
    if (isUnmounted.current) return;
    if (ticket === 'not_available') setState({ kind: 'unavailable' });
    else if (ticket === 'error') setState(failed);
    else {
      const { id, token, expiresAt, origin } = ticket;
      // Fixed once per ticket, so that all ticks compare with the same time.
      const deadline = cloudQrDeadline(expiresAt, Date.now());
      setState({ kind: 'showing', id, token, deadline, origin });
    }
  };
  return { state, start, reset: () => setState({ kind: 'idle' }) };
}
