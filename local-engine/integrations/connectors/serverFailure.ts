import { createMask } from '../../base/createMask';
import { fillTemplate, type TextValues } from '../../base/texts/language';

/**
 * `key`: the server needs a key, or another one. `forgotten`: the server has restarted and does
 * not know the session any more.
 */
type Reason = 'sign-in' | 'key' | 'refused' | 'outage' | 'forgotten';

/** Why a request to a connected server failed, as a text for the user and the model. */
export class ServerFailure extends Error {
  override name = 'Failure';

  constructor(
    /** The English text with its placeholders. It is the key of the translations. */
    readonly text: string,
    readonly reason: Reason = 'outage',
    readonly values: TextValues = {},
  ) {
    super(fillTemplate(text, values));
  }
}

/** For servers that use keys and offer no sign-in. */
export const KEY_NEEDED = 'This server needs a key.';

/** The service may have done what it was asked, although its response was too large. */
export const responseTooLarge = (): ServerFailure =>
  new ServerFailure('The service sent more at once than Tolva can handle.', 'refused');

/** Error codes of the MCP SDK. */
const CONNECTION_CLOSED = -32000;
const REQUEST_TIMED_OUT = -32001;

/** The SDK puts the words of a parser into these errors. */
const parserErrors = /Unexpected content type|Invalid OAuth error response/;

/** OAuth error codes of a service that works again later. */
const temporaryErrors = ['temporarily_unavailable', 'server_error', 'slow_down'];
export const isTemporaryError = (errorCode: unknown): boolean =>
  temporaryErrors.includes(String(errorCode));

const HAS_PROBLEMS = 'The service is having problems.';
const REFUSED = 'The service refused the request ({status}).';

interface ErrorDetails {
  code?: unknown;
  message?: string;
  /** Set only by errors of the OAuth sign-in. */
  errorCode?: string;
}

function getStatus({ code, message }: ErrorDetails): number {
  const [, status = ''] = /(?:\(|^)HTTP (\d{3})[):]/.exec(message ?? '') ?? [];
  return typeof code === 'number' && code >= 400 && code < 600 ? code : Number(status);
}

function toStatusFailure(status: number, message: string, hasKey: boolean): ServerFailure {
  if (status === 401 && !hasKey) {
    return new ServerFailure('Sign in to this service first.', 'sign-in');
  }
  if (status === 401) return new ServerFailure('The service does not accept the key.', 'key');
  if (status === 403)
    return new ServerFailure('Your account is not allowed to do this there.', 'refused');
  if (status >= 500) return new ServerFailure(HAS_PROBLEMS);
  const isForgotten = status === 404 || (status === 400 && /session/i.test(message));
  return new ServerFailure(REFUSED, isForgotten ? 'forgotten' : 'refused', { status });
}

interface ErrorContext {
  hasKey: boolean;
  getSecrets?: () => string[];
  getCloseReason?: () => ServerFailure | undefined;
}

export function toServerFailure(
  error: unknown,
  { hasKey, getSecrets, getCloseReason }: ErrorContext,
): ServerFailure {
  if (error instanceof ServerFailure) return error;
  const details = error as ErrorDetails;
  const { code, message = '' } = details;
  const status = getStatus(details);
  if (status) return toStatusFailure(status, message, hasKey);
  if (code === REQUEST_TIMED_OUT) return new ServerFailure('The service did not answer in time.');
  if (code === CONNECTION_CLOSED) {
    return getCloseReason?.() ?? new ServerFailure('The service closed the connection.');
  }
  const errorCode = details.errorCode ?? (typeof code === 'number' ? code : undefined);
  if (errorCode !== undefined && !parserErrors.test(message)) {
    const reason = createMask(getSecrets?.() ?? [])(message)
      .replace(/^MCP error -?\d+:/, '')
      .trim()
      .slice(0, 500);
    if (reason) return new ServerFailure('The service says: {reason}', 'refused', { reason });
    if (isTemporaryError(errorCode)) return new ServerFailure(HAS_PROBLEMS);
    return new ServerFailure(REFUSED, 'refused', { status: errorCode });
  }
  if (error instanceof TypeError || /fetch failed|ECONN|ENOTFOUND/.test(message)) {
    return new ServerFailure('Nothing answers at the address of this service.');
  }
  return new ServerFailure('The service answered in a format that Tolva does not know.');
}
