import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';

/** Its message is written for the user. */
export class AccessFailure extends Error {}

export const accessErrorText = (failure: unknown): string => {
  if (failure instanceof AccessFailure) return failure.message;
  // From the area of the account, which loads only when it is asked.
  if (failure instanceof Error && 'code' in failure && failure.code === 'passkey_timeout') {
    return translate('Проверка Passkey не ответила за 10 секунд. Повторите.');
  }
  return engineErrorText(failure);
};

/** Ends only the waiting: what was sent goes on, and may still change something. */
export async function waitAtMost<Result>(
  ms: number,
  work: Promise<Result>,
  giveUp: () => Result,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, ms);
  });
  try {
    return await Promise.race([work, limit.then(giveUp)]);
  } finally {
    clearTimeout(timer);
  }
}
