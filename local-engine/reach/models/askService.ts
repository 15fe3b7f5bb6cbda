import { anySignal } from '../../base/anySignal';
import { asFields, type Fields, isRecord, recordsIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { patient } from '../../base/patience';
import { LARGEST_FILES, LONGEST_TEXT, limited } from '../limited';

interface Request {
  headers?: Record<string, string>;
  /** Sent as JSON, unless it is a form or a file; without one the service is only read. */
  body?: object;
  within?: number;
  signal?: AbortSignal | undefined;
  /** Absent for a service whose address nobody has named. */
  fetch?: typeof fetch;
}

const ANSWER_WITHIN = patient(60_000);

/** What a service says of its refusal. */
export const reasonIn = (body: unknown): string => {
  if (!isRecord(body)) return '';
  const { error, detail, message } = body;
  const reason = [error, detail, message].flatMap((one) => (isRecord(one) ? one.message : one));
  return String(reason.find((one) => typeof one === 'string') ?? '').slice(0, 200);
};

async function explain(answer: Response): Promise<Refusal> {
  const { status } = answer;
  if (status === 401 || status === 403) {
    return new Refusal(400, 'key_refused', 'The server does not accept this key.');
  }
  if (status === 429) return new Refusal(429, 'too_many_requests', 'Too many requests.');
  if (status >= 500) {
    const text = 'The server answers, but has a problem of its own.';
    return new Refusal(400, 'server_failed', text);
  }
  const reason = reasonIn(await answer.json().catch(() => null));
  return new Refusal(400, 'service_refused', reason || `The service answered ${status}.`);
}

/** Asks a service outside. A key that is sent never follows a redirect to another place. */
export async function askService(
  url: string,
  { headers, body, within = ANSWER_WITHIN, signal, fetch: send = fetch }: Request = {},
): Promise<Response> {
  const limits = [AbortSignal.timeout(within), ...(signal ? [signal] : [])];
  const isJson = body && !(body instanceof FormData || body instanceof Blob);
  let begun: Response;
  try {
    begun = await send(url, {
      method: body ? 'POST' : 'GET',
      headers: { ...(isJson && { 'content-type': 'application/json' }), ...headers },
      body: isJson ? JSON.stringify(body) : body,
      redirect: 'error',
      signal: anySignal(...limits),
    });
  } catch {
    signal?.throwIfAborted();
    const text = 'Nothing answers at this address. Is the server running?';
    throw new Refusal(400, 'server_unreachable', text);
  }
  const answer = limited(begun, {
    text: LONGEST_TEXT,
    files: LARGEST_FILES,
    fail: () => new Refusal(400, 'server_failed', 'The server sent more than it was asked for.'),
  });
  if (!answer.ok) throw await explain(answer);
  return answer;
}

/** The records of a list in the answer; none where the service sends something else. */
export const readList = async (answer: Response, field: string): Promise<Fields[]> =>
  recordsIn(asFields(await answer.json().catch(() => null))[field]);
