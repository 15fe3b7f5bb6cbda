import { translate } from '../../i18n/translate';
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { EngineError } from '../errors';
import { asCleanText, asRecord } from '../records/coerce';
import { normalizeEmail } from '../records/workspaceAccounts';
import type { EmailState } from '../records/workspaceTypes';

/** The engine refuses a mailbox with status 200, so the refusal stands in the answer alone. */
function refuseFailedMail(answer: unknown): unknown {
  const { ok, error } = asRecord(answer);
  if (ok !== false) return answer;
  const reason =
    asCleanText(error) ||
    translate('Движок не смог подключить почту. Проверьте пароль приложения и серверы.');
  throw new EngineError(reason, 400, 'email_connection_failed');
}

export const getEmail = (client: RequestCore): Promise<EmailState> =>
  client.request('/api/email', {}, normalizeEmail);

/** Mail servers answer slowly. */
const postMail = (client: RequestCore, path: string, fields: object): Promise<unknown> =>
  client.request(path, jsonInit('POST', fields), refuseFailedMail, 120_000);

export const addEmailAccount = (client: RequestCore, fields: object): Promise<unknown> =>
  postMail(client, '/api/email/accounts', fields);

export const testEmail = (client: RequestCore, address: string): Promise<unknown> =>
  postMail(client, `/api/email/accounts/${encodeURIComponent(address)}/test`, {});

/** Gives a mailbox that only receives another server to send with. */
export const repairEmailOutgoing = (
  client: RequestCore,
  address: string,
  fields: object,
): Promise<unknown> =>
  postMail(client, `/api/email/accounts/${encodeURIComponent(address)}/outgoing`, fields);
