/*
 * Fills an empty chat with an invitation to connect a model. The instances in the engine state
 * decide whether subscriptions are mentioned, and the caller decides whether there is a button by
 * passing `onConnectAI` or leaving it undefined.
 */
import { offersSubscriptions } from '../../engine/records/isInstanceReady';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import type { ModelOnboardingProps } from './ModelOnboarding';
import './readiness.css';

export function ConnectFirstModel({ onConnectAI }: ModelOnboardingProps) {
  const { t } = useI18n();
  const { engine } = useChat();
  // Selects the result and not the instances, so the wording depends on this one answer. It
  // switches both the main paragraph and the small note about subscriptions, which therefore
  // always agree.
  const canSignIn = useStore(engine, (state) => offersSubscriptions(state.instances));
  // The Russian sentences are the keys given to `t`, so editing one here also changes the key that
  // is looked up.
  return (
    <div className="chat-empty model-onboarding-825" data-model-onboarding="none">
      <span className="eyebrow">{t('Первый запуск')}</span>
      <h1>{t('Подключите первую модель за 30 секунд')}</h1>
      <p>
        {canSignIn
          ? t(
              'Tolva отвечает через ваши подписки на ИИ или по API-ключу. Готовых моделей пока нет, поэтому отправка приостановлена.',
            )
          : t(
              'Tolva отвечает по API-ключу или через ваш сервер моделей. Готовых моделей пока нет, поэтому отправка приостановлена.',
            )}
      </p>
      {canSignIn && (
        <small>
          {t(
            'Подписки, установленные на этом Mac (Claude, ChatGPT и другие), находятся сами: остаётся только войти.',
          )}
        </small>
      )}
      {onConnectAI && (
        <Button variant="primary" onClick={onConnectAI}>
          {t('Подключить модель')}
        </Button>
      )}
    </div>
  );
}
