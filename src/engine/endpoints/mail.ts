/*
 * Reads the mail accounts and adds, tests or repairs them. The three changing requests share
 * `postMail`, which has `throwIfMailFailed` inspect each answer, so they reject even when only the
 * body reports a failure. `getEmail` skips that check and just normalizes the state.
 */
import { translate } from '../../i18n/translate';
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import { asCleanText, asRecord } from '../records/coerce';
import { normalizeEmail } from '../records/workspaceAccounts';
import type { EmailState } from '../records/workspaceTypes';

/** The engine reports a rejected mailbox with status 200 and `ok: false`. */
function throwIfMailFailed(response: unknown): unknown {
  const { ok, error } = asRecord(response);
  // Only an explicit false is a failure; an answer without `ok` passes through unchanged.
  if (ok !== false) return response;
  const reason =
    asCleanText(error) ||
    translate('Движок не смог подключить почту. Проверьте пароль приложения и серверы.');
  // The HTTP status was a success, so a fixed status and code let callers recognise this error.
  throw new EngineError(reason, 400, 'email_connection_failed');
}

export const getEmail = (client: RequestCore): Promise<EmailState> =>
  client.request('/api/email', {}, normalizeEmail);

/** Uses a long timeout, because mail servers respond slowly. */
const postMail = (client: RequestCore, path: string, fields: object): Promise<unknown> =>
  client.request(path, jsonInit('POST', fields), throwIfMailFailed, 120_000);

/**
 * The result is the raw answer; call `getEmail` for the normalized state.
 */
export const addEmailAccount = (client: RequestCore, fields: object): Promise<unknown> =>
  postMail(client, '/api/email/accounts', fields);

export const testEmail = (client: RequestCore, address: string): Promise<unknown> =>
  postMail(client, `/api/email/accounts/${encodeURIComponent(address)}/test`, {});

/** Sets another outgoing server for a mailbox that can only receive. */
export const repairEmailOutgoing = (
  client: RequestCore,
  address: string,
  fields: object,
): Promise<unknown> =>
  postMail(client, `/api/email/accounts/${encodeURIComponent(address)}/outgoing`, fields);
