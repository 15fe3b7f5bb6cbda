/*
 * Renders a static card that tells people how to run Tolva on their own computer or server:
 * install it, open access to it, then sign in by QR from a phone. It takes no props, keeps no
 * state and calls no engine, so the translated texts are all there is to change.
 */
import { Server } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';

export function OwnServerCard() {
  const { t } = useI18n();
  return (
    <section className="surface-card settings-card devices-r17__server" data-devices-server-r17="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Свой сервер')}</span>
        <Server aria-hidden="true" />
        <h3>{t('Tolva на своём сервере или Mac mini')}</h3>
      </header>
      <p>
        {t(
          'Запустите Tolva на своём компьютере или сервере и откройте его адрес в браузере — вход тем же QR с телефона. Данные остаются на вашем железе.',
        )}
      </p>
      <ol>
        <li>{t('Установите Tolva.app на Mac или Tolva Engine на сервер.')}</li>
        <li>{t('Откройте доступ: Tailscale, свой домен с HTTPS или та же сеть Wi-Fi.')}</li>
        <li>{t('Откройте адрес сервера на телефоне и войдите по QR со вкладки «Телефон».')}</li>
      </ol>
    </section>
  );
}
