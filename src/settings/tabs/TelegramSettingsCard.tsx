/*
 * Renders a card, and the link inside it, that open the cloud's Telegram settings in a new tab.
 * The addresses they use come from telegramSettingsUrl, and without one both components render
 * nothing.
 */
import { ArrowUpRight, Send } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { telegramSettingsUrl } from './telegramSettingsUrl';
import '../layout/settings.css';
import '../../shell/kit/Button.css';

/**
 * Computed once when the module loads. A configured value that is not a known settings address
 * gives the main cloud's page, and a build without a cloud gives null.
 */
const defaultUrl = telegramSettingsUrl(import.meta.env.VITE_TOLVA_TELEGRAM_SETTINGS);

export function TelegramSettingsLink({ href }: { href?: string }) {
  const { t } = useI18n();
  // An empty `href` counts as absent and uses the default.
  const url = href ? telegramSettingsUrl(href) : defaultUrl;
  if (!url) return null;
  return (
    <a
      className="button button--ghost button--sm"
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      data-tolva-telegram-settings=""
    >
      {t('Открыть настройки Telegram')}
      <ArrowUpRight size={14} aria-hidden />
    </a>
  );
}

/** Links to the Telegram settings, which belong to the cloud account. */
export function TelegramSettingsCard() {
  const { t } = useI18n();
  if (!defaultUrl) return null;
  return (
    <section className="settings-card" data-tolva-telegram-card="">
      <header className="settings-card__head">
        <Send aria-hidden />
        <h3>{t('Tolva в Telegram')}</h3>
      </header>
      <p>
        {t(
          'Привязка, уведомления и доступ Telegram настраиваются в кабинете Tolva. Откроется в новой вкладке.',
        )}
      </p>
      <div className="settings-card__actions">
        <TelegramSettingsLink />
      </div>
    </section>
  );
}
