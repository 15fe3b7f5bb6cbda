import { engineFetch } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { ImportError } from '../../engine/migration/openZip';
import { translate } from '../../i18n/translate';

const BASE = '/api/tolva-migration';
/** The engine stores each chat separately, so the timeout grows by one second per MB. */
const getTimeoutMs = (body?: BodyInit): number =>
  120_000 + (body instanceof Blob ? Math.round(body.size / 1000) : 0);

/**
 * An error of the migration service, with a message for the user. `status` is 0 if there was no
 * response.
 */
export class MigrationServiceError extends ImportError {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

/**
 * Thrown if the engine does not support the request. The caller then imports without the engine's
 * help, so the message of this error is never shown.
 */
export class MigrationServiceUnavailable extends Error {}

interface CallOptions {
  body?: BodyInit;
  headers?: Record<string, string>;
  /**
   * Set for requests that change data. They may have succeeded even if the response was lost, so
   * a fallback could duplicate the change.
   */
  isWriting?: boolean;
}

/** What is too large, and what the user can leave out. The engine names the part. */
const tooLargeTexts: Record<string, string> = {
  memory:
    'Память, инструкции и рутины занимают больше 16 МБ, столько перенести нельзя. Сократи их в прежнем ассистенте и сделай новый экспорт. Чаты и документы можно оставить.',
  skills:
    'В экспорте есть документ или навык больше 8 МБ, такой перенести нельзя. Удали его в прежнем ассистенте и сделай новый экспорт.',
  skill_count:
    'В экспорте больше 25 000 навыков и частей документов, столько перенести нельзя. Удали лишние в прежнем ассистенте и сделай новый экспорт.',
  routine_count:
    'В экспорте больше 5000 рутин, столько перенести нельзя. Удали лишние в прежнем ассистенте и сделай новый экспорт.',
  bot_count:
    'В экспорте больше 1000 ботов, столько перенести нельзя. Удали лишних в прежнем ассистенте и сделай новый экспорт.',
  chat: 'В экспорте есть чат больше 50 МБ или сообщение больше 8 МБ, такие перенести нельзя. Удали этот чат в прежнем ассистенте и сделай новый экспорт.',
  import:
    'В экспорте больше 1 ГБ текста или больше 200 000 чатов и документов, столько перенести нельзя. Сделай экспорт за меньший срок.',
};

const serverError = (status: number) =>
  new MigrationServiceError(translate('mig.err_server'), status);

export async function migrationFetch(
  path: string,
  { body, headers, isWriting = false }: CallOptions = {},
): Promise<Record<string, unknown>> {
  const request: RequestInit = {
    method: body === undefined ? 'GET' : 'POST',
    headers: { ...(body !== undefined && { 'content-type': 'application/json' }), ...headers },
    body,
    signal: AbortSignal.timeout(getTimeoutMs(body)),
  };
  let response: Response;
  let text: string;
  try {
    response = await engineFetch(BASE + path, request);
    text = await response.text();
  } catch {
    throw isWriting ? serverError(0) : new MigrationServiceUnavailable();
  }
  const { status, ok } = response;
  if ([404, 405, 501].includes(status)) throw new MigrationServiceUnavailable();
  let answer: Record<string, unknown> | null = null;
  try {
    answer = JSON.parse(text);
  } catch {
    // A response without JSON does not come from the engine, but for example from a proxy.
  }
  const code = typeof answer?.code === 'string' ? answer.code : undefined;
  const isSignedOut = status === 401 || (status === 403 && code !== 'not_allowed');
  if (isSignedOut) throw new MigrationServiceError(translate('mig.err_signin'), status);
  if (status === 413) {
    const text = tooLargeTexts[String(answer?.field)];
    throw text ? new MigrationServiceError(translate(text), status) : serverError(status);
  }
  if (status === 409 || status === 403) {
    // The user has to solve this. The workspace may be full, or the device may only chat.
    throw new MigrationServiceError(engineErrorText(new EngineError('', status, code)), status);
  }
  if (!ok || !answer) throw serverError(status);
  return answer;
}

/** Returns null in place of the error for requests that the engine does not support. */
export async function nullIfUnavailable<Answer>(request: Promise<Answer>): Promise<Answer | null> {
  try {
    return await request;
  } catch (error) {
    if (error instanceof MigrationServiceUnavailable) return null;
    throw error;
  }
}
