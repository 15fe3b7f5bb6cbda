import { translate } from '../../../i18n/translate';
import { callErrorText } from '../callErrors';

/** An error that interrupts a call. The message is a text key for the user. */
export class CallError extends Error {
  constructor(
    text: string,
    /** Whether the user can solve the problem by connecting a speech service. */
    readonly needsService = false,
  ) {
    super(text);
  }
}

export const createNoSpeechServiceError = () =>
  new CallError('Распознавать речь пока некому. Подключите сервис речи.', true);

export const describeCallError = (error: unknown) =>
  error instanceof CallError
    ? { text: translate(error.message), needsService: error.needsService }
    : { text: callErrorText(error), needsService: false };
