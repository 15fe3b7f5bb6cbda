/*
 * Shows the account step of the computer setup: either a confirmation or the ways to connect. The
 * parent owns the connection state and passes it in, while this component only remembers whether
 * the manual way has been opened. A successful QR sign-in asks the engine to check its session,
 * and the confirmation appears once the parent passes the new state down.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { cloudOrigins } from '../../engine/client/addresses';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CloudQrSignIn } from '../qr/CloudQrSignIn';
import '../../shell/kit/Button.css';

interface AccountStepProps {
  /**
   * When true, it replaces the link, the QR sign-in and the manual code with the confirmation.
   */
  isConnected: boolean;
  /** Opens the desktop app, which signs in this window. */
  link: string;
  /**
   * Called from the button that appears only after the user has opened the manual way.
   */
  onEnterCode: () => void;
}

export function AccountStep({ isConnected, link, onEnterCode }: AccountStepProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Only ever set to true, so the instructions stay open until the step unmounts.
  const [hasFallback, setFallback] = useState(false);
  // Without a cloud there is no desktop app that could open the link.
  const hasApp = hasDesktopBridge() || cloudOrigins().length > 0;
  // The QR sign-in does not depend on hasApp, so a way to connect remains when the link is hidden.
  return (
    <>
      <h3 id="setup-468-account">
        {t('Подключите аккаунт')}
        {isConnected && <Check aria-hidden="true" />}
      </h3>
      <p>{t('Свяжите этот компьютер с вашим Tolva.')}</p>
      {isConnected ? (
        <div className="computer-setup-468__done" role="status">
          <strong>{t('Аккаунт подключён')}</strong>
          <p>{t('Tolva автоматически подхватил защищённое подключение.')}</p>
        </div>
      ) : (
        <>
          {hasApp && (
            <>
              <a
                className="button button--primary button--md computer-setup-468__deep-link"
                href={link}
              >
                {t('Подключить автоматически')}
              </a>
              <p>{t('Откройте Tolva на этом компьютере — вход подхватится автоматически.')}</p>
            </>
          )}
          <div data-setup-cloudqr-r15d="">
            <CloudQrSignIn onConnected={() => engine.checkSession()} hasEmail={false} />
          </div>
          {hasFallback ? (
            <>
              <p>
                {t(
                  'На устройстве, где вы уже вошли, откройте Настройки → Устройства → Код и QR. Код действует 3 минуты.',
                )}
              </p>
              <Button onClick={onEnterCode}>{t('Ввести код с другого устройства')}</Button>
            </>
          ) : (
            <Button variant="ghost" onClick={() => setFallback(true)}>
              {t('Не получилось? Используйте QR или код')}
            </Button>
          )}
        </>
      )}
    </>
  );
}
