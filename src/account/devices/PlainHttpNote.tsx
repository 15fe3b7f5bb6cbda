import { useI18n } from '../../i18n/I18nProvider';

/** Lists the browser features that are missing without HTTPS. */
export function PlainHttpNote() {
  const { t } = useI18n();
  return (
    <p className="devices__note">
      {t(
        'Адрес без шифрования: приложение не установить на телефон, без сети оно не работает, микрофон недоступен. Всё это есть по адресу Tailscale.',
      )}
    </p>
  );
}
