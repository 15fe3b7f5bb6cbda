import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';

/** The texts for errors that the service itself reports. They are shown without the HTTP status. */
const messagesByCode = new Map([
  ['key_needed', 'Этому серверу нужен ключ.'],
  [
    'own_app_needed',
    'Этот сервис пускает только приложения, которые сам зарегистрировал. Войти в него отсюда нельзя.',
  ],
  [
    'sign_in_failed',
    'Вход не начался: сервис не ответил как положено. Проверьте соединение и повторите.',
  ],
]);

/** Returns the reason why connecting a service failed. */
export function connectFailureText(failure: unknown): string {
  const code = failure instanceof EngineError ? failure.code : undefined;
  const text = messagesByCode.get(code ?? '');
  return text ? translate(text) : engineErrorText(failure);
}
