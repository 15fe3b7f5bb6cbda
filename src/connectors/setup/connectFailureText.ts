import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';

/** The service is at fault, so its status says nothing of Tolva. */
const textsByCode = new Map([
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

/** Why a service could not be connected. */
export function connectFailureText(failure: unknown): string {
  const code = failure instanceof EngineError ? failure.code : undefined;
  const text = textsByCode.get(code ?? '');
  return text ? translate(text) : engineErrorText(failure);
}
