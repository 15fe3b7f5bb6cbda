import { fill, type TextValues } from '../../base/words/language';

/** `key`: it wants one, or another one than it was given. `forgotten`: the server was started anew and
 * does not know the connection any more. */
type Reason = 'sign-in' | 'key' | 'refused' | 'outage' | 'forgotten';

/** Why a connected server did not do what it was asked, in a sentence for its user and the model. */
export class ServerFailure extends Error {
  override name = 'Failure';

  constructor(
    /** The sentence before its values are filled in, as the catalogue of texts knows it. */
    readonly text: string,
    readonly reason: Reason = 'outage',
    readonly values: TextValues = {},
  ) {
    super(fill(text, values));
  }
}

/** Nobody signs in there: its people were given a key. */
export const KEY_NEEDED = 'This server wants a key.';

/** What the service was asked to do may be done all the same. */
export const tooMuch = (): ServerFailure =>
  new ServerFailure('The service sent more at once than Tolva can take in.', 'refused');

/** Numbers of the protocol for a connection that closed and for an answer that never came. */
const CLOSED = -32000;
const TIMED_OUT = -32001;

interface Told {
  code?: unknown;
  message?: string;
  /** Only the failures of a sign-in carry such a word. */
  errorCode?: string;
}

function statusOf({ code, message }: Told): number {
  const [, told = ''] = /\(HTTP (\d{3})\)/.exec(message ?? '') ?? [];
  return typeof code === 'number' && code >= 400 && code < 600 ? code : Number(told);
}

function explainStatus(status: number, message: string, hasKey: boolean): ServerFailure {
  if (status === 401 && !hasKey) {
    return new ServerFailure('Sign in to this service first.', 'sign-in');
  }
  if (status === 401) return new ServerFailure('The service does not accept the key.', 'key');
  if (status === 403) return new ServerFailure('The account may not do this there.', 'refused');
  if (status >= 500) return new ServerFailure('The service has a problem of its own.');
  const isForgotten = status === 404 || (status === 400 && /session/i.test(message));
  const text = 'The service refused the request ({status}).';
  return new ServerFailure(text, isForgotten ? 'forgotten' : 'refused', { status });
}

interface Way {
  /** Whether the user has given a key for the server. */
  hasKey: boolean;
  /** Why the other side has ended the connection. */
  whyEnded?: () => ServerFailure | undefined;
}

export function explainFailure(error: unknown, { hasKey, whyEnded }: Way): ServerFailure {
  if (error instanceof ServerFailure) return error;
  const told = error as Told;
  const { code, message = '' } = told;
  const status = statusOf(told);
  if (status) return explainStatus(status, message, hasKey);
  if (code === TIMED_OUT) return new ServerFailure('The service did not answer in time.');
  if (code === CLOSED) {
    return whyEnded?.() ?? new ServerFailure('The service closed the connection.');
  }
  if (typeof code === 'number' || told.errorCode) {
    const reason = message.replace(/^MCP error -?\d+: /, '').slice(0, 500);
    return new ServerFailure('The service says: {reason}', 'refused', { reason });
  }
  if (error instanceof TypeError || /fetch failed|ECONN|ENOTFOUND/.test(message)) {
    return new ServerFailure('Nothing answers at the address of this service.');
  }
  return new ServerFailure('The service answered in a form that Tolva does not know.');
}
