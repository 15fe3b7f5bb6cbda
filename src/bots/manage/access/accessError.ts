import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';

/** An error whose message is shown to the user. */
export class AccessError extends Error {}

export const accessErrorText = (error: unknown): string => {
  if (error instanceof AccessError) return error.message;
  // Checks the error's code instead of its class. Importing the class would also load the passkey
  // module, which loads on demand.
  if (error instanceof Error && 'code' in error && error.code === 'passkey_timeout') {
    return translate('Проверка Passkey не ответила за 10 секунд. Повторите.');
  }
  return engineErrorText(error);
};

/** Stops waiting after `ms`. The request itself continues and may still change something. */
export async function withTimeout<Result>(
  ms: number,
  promise: Promise<Result>,
  onTimeout: () => Result,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, ms);
  });
  try {
    return await Promise.race([promise, timeout.then(onTimeout)]);
  } finally {
    clearTimeout(timer);
  }
}
