import { useCallback, useEffect, useRef, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { newId } from '../../engine/client/headers';
import { checkInvite } from '../../engine/endpoints/sharing';
import { engineErrorText } from '../../engine/errorTexts';
import { pair } from '../../engine/signIn';
import { translate } from '../../i18n/translate';
import { INVITE_CODE_RE, rememberInviteToken } from '../../shell/device/pendingInvites';
import { lastWay } from '../session/lastWay';

interface PairingStart {
  initialCode: string | null;
  /** The code of the link waits: for an engine that answers, or for a choice of the user. */
  isHeld: boolean;
  onConnected: () => Promise<boolean>;
  /** The code turned out to be that of an invitation, which now waits for the sign-in. */
  onInvite?: (() => void) | undefined;
}

/** Whoever is new here has no other code than that of their invitation. */
const isInvitation = async (code: string): Promise<boolean> =>
  INVITE_CODE_RE.test(code) &&
  checkInvite(code).then(
    () => true,
    () => false,
  );

/** Turns a one-time code into a session of this browser. */
export function usePairing({ initialCode, isHeld, onConnected, onInvite }: PairingStart) {
  const [code, setCode] = useState(initialCode ?? '');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isRunning = useRef(false);
  // The engine counts the repeats of one attempt as one.
  const attemptId = useRef(newId());

  const submit = useCallback(
    async (text: string) => {
      const typed = text.trim();
      if (!typed || isRunning.current) return;
      isRunning.current = true;
      setIsBusy(true);
      setError(null);
      try {
        // A client of its own: a refused code must not sign anything out.
        await pair(new EngineClient(), typed, attemptId.current);
        lastWay.set(null);
        window.history.replaceState(null, '', '/');
        setCode('');
        if (!(await onConnected())) {
          setError(
            translate('Код принят, но сессию не удалось прочитать. Проверьте подключение ещё раз.'),
          );
        }
      } catch (failure) {
        attemptId.current = newId();
        if (onInvite && (await isInvitation(typed))) {
          rememberInviteToken(typed.toUpperCase());
          onInvite();
        } else setError(engineErrorText(failure));
      } finally {
        isRunning.current = false;
        setIsBusy(false);
      }
    },
    [onConnected, onInvite],
  );

  const wasSubmitted = useRef(false);
  useEffect(() => {
    if (!initialCode || isHeld || wasSubmitted.current) return;
    wasSubmitted.current = true;
    void submit(initialCode);
  }, [initialCode, isHeld, submit]);

  return { code, setCode, isBusy, error, setError, submit };
}
