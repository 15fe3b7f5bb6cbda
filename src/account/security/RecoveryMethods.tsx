/*
 * Lists the passkey, authenticator and phone methods with their state, and shows the steps of the
 * authenticator below them. Data and operations come from the shared `security` object; only the
 * open state of the disconnect dialog is local. Pressing the setup button calls `setUpApp`, a
 * `setupUri` brings up the setup form, and non-empty `backupCodes` are displayed for copying. The
 * phone row is fixed text without an action.
 */
import { Copy } from 'lucide-react';
import { useState } from 'react';
import { useCopy } from '../../content/useCopy';
import { useI18n } from '../../i18n/I18nProvider';
import { openExternalUrl } from '../../shell/device/openExternalUrl';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { passkeyBrowserUrl } from '../passkeys/passkeySupport';
import { AuthenticatorSetup } from './AuthenticatorSetup';
import { ConfirmDialog } from './ConfirmDialog';
import type { Security } from './useSecurity';

/** The codes that replace a lost authenticator app. They are shown only once. */
function BackupCodes({ codes }: { codes: string[] }) {
  const { t } = useI18n();
  // The button copies the whole set at once with one code per line, and `isCopied` switches its
  // label. In the list each code is also the React key, so the codes have to differ from one
  // another.
  const { isCopied, copy } = useCopy();
  return (
    <div className="passkeys496__backup" data-totp-backup-codes="">
      <h4>{t('Резервные коды')}</h4>
      <p>
        {t(
          'Если приложение потеряется, каждый из них один раз заменит его код. Больше они не покажутся.',
        )}
      </p>
      <ul>
        {codes.map((code) => (
          <li key={code}>
            <code>{code}</code>
          </li>
        ))}
      </ul>
      <Button size="sm" onClick={() => copy(codes.join('\n'))}>
        <Copy size={15} aria-hidden="true" />
        {isCopied ? t('Скопировано') : t('Копировать')}
      </Button>
    </div>
  );
}

/** The additional sign-in methods and whether each is set up. */
export function RecoveryMethods({ security, onAdd }: { security: Security; onAdd: () => void }) {
  const { t } = useI18n();
  // `setupUri` is also the key of the setup form: a new URI mounts a fresh form, so nothing typed
  // for the previous one carries over.
  const { status, support, isBusy, action, setupUri, backupCodes } = security;
  // Separate from the shared state, because opening the dialog changes nothing in the account yet.
  const [isDisconnecting, setIsDisconnecting] = useState(false);
  // Placed after the hooks to keep their order stable. The rows below read the status without
  // further checks.
  if (!status) return null;
  // Used only if this window cannot create passkeys: the row then offers to open the link in a
  // browser, or shows no button if there is no link.
  const link = passkeyBrowserUrl(status.rpId);
  // `totpEnabled` chooses between the disconnect and the setup button, and `totpAvailable` decides
  // whether either can be pressed. With `totpEnabled` true and `totpAvailable` false, the row
  // reads as enabled, its disconnect button is disabled, and the extra line explains why.
  const { passkeyEnabled, totpAvailable, totpEnabled } = status.recovery2fa;
  // Shared by the passkey and authenticator rows, so both show on and off alike.
  const renderState = (isOn: boolean) =>
    isOn ? <Pill tone="success">{t('Включено')}</Pill> : <Pill tone="muted">{t('Выключено')}</Pill>;
  return (
    <section className="passkeys496__recovery">
      <h3>{t('2FA и восстановление аккаунта')}</h3>
      <p>{t('Независимые способы помогут сохранить доступ к аккаунту.')}</p>
      <div className="rows">
        <Row
          isMultiline
          title="Passkey"
          aside={renderState(passkeyEnabled)}
          note="Face ID / Touch ID / Windows Hello"
          actions={
            support.supported ? (
              <Button size="sm" disabled={!status.supported || isBusy} onClick={onAdd}>
                {t('Добавить Passkey')}
              </Button>
            ) : (
              link && (
                <Button
                  size="sm"
                  data-passkey-open-browser-method=""
                  onClick={() => openExternalUrl(link)}
                >
                  {t('Открыть в браузере')}
                </Button>
              )
            )
          }
        />
        <Row
          isMultiline
          title={t('Приложение-аутентификатор (TOTP)')}
          aside={renderState(totpEnabled)}
          note="Authy / 1Password / Google Authenticator"
          facts={!totpAvailable && t('Он защищает вход по почте, а этот аккаунт входит без неё.')}
          actions={
            totpEnabled ? (
              <Button
                size="sm"
                disabled={isBusy || !totpAvailable}
                onClick={() => {
                  // The dialog shares this action with the rest of the panel, so a message from an
                  // earlier operation is cleared before it opens.
                  action.clear();
                  // Only opens the dialog. `disconnectApp` runs once the user confirms there, and
                  // closing the dialog leaves the authenticator connected.
                  setIsDisconnecting(true);
                }}
              >
                {t('Отключить')}
              </Button>
            ) : (
              <Button
                size="sm"
                data-totp-setup=""
                disabled={isBusy || !totpAvailable}
                onClick={security.setUpApp}
              >
                {t('Настроить')}
              </Button>
            )
          }
        />
        <Row
          isMultiline
          title={t('Номер телефона (SMS)')}
          aside={<Pill tone="muted">{t('Скоро')}</Pill>}
          note={t('Дополнительный способ восстановления')}
        />
      </div>
      {setupUri && <AuthenticatorSetup key={setupUri} security={security} uri={setupUri} />}
      {backupCodes.length > 0 && <BackupCodes codes={backupCodes} />}
      {isDisconnecting && (
        <ConfirmDialog
          title={t('Приложение-аутентификатор (TOTP)')}
          confirm={t('Отключить')}
          action={action}
          recovery={status.recovery2fa}
          onConfirm={security.disconnectApp}
          onClose={() => setIsDisconnecting(false)}
        >
          {t('Отключить приложение-аутентификатор? Активные Passkey останутся без изменений.')}
        </ConfirmDialog>
      )}
    </section>
  );
}
