import { APICallError, type LanguageModelMiddleware, TypeValidationError } from 'ai';
import { asFields, isRecord } from '../../base/http/input';
import { isAboutLength } from './modelErrors';

/** The status that a server would have sent, for errors that do not name one. */
const statusWords: [RegExp, number][] = [
  [/rate.?limit|insufficient.?quota/i, 429],
  [/overloaded|unavailable|time.?out/i, 503],
  // Local servers report in their stream that the model has crashed or has written a broken call.
  [/server.?error|crashed|terminated|unexpected(ly| end| eof)\b|\b5\d\d\b/i, 500],
];

function findStatus({ code, statusCode, type, message }: Record<string, unknown>): number {
  const status = [code, statusCode].map(Number).find((one) => one >= 400 && one < 600);
  if (status) return status;
  if (isAboutLength(String(message))) return 400;
  const text = `${message} ${type} ${code}`;
  return statusWords.find(([pattern]) => pattern.test(text))?.[1] ?? 400;
}

/**
 * Returns the error that the same words would have caused if the server had refused the request
 * before its response. Some servers send them as an object, others as a text.
 */
export function toRefusal(error: unknown, requestBodyValues: unknown): unknown {
  const sent = TypeValidationError.isInstance(error) ? asFields(error.value).error : error;
  const reason = typeof sent === 'string' ? { message: sent } : sent;
  if (reason instanceof Error || !isRecord(reason) || typeof reason.message !== 'string') {
    return error;
  }
  return new APICallError({
    message: reason.message,
    url: '',
    requestBodyValues,
    statusCode: findStatus(reason),
    responseBody: JSON.stringify({ error: reason }),
  });
}

/**
 * Many servers start their response with status 200 and refuse the request within the stream.
 * Whatever reads errors knows only one kind of refusal.
 */
export const readRefusalInStream: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  async wrapStream({ doStream }) {
    const { stream, ...rest } = await doStream();
    return {
      ...rest,
      stream: stream.pipeThrough(
        new TransformStream({
          transform(part, controller) {
            controller.enqueue(
              part.type === 'error'
                ? { ...part, error: toRefusal(part.error, rest.request?.body) }
                : part,
            );
          },
        }),
      ),
    };
  },
};
