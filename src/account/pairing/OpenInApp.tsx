import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

/**
 * Offers to open the code in the phone app. A code works only once, so the browser must not use
 * it up.
 */
export function OpenInApp({ link, onStay }: { link: string; onStay: () => void }) {
  const { t } = useI18n();
  return (
    <section className="pairing-screen__note" data-pair-open-app-r12="hold">
      <p>
        {t(
          'Tolva установлен на этом телефоне? Откройте код прямо в приложении — сессия останется там.',
        )}
      </p>
      <div className="pairing-screen__choice">
        <a className="button button--secondary button--md" href={link} rel="noopener">
          {t('Открыть в Tolva')}
        </a>
        <Button variant="primary" onClick={onStay}>
          {t('Продолжить в браузере')}
        </Button>
      </div>
    </section>
  );
}
