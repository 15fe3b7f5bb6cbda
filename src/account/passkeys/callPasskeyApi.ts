import { apiErrorText, jsonInit } from '../../engine/callApi';
import type { RequestCore } from '../../engine/client/requestCore';
import { nonEmptyText, type RawRecord } from '../../engine/records/coerce';

/** A passkey error with a code. Each screen has its own texts for the codes. */
export class PasskeyError496 extends Error {
  override readonly name = 'PasskeyError496';

  constructor(
    message: string,
    readonly code = 'passkey_failed',
  ) {
    super(message);
  }
}

export const getPasskeyErrorCode = (failure: unknown): string =>
  failure instanceof PasskeyError496 ? failure.code : 'passkey_failed';

const PASSKEY_API_TIMEOUT_MS = 10_000;

/** Sends a POST request if there are fields, else a GET request. */
export async function callPasskeyApi(
  client: Pick<RequestCore, 'send590'>,
  path: string,
  fields?: object,
): Promise<RawRecord> {
  const { ok, status, body } = await client
    .send590(
      `/api/tolva-passkeys${path}`,
      fields ? jsonInit('POST', fields) : {},
      PASSKEY_API_TIMEOUT_MS,
    )
    // Offline requests reject without being sent.
    .catch(() => ({ ok: false, status: 0, body: {} as RawRecord }));
  if (ok && body.ok !== false) return body;
  if (status === 408)
    throw new PasskeyError496('Passkey service did not answer in 10 seconds', 'passkey_timeout');
  if (status === 0)
    throw new PasskeyError496('Passkey service is unavailable', 'passkey_unavailable');
  throw new PasskeyError496(
    apiErrorText(body) || `Passkey request failed (${status})`,
    nonEmptyText(body.code) ?? nonEmptyText(body.error) ?? `http_${status}`,
  );
}
