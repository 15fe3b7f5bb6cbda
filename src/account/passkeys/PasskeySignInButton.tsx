import { KeyRound } from 'lucide-react';
import type { MouseEvent } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { phoneApp } from '../../engine/phoneApp';
import { useI18n } from '../../i18n/I18nProvider';
import { openExternalUrl } from '../../shell/device/openExternalUrl';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { lastSignInMethod } from '../session/lastSignInMethod';
import { getPasskeyErrorCode, PasskeyError496 } from './callPasskeyApi';
import { confirmWithPasskey } from './confirmWithPasskey';
import { isPasskeyNotRegistered, passkeySignInErrorText } from './passkeySignInErrorText';
import { passkeyBrowserUrl, passkeySupportHere } from './passkeySupport';
import './PasskeySignInButton.css';

interface PasskeySignInButtonProps {
  /**
   * Called after the sign-in. Reloads the session and resolves to whether this browser is signed
   * in.
   */
  onConnected: () => Promise<boolean>;
  compact?: boolean;
  /** The link fits beside other sign-in methods. */
  variant?: 'button' | 'link';
}

const authenticatorNames = 'Face ID / Touch ID / Windows Hello';

/** Signs in this browser with a passkey, without a name or a code. */
export function PasskeySignInButton({
  onConnected,
  compact = false,
  variant = 'button',
}: PasskeySignInButtonProps) {
  const { t } = useI18n();
  const { running, run, error: code } = useAction(getPasskeyErrorCode);
  const isBusy = running !== null;
  const signIn = () =>
    run('login', async () => {
      // A separate client: a rejected passkey must not sign out the current session.
      await confirmWithPasskey(new EngineClient(), 'login');
      if (!(await onConnected())) throw new PasskeyError496('', 'session_check_failed');
      lastSignInMethod.set('passkey');
    });

  // Passkeys are bound to the engine's host name, and the phone app shows its page under another
  // one.
  if (phoneApp()) return null;

  const label = isBusy ? t('Подтверждаем Passkey…') : t('Войти с Passkey');
  const isLink = variant === 'link';
  const isWrongAddress = code && !isPasskeyNotRegistered(code) && !passkeySupportHere().supported;
  const supportedUrl = isWrongAddress ? passkeyBrowserUrl('') : null;
  // Opens the page in the browser, because the desktop app does not support passkeys and has no
  // Back button.
  const openInBrowser = (event: MouseEvent<HTMLAnchorElement>) => {
    event.preventDefault();
    void openExternalUrl(event.currentTarget.href);
  };
  return (
    <div className={isLink ? 'passkey-signin574' : 'passkey-signin496'}>
      <Button
        variant={isLink ? 'ghost' : 'secondary'}
        size={compact || isLink ? 'sm' : 'md'}
        disabled={isBusy}
        data-passkey-login=""
        onClick={signIn}
      >
        {isBusy ? <Spinner /> : <KeyRound aria-hidden="true" />}
        <span>
          {label}
          {!isLink && <small>{authenticatorNames}</small>}
        </span>
      </Button>
      {code ? (
        <p role="alert" data-passkey-login-error="1">
          {t(passkeySignInErrorText(code))}{' '}
          {supportedUrl && (
            <a href={supportedUrl} onClick={openInBrowser}>
              {supportedUrl}
            </a>
          )}
        </p>
      ) : (
        !isLink && <p>{t('Сначала войдите по почте один раз и добавьте Passkey в Настройках')}</p>
      )}
    </div>
  );
}
