import { useI18n } from '../../i18n/I18nProvider';

/** What a browser refuses to a page that came without encryption. */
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
