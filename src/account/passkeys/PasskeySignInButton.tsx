import { KeyRound } from 'lucide-react';
import type { MouseEvent } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { phoneApp } from '../../engine/phoneApp';
import { useI18n } from '../../i18n/I18nProvider';
import { openExternalUrl } from '../../shell/device/openExternalUrl';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { lastWay } from '../session/lastWay';
import { PasskeyError496, passkeyFailureCode } from './askPasskeys';
import { confirmWithPasskey } from './confirmWithPasskey';
import { isPasskeyNotRegistered, passkeySignInErrorText } from './passkeySignInErrorText';
import { passkeyBrowserUrl, passkeySupportHere } from './passkeySupport';
import './PasskeySignInButton.css';

interface PasskeySignInButtonProps {
  /** Reads the session again; resolves to whether this browser is signed in. */
  onConnected: () => Promise<boolean>;
  compact?: boolean;
  /** A link stands among other ways in. */
  variant?: 'button' | 'link';
}

const makers = 'Face ID / Touch ID / Windows Hello';

/** Signs this browser in with a passkey, without a name or a code. */
export function PasskeySignInButton({
  onConnected,
  compact = false,
  variant = 'button',
}: PasskeySignInButtonProps) {
  const { t } = useI18n();
  const { running, run, error: code } = useAction(passkeyFailureCode);
  const isBusy = running !== null;
  const signIn = () =>
    run('login', async () => {
      // A client of its own: a refused passkey must not sign anything out.
      await confirmWithPasskey(new EngineClient(), 'login');
      if (!(await onConnected())) throw new PasskeyError496('', 'session_check_failed');
      lastWay.set('passkey');
    });

  // A passkey belongs to the name of the engine, and the phone app shows its page under another.
  if (phoneApp()) return null;

  const label = isBusy ? t('Подтверждаем Passkey…') : t('Войти с Passkey');
  const isLink = variant === 'link';
  const isMisplaced = code && !isPasskeyNotRegistered(code) && !passkeySupportHere().supported;
  const elsewhere = isMisplaced ? passkeyBrowserUrl('') : null;
  // The desktop app has no passkeys of its own, and no way back from another page.
  const openElsewhere = (event: MouseEvent<HTMLAnchorElement>) => {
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
          {!isLink && <small>{makers}</small>}
        </span>
      </Button>
      {code ? (
        <p role="alert" data-passkey-login-error="1">
          {t(passkeySignInErrorText(code))}{' '}
          {elsewhere && (
            <a href={elsewhere} onClick={openElsewhere}>
              {elsewhere}
            </a>
          )}
        </p>
      ) : (
        !isLink && <p>{t('Сначала войдите по почте один раз и добавьте Passkey в Настройках')}</p>
      )}
    </div>
  );
}
