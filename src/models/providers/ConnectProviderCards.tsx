/*
 * Shows two prompts to a user who has no connected provider: a banner and a card that can be put
 * off. Neither holds state. They report clicks to the page, which decides when they appear and
 * what a click on connect opens, so both buttons can lead to the same dialog.
 */
import { Sparkles } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

interface ByoSubscriptionBannerProps {
  /**
   * False if no listed provider offers a subscription. The texts then speak of an API key, so they
   * do not promise a sign-in that the user cannot find.
   */
  canSignIn: boolean;
  onConnect: () => void;
}

/**
 * Informs users without a provider that the bots can use a subscription they already have, or an
 * API key.
 */
export function ByoSubscriptionBanner({ canSignIn, onConnect }: ByoSubscriptionBannerProps) {
  const { t } = useI18n();
  return (
    <section className="byo-banner566" role="status">
      <Sparkles aria-hidden="true" />
      <div>
        <h3>
          {canSignIn ? t('Подключите свою подписку (BYO)') : t('Подключите свой API-ключ (BYO)')}
        </h3>
        <p>
          {canSignIn
            ? t('ChatGPT, Claude или Gemini — боты работают на вашей подписке, доплата $0.')
            : t('OpenAI, Claude или Gemini — вы платите только провайдеру, доплата $0.')}
        </p>
      </div>
      <Button size="sm" variant="primary" onClick={onConnect}>
        {t('Подключить')}
      </Button>
    </section>
  );
}

interface OnboardingCardProps {
  canSignIn: boolean;
  onConnect: () => void;
  /**
   * The card does not hide itself; the parent has to stop rendering it.
   */
  onLater: () => void;
}

export function OnboardingCard({ canSignIn, onConnect, onLater }: OnboardingCardProps) {
  const { t } = useI18n();
  return (
    <section className="settings-card onboarding-card">
      <h3>{t('Подключите ИИ, чтобы начать разговор')}</h3>
      <p>
        {canSignIn
          ? t('Выберите подписку или API-ключ. Показаны провайдеры, которые есть в вашем Tolva.')
          : t('Добавьте API-ключ. Показаны провайдеры, которые есть в вашем Tolva.')}
      </p>
      <div className="settings-card__actions">
        <Button variant="primary" onClick={onConnect}>
          {t('Подключить ИИ')}
        </Button>
        <Button variant="ghost" onClick={onLater}>
          {t('Позже')}
        </Button>
      </div>
    </section>
  );
}
