import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { ModelOnboardingProps } from './ModelOnboarding';
import './readiness.css';

export function ConnectFirstModel({ onConnectAI }: ModelOnboardingProps) {
  const { t } = useI18n();
  return (
    <div className="chat-empty model-onboarding-825" data-model-onboarding="none">
      <span className="eyebrow">{t('Первый запуск')}</span>
      <h1>{t('Подключите первую модель за 30 секунд')}</h1>
      <p>
        {t(
          'Tolva отвечает через ваши подписки на ИИ или по API-ключу. Готовых моделей пока нет, поэтому отправка приостановлена.',
        )}
      </p>
      <small>
        {t(
          'Подписки, установленные на этом Mac (Claude, ChatGPT и другие), находятся сами: остаётся только войти.',
        )}
      </small>
      {onConnectAI && (
        <Button variant="primary" onClick={onConnectAI}>
          {t('Подключить модель')}
        </Button>
      )}
    </div>
  );
}
