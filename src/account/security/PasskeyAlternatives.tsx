/*
 * Offers ways forward where this window cannot create a passkey: opening or copying a link to the
 * page for a browser, and setting up an authenticator app. The link buttons report their outcome
 * in one shared message below, while the app button hands over to `setUpApp` of the parent's
 * `security` object. `place` says where the block stands and changes what it shows.
 */
import { Check, Copy, ExternalLink, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { writeClipboardText } from '../../content/clipboard';
import { useI18n } from '../../i18n/I18nProvider';
import { openExternalUrl } from '../../shell/device/openExternalUrl';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { passkeyBrowserUrl } from '../passkeys/passkeySupport';
import type { Security } from './useSecurity';

/**
 * One message serves both opening and copying, so a new outcome replaces the previous one.
 */
interface Feedback {
  isOk: boolean;
  text: string;
}

/**
 * Alternatives for a window that cannot create passkeys: the same page in a browser, or an
 * authenticator app.
 */
export function PasskeyAlternatives({ security, place }: { security: Security; place: string }) {
  const { t } = useI18n();
  const { status, isBusy, setUpApp, action } = security;
  const [feedback, setFeedback] = useState<Feedback | null>(null);
  // Both link buttons depend on this value and are left out if there is no link.
  const link = passkeyBrowserUrl(status?.rpId ?? '');
  // Until `status` has loaded, both flags count as false, so the app button cannot be pressed too
  // early.
  const { totpAvailable = false, totpEnabled = false } = status?.recovery2fa ?? {};
  // This place also shows the link as text, without waiting for a failed attempt.
  const isInNote = place === 'local573';
  // In the note the button appears even if the app cannot be set up, but disabled. Elsewhere, as
  // in the passkey form, it is left out in that case. An account that already has an app does not
  // get it anywhere.
  const hasAppButton = !totpEnabled && (isInNote || totpAvailable);
  const setUp = () => {
    // Looks for the form of `AuthenticatorSetup` anywhere on the page. If it is already open, the
    // user is taken to it instead of starting a second setup, so the QR code on show stays in
    // place.
    const open = document.querySelector('[data-totp-setup-panel]');
    if (open) open.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    else void setUpApp();
  };

  // Failure is expected here, for example if the window may not open a browser. The message then
  // suggests copying, and the link appears beside it.
  const open = async (url: string) => {
    const isOk = await openExternalUrl(url);
    const text = isOk
      ? t('Открыто в браузере. Создайте Passkey там.')
      : t('Не удалось открыть браузер — скопируйте ссылку.');
    setFeedback({ isOk, text });
  };
  const copy = async (url: string) => {
    // If the clipboard cannot be written, the message asks the user to copy by hand. The link is
    // therefore rendered as selectable text next to any failed outcome.
    const isOk = await writeClipboardText(url);
    const text = isOk
      ? t('Ссылка скопирована')
      : t('Не удалось скопировать. Выделите строку и нажмите ⌘C / Ctrl+C.');
    setFeedback({ isOk, text });
  };
  return (
    <div className="passkeys496__elsewhere" data-passkey-env-actions={place}>
      <div className="passkeys496__actions">
        {link && (
          <>
            <Button size="sm" data-passkey-open-browser="" onClick={() => open(link)}>
              <ExternalLink size={15} aria-hidden="true" />
              {t('Открыть в браузере')}
            </Button>
            <Button size="sm" data-passkey-copy-link="" onClick={() => copy(link)}>
              <Copy size={15} aria-hidden="true" />
              {t('Копировать ссылку')}
            </Button>
          </>
        )}
        {hasAppButton && (
          <Button
            size="sm"
            data-passkey-setup-totp=""
            disabled={isBusy || !totpAvailable}
            onClick={setUp}
          >
            {action.running === 'totp:setup' ? (
              <Spinner />
            ) : (
              <ShieldCheck size={15} aria-hidden="true" />
            )}
            {t('Подключить Authenticator App (2FA)')}
          </Button>
        )}
      </div>
      {link && isInNote && <code data-passkey-local-url="">{link}</code>}
      {feedback && (
        <p
          role="status"
          className={feedback.isOk ? 'is-ok' : 'is-warn'}
          data-passkey-link-feedback=""
        >
          {feedback.isOk && <Check size={15} aria-hidden="true" />}
          {feedback.text}
          {!feedback.isOk && (
            <code role="note" aria-label={t('Ссылка для браузера')}>
              {link}
            </code>
          )}
        </p>
      )}
    </div>
  );
}
