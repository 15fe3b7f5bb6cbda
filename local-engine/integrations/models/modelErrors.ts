import { APICallError, InvalidResponseDataError } from 'ai';

/** Why a model gave no answer. The message is shown to the user; `values` fill its placeholders. */
export class ModelError extends Error {
  constructor(
    message: string,
    readonly values: Record<string, string | number> = {},
  ) {
    super(message);
  }
}

/** An error that remains until the user changes something, such as the key or the model. */
export class PermanentModelError extends ModelError {}

/**
 * Each provider words this error differently. A request above the limit of tokens per minute also
 * counts, because it would never be accepted.
 */
const tooLongPattern = new RegExp(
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
const tooLargePattern =
  /\b(request|payload|body|entity)( \w+){0,2} too large\b|\b(request|payload|body) size exceeds\b/i;
const wrongKeyPattern =
  /(incorrect|invalid|not valid).{0,20}api.?key|api.?key.{0,20}(incorrect|invalid|not valid)/i;

/** Some providers report an empty account as too many requests. */
const noCreditPattern = /insufficient.?(quota|balance|credit|funds)|credit balance/i;

/** Some providers name the delay only in the response body. */
const retryDelayPattern = /(?:try again|retry) in ([\d.]+) ?s|"retryDelay": ?"([\d.]+)s/i;

/** Providers send no web pages, but proxies, firewalls and portals do. */
export const isPageType = (contentType: string | null | undefined): boolean =>
  /\bhtml\b/i.test(contentType ?? '');

export const WEB_PAGE_TEXT =
  'A web page came back instead of an answer. A proxy or firewall may be blocking the provider.';

/** Some gateways declare their JSON as HTML. */
const isWebPage = ({ responseHeaders, responseBody = '' }: APICallError): boolean =>
  /^\s*</.test(responseBody) ||
  (isPageType(responseHeaders?.['content-type']) && !/^\s*\{/.test(responseBody));

/** Returns what the provider says. The words and scripts of a web page are not its own. */
export const readReason = (error: APICallError): string =>
  isWebPage(error) ? '' : (error.responseBody ?? '');

export function retryAfterSeconds(error: APICallError): number | null {
  const { responseHeaders = {} } = error;
  const [, delayInText, delay] = retryDelayPattern.exec(readReason(error)) ?? [];
  const after = responseHeaders['retry-after'] ?? delayInText ?? delay;
  if (!after) return null;
  const seconds = Number(after);
  const wait = Number.isFinite(seconds) ? seconds : (Date.parse(after) - Date.now()) / 1000;
  return wait > 0 ? Math.ceil(wait) : null;
}

export const isPaymentRequired = (error: APICallError): boolean =>
  error.statusCode === 402 ||
  ([400, 403, 429].includes(error.statusCode ?? 0) && noCreditPattern.test(readReason(error)));

export const isAboutLength = (reason: string): boolean => tooLongPattern.test(reason);

export function isContextTooLong(error: unknown): boolean {
  if (!APICallError.isInstance(error)) return false;
  const { statusCode: status = 500 } = error;
  return status === 413 || (status < 500 && isAboutLength(readReason(error)));
}

/**
 * Whether the request has too many bytes, which files cause and not the length of the conversation.
 * Some providers also use status 413 for too many tokens.
 */
export function isRequestTooLarge(error: unknown): boolean {
  if (!APICallError.isInstance(error)) return false;
  const reason = readReason(error);
  return (
    (error.statusCode === 413 || tooLargePattern.test(reason)) && !/token|context/i.test(reason)
  );
}

/**
 * Whether the provider rejected the API key. A key that only lacks access to one model is valid.
 */
export function isKeyRejected(error: unknown): boolean {
  if (!APICallError.isInstance(error)) return false;
  const { statusCode: status } = error;
  const reason = readReason(error);
  if (status === 403)
    return !isWebPage(error) && !/model/i.test(reason) && !isPaymentRequired(error);
  return status === 401 || (status === 400 && wrongKeyPattern.test(reason));
}

/** Whether the connection broke after the server had started to respond. */
export const isResponseCutOff = (error: unknown): boolean =>
  InvalidResponseDataError.isInstance(error) ||
  (APICallError.isInstance(error) && (error.statusCode ?? 400) < 400);

export function toModelError(error: unknown): ModelError {
  if (error instanceof ModelError) return error;
  // The AI SDK wraps the error that ended its stream.
  if (error instanceof Error && error.cause instanceof ModelError) return error.cause;
  if (isResponseCutOff(error))
    return new ModelError('The model stopped in the middle of its answer.');
  if (!APICallError.isInstance(error) || !error.statusCode) {
    return new ModelError('The model cannot be reached. Is its server running?');
  }
  const { statusCode: status } = error;
  if (isKeyRejected(error)) {
    return new PermanentModelError(
      'The provider does not accept the key. Check it under “AI & Models”.',
    );
  }
  if (isPaymentRequired(error))
    return new PermanentModelError('The account at the provider has no credit left.');
  if (isWebPage(error) && status < 500 && status !== 413 && status !== 429) {
    return new ModelError(WEB_PAGE_TEXT);
  }
  if (status === 403)
    return new PermanentModelError('Your key has no access to this model. Choose another one.');
  if (status === 404) return new PermanentModelError('The provider no longer has this model.');
  if (isContextTooLong(error)) {
    return new ModelError('The conversation is too long for this model.');
  }
  if (status === 429) {
    const seconds = retryAfterSeconds(error);
    return seconds
      ? new ModelError('Too many requests. The provider asks you to wait {seconds} seconds.', {
          seconds,
        })
      : new ModelError('Too many requests. Wait a little, then ask again.');
  }
  if (status >= 500) return new ModelError('The provider is having problems. Try again soon.');
  return new ModelError('The provider refused the request ({status}).', { status });
}
