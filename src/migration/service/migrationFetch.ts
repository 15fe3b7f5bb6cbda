import { engineFetch } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { ImportError } from '../../engine/migration/openZip';
import { translate } from '../../i18n/translate';

const BASE = '/api/tolva-migration';
/** The engine stores the chats of years one by one, so a long body has a second more for each MB. */
const timeoutFor = (body?: BodyInit): number =>
  120_000 + (body instanceof Blob ? Math.round(body.size / 1000) : 0);

/** Says in the user's words what the engine would not do; `status` is 0 without an answer. */
export class MigrationServiceError extends ImportError {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

/** The engine has no such service; whoever asks goes another way. It is never shown. */
export class MigrationServiceUnavailable extends Error {}

interface Call {
  body?: BodyInit;
  headers?: Record<string, string>;
  /** Whether the engine may have done something although its answer is lost. Going another way would
   * then do it twice. */
  isWriting?: boolean;
}

const serverError = (status: number) =>
  new MigrationServiceError(translate('mig.err_server'), status);

export async function migrationFetch(
  path: string,
  { body, headers, isWriting = false }: Call = {},
): Promise<Record<string, unknown>> {
  const request: RequestInit = {
    method: body === undefined ? 'GET' : 'POST',
    headers: { ...(body !== undefined && { 'content-type': 'application/json' }), ...headers },
    body,
    signal: AbortSignal.timeout(timeoutFor(body)),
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
  if (status === 401 || status === 403) {
    throw new MigrationServiceError(translate('mig.err_signin'), status);
  }
  let answer: Record<string, unknown> | null = null;
  try {
    answer = JSON.parse(text);
  } catch {
    // No engine of ours says that.
  }
  if (status === 409) {
    // Something stands in the way that does not pass by itself, such as a full workspace.
    const code = typeof answer?.code === 'string' ? answer.code : undefined;
    throw new MigrationServiceError(engineErrorText(new EngineError('', status, code)), status);
  }
  if (!ok || !answer) throw serverError(status);
  return answer;
}

/** Null where the engine has no such service. */
export async function orMissing<Answer>(answer: Promise<Answer>): Promise<Answer | null> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof MigrationServiceUnavailable) return null;
    throw error;
  }
}
