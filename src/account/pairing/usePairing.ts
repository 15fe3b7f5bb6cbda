import { useCallback, useEffect, useRef, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { checkInvite } from '../../engine/endpoints/sharing';
import { engineErrorText } from '../../engine/errorTexts';
import { newUuid } from '../../engine/newUuid';
import { isOwnersPlace } from '../../engine/ownerBrowser';
import { pair } from '../../engine/signIn';
import { translate } from '../../i18n/translate';
import { INVITE_CODE_RE, rememberInviteToken } from '../../shell/device/pendingInvites';
import { lastSignInMethod } from '../session/lastSignInMethod';

interface UsePairingOptions {
  initialCode: string | null;
  /**
   * Delays the code from the link until the engine responds and the user has chosen the browser
   * or the app.
   */
  isPaused: boolean;
  onConnected: () => Promise<boolean>;
  /** Called if the code belongs to an invite, which is then saved for the sign-in. */
  onInvite?: (() => void) | undefined;
}

/** New users only have the code of their invite, so they may enter it here. */
const isInviteCode = async (code: string): Promise<boolean> =>
  INVITE_CODE_RE.test(code) &&
  checkInvite(code).then(
    () => true,
    () => false,
  );

/** Users may also paste the whole address that contains the code. */
const readTypedCode = (text: string): string => {
  const [, code = ''] = /#code=([^&\s]+)/.exec(text) ?? [];
  return code || text.trim();
};

/** Signs in this browser with a one-time code. */
export function usePairing({ initialCode, isPaused, onConnected, onInvite }: UsePairingOptions) {
  const [code, setCode] = useState(initialCode ?? '');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isRunning = useRef(false);
  // The engine counts requests with the same id as one attempt.
  const attemptId = useRef(newUuid());

  const submit = useCallback(
    async (text: string) => {
      const typed = readTypedCode(text);
      if (!typed || isRunning.current) return;
      isRunning.current = true;
      setIsBusy(true);
      setError(null);
      try {
        // A separate client: a rejected code must not sign out the current session.
        await pair(new EngineClient(), typed, attemptId.current);
        lastSignInMethod.set(null);
        window.history.replaceState(null, '', '/');
        setCode('');
        if (!(await onConnected())) {
          setError(
            translate('Код принят, но сессию не удалось прочитать. Проверьте подключение ещё раз.'),
          );
        }
      } catch (failure) {
        attemptId.current = newUuid();
        if (onInvite && (await isInviteCode(typed))) {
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
    if (!initialCode || isPaused || wasSubmitted.current) return;
    wasSubmitted.current = true;
    // A guest's link must not lead the owner of this computer into the guest's account unasked.
    void isOwnersPlace().then((isAsked) => {
      if (!isAsked) void submit(initialCode);
    });
  }, [initialCode, isPaused, submit]);

  return { code, setCode, isBusy, error, setError, submit };
}
