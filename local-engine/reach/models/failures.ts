import { APICallError, InvalidResponseDataError } from 'ai';
import { isRecord } from '../../base/http/input';

/** Why a model gave no answer, in words for its user. */
export class ModelFailure extends Error {
  constructor(
    message: string,
    readonly values: Record<string, string | number> = {},
  ) {
    super(message);
  }
}

/** One that stays until the user does something about it. */
export class LastingFailure extends ModelFailure {}

/** Each maker has words of its own for it. One that allows few tokens a minute never takes more at once. */
const tooLong = new RegExp(
  [
    'context.{0,20}(length|size|window|limit)',
    'too many tokens',
    'maximum.{0,20}tokens',
    '(prompt|input) is too long',
    'maximum (prompt|input) length',
    'model token limit',
    'request too large',
  ].join('|'),
  'i',
);
const wrongKey =
  /(incorrect|invalid|not valid).{0,20}api.?key|api.?key.{0,20}(incorrect|invalid|not valid)/i;

/** Some call an empty purse too many requests. */
const noCredit = /insufficient.?(quota|balance|credit|funds)|credit balance/i;

/** Not every maker says it in a header. */
const waitInWords = /(?:try again|retry) in ([\d.]+) ?s|"retryDelay": ?"([\d.]+)s/i;

/** For how long a server wishes to be left alone. */
export function secondsToWait(error: APICallError): number | null {
  const { responseHeaders = {}, responseBody = '' } = error;
  const [, said, delay] = waitInWords.exec(responseBody) ?? [];
  const after = responseHeaders['retry-after'] ?? said ?? delay;
  if (!after) return null;
  const seconds = Number(after);
  const wait = Number.isFinite(seconds) ? seconds : (Date.parse(after) - Date.now()) / 1000;
  return wait > 0 ? Math.ceil(wait) : null;
}

/** Whether the user has to pay before there is another answer. */
export const isUnpaid = ({ statusCode: status, responseBody = '' }: APICallError): boolean =>
  status === 402 || ([400, 403, 429].includes(status ?? 0) && noCredit.test(responseBody));

const explainText = (text: string) =>
  new ModelFailure(
    tooLong.test(text)
      ? 'The conversation is too long for this model.'
      : 'The provider has a problem of its own. Try again soon.',
  );

/** Whether a conversation does not fit into the model's window. */
export function isTooLong(error: unknown): boolean {
  if (APICallError.isInstance(error)) {
    const { statusCode: status = 500, responseBody = '' } = error;
    return status === 413 || (status < 500 && tooLong.test(responseBody));
  }
  // What a server says in the middle of its stream.
  return isRecord(error) && typeof error.message === 'string' && tooLong.test(error.message);
}

/** Whether the provider wants another key. One that lacks only a single model is a good key. */
export function isKeyRefused(error: unknown): boolean {
  if (!APICallError.isInstance(error)) return false;
  const { statusCode: status, responseBody = '' } = error;
  if (status === 403) return !/model/i.test(responseBody) && !isUnpaid(error);
  return status === 401 || (status === 400 && wrongKey.test(responseBody));
}

/** Whether the line broke after the server had begun to answer. */
export const isCutOff = (error: unknown): boolean =>
  InvalidResponseDataError.isInstance(error) ||
  (APICallError.isInstance(error) && (error.statusCode ?? 400) < 400);

export function explainFailure(error: unknown): ModelFailure {
  if (error instanceof ModelFailure) return error;
  // The libraries wrap what ends their stream.
  if (error instanceof Error && error.cause instanceof ModelFailure) return error.cause;
  if (isCutOff(error)) return new ModelFailure('The model stopped in the middle of its answer.');
  // What a server says in the middle of its stream.
  if (isRecord(error) && typeof error.message === 'string' && !(error instanceof Error)) {
    return explainText(error.message);
  }
  if (!APICallError.isInstance(error) || !error.statusCode) {
    return new ModelFailure('The model cannot be reached. Is its server running?');
  }
  const { statusCode: status } = error;
  if (isKeyRefused(error)) {
    return new LastingFailure(
      'The provider does not accept the key. Check it under “AI & Models”.',
    );
  }
  if (isUnpaid(error)) return new LastingFailure('The account at the provider has no credit left.');
  if (status === 403)
    return new LastingFailure('Your key may not use this model. Choose another one.');
  if (status === 404) return new LastingFailure('The provider does not have this model any more.');
  if (isTooLong(error)) {
    return new ModelFailure('The conversation is too long for this model.');
  }
  if (status === 429) {
    const seconds = secondsToWait(error);
    return seconds
      ? new ModelFailure('Too many requests. The provider asks to wait {seconds} seconds.', {
          seconds,
        })
      : new ModelFailure('Too many requests. Wait a little, then ask again.');
  }
  if (status >= 500)
    return new ModelFailure('The provider has a problem of its own. Try again soon.');
  return new ModelFailure('The provider refused the request ({status}).', { status });
}
