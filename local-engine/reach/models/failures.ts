import { APICallError } from 'ai';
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

const tooLong =
  /context.{0,20}(length|size|window)|too many tokens|maximum.{0,20}tokens|prompt is too long/i;
const wrongKey =
  /(incorrect|invalid|not valid).{0,20}api.?key|api.?key.{0,20}(incorrect|invalid|not valid)/i;

function secondsToWait({ responseHeaders = {} }: APICallError): number | null {
  const after = responseHeaders['retry-after'];
  if (!after) return null;
  const seconds = Number(after);
  const wait = Number.isFinite(seconds) ? seconds : (Date.parse(after) - Date.now()) / 1000;
  return wait > 0 ? Math.ceil(wait) : null;
}

const explainText = (text: string) =>
  new ModelFailure(
    tooLong.test(text)
      ? 'The conversation is too long for this model.'
      : 'The provider has a problem of its own. Try again soon.',
  );

/** Whether the provider wants another key. One that lacks only a single model is a good key. */
export function isKeyRefused(error: unknown): boolean {
  if (!APICallError.isInstance(error)) return false;
  const { statusCode: status, responseBody = '' } = error;
  if (status === 403) return !/model/i.test(responseBody);
  return status === 401 || (status === 400 && wrongKey.test(responseBody));
}

export function explainFailure(error: unknown): ModelFailure {
  if (error instanceof ModelFailure) return error;
  // What a server says in the middle of its stream.
  if (isRecord(error) && typeof error.message === 'string' && !(error instanceof Error)) {
    return explainText(error.message);
  }
  if (!APICallError.isInstance(error) || !error.statusCode) {
    return new ModelFailure('The model cannot be reached. Is its server running?');
  }
  const { statusCode: status, responseBody = '' } = error;
  if (status < 400) return new ModelFailure('The model stopped in the middle of its answer.');
  if (isKeyRefused(error)) {
    return new LastingFailure(
      'The provider does not accept the key. Check it under “AI & Models”.',
    );
  }
  if (status === 403)
    return new LastingFailure('Your key may not use this model. Choose another one.');
  if (status === 402) return new LastingFailure('The account at the provider has no credit left.');
  if (status === 404) return new LastingFailure('The provider does not have this model any more.');
  if (status === 413 || (status < 500 && tooLong.test(responseBody))) {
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
