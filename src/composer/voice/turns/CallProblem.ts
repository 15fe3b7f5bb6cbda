import { translate } from '../../../i18n/translate';
import { callFailureText } from '../callFailures';

/** What keeps a call from going on, as a sentence for the user. */
export class CallProblem extends Error {
  constructor(
    text: string,
    /** A connected speech service would help. */
    readonly needsService = false,
  ) {
    super(text);
  }
}

export const nobodyListens = () =>
  new CallProblem('Распознавать речь пока некому. Подключите сервис речи.', true);

export const explainProblem = (error: unknown) =>
  error instanceof CallProblem
    ? { text: translate(error.message), needsService: error.needsService }
    : { text: callFailureText(error), needsService: false };
