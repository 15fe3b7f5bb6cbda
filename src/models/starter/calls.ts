import { currentFetch } from '../../engine/callApi';
import { isLocalOnlyPath, onCloudHost } from '../../engine/client/addresses';
import { startDeadline } from '../../engine/client/deadline';
import { isFilledText, oneOf, parseRecord, type RawRecord } from '../../engine/records/coerce';

/** The free allowance is no part of the engine: its calls go out without the engine's client. */
const STARTER_PREFIX = '/api/tolva-starter/';

/** Why a call of the allowance or of its sign-in has failed. */
export class StarterError83 extends Error {
  override name = 'StarterError83';

  constructor(
    message: string,
    readonly code: string,
    /** 0 when no answer came, or nothing was sent. */
    readonly status = 0,
  ) {
    super(message);
  }
}

export interface StarterAnswer {
  status: number;
  body: RawRecord;
}

export const isSuccess = ({ status }: { status: number }): boolean => status >= 200 && status < 300;

interface Call {
  send: typeof fetch;
  timeoutMs: number;
  /** What is said when no answer comes. */
  unreachable: string;
}

async function ask(path: string, init: RequestInit, call: Call): Promise<StarterAnswer> {
  const deadline = startDeadline(call.timeoutMs);
  try {
    const response = await call.send(path, {
      credentials: 'include',
      cache: 'no-store',
      ...init,
      headers: {
        accept: 'application/json',
        ...(init.body && { 'content-type': 'application/json' }),
        ...init.headers,
      },
      signal: deadline.signal,
    });
    return { status: response.status, body: parseRecord(await response.text()) };
  } catch {
    throw new StarterError83(call.unreachable, 'starter_unreachable');
  } finally {
    deadline.end();
  }
}

/** Asks the gateway of the allowance. Resolves for every status. */
export async function starterFetch(
  path: string,
  init: RequestInit = {},
  send = currentFetch,
  timeoutMs = 10_000,
): Promise<StarterAnswer> {
  if (!path.startsWith(STARTER_PREFIX) || path.includes('?')) {
    throw new StarterError83('Only the local Starter seam is allowed', 'bad_path');
  }
  if (onCloudHost() && isLocalOnlyPath(path)) {
    throw new StarterError83('Not available on Tolva Cloud', 'cloud_unsupported');
  }
  return ask(path, init, { send, timeoutMs, unreachable: 'Starter gateway unreachable' });
}

/** Asks for a sign-in to the engine's own accounts. */
export const postEmailAuth = (
  path: string,
  body: RawRecord,
  send = currentFetch,
): Promise<StarterAnswer> => {
  const call = { send, timeoutMs: 15_000, unreachable: 'Sign-in service unreachable' };
  return ask(path, { method: 'POST', body: JSON.stringify(body) }, call);
};

const messageOf = ({ status, body }: StarterAnswer): string =>
  isFilledText(body.error) ? body.error : `HTTP ${status}`;

const firstText = (...values: unknown[]): string | undefined => values.find(isFilledText)?.trim();

export function starterErrorFrom(answer: StarterAnswer, fallbackCode: string): StarterError83 {
  const { status, body } = answer;
  const silentCode = status === 503 ? 'starter_accounting_unavailable' : fallbackCode;
  const code = firstText(body.code, body.errorKey) ?? silentCode;
  return new StarterError83(messageOf(answer), code, status);
}

const signInCodes = [
  'email_not_set_up',
  'cloud_personal',
  'email_code_wrong',
  'sign_in_too_many',
  'invalid_email',
  'invalid_code',
] as const;

const codeOfStatus: Record<number, string> = {
  401: 'email_code_wrong',
  403: 'cloud_personal',
  404: 'email_not_set_up',
  429: 'sign_in_too_many',
};

export function emailAuthError(answer: StarterAnswer, fallbackCode: string): StarterError83 {
  const { status, body } = answer;
  const told = oneOf(firstText(body.code, body.errorKey, body.error), signInCodes);
  return new StarterError83(
    messageOf(answer),
    told ?? codeOfStatus[status] ?? fallbackCode,
    status,
  );
}
