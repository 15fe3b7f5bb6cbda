import { translate } from '../../i18n/translate';
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { EngineError } from '../errors';
import { asCleanText, asRecord } from '../records/coerce';
import {
  normalizeEmail,
  normalizeGithub,
  normalizeGithubStart,
} from '../records/workspaceAccounts';
import type { EmailState, GithubState } from '../records/workspaceTypes';

const accountPath = (address: string) => `/api/email/accounts/${encodeURIComponent(address)}`;

/** The engine refuses a mailbox with status 200, so the refusal stands in the answer alone. */
function refuseFailedMail(answer: unknown): unknown {
  const { ok, error } = asRecord(answer);
  if (ok !== false) return answer;
  const reason =
    asCleanText(error) ||
    translate('Движок не смог подключить почту. Проверьте пароль приложения и серверы.');
  throw new EngineError(reason, 400, 'email_connection_failed');
}

/** Mail servers answer slowly. */
const postMail = (core: RequestCore, path: string, fields: object): Promise<unknown> =>
  core.request(path, jsonInit('POST', fields), refuseFailedMail, 120_000);

export const mailEndpoints = {
  getEmail: (core: RequestCore): Promise<EmailState> =>
    core.request('/api/email', {}, normalizeEmail),

  addEmailAccount: (core: RequestCore, fields: object): Promise<unknown> =>
    postMail(core, '/api/email/accounts', fields),

  repairEmailOutgoing: (core: RequestCore, address: string, fields: object): Promise<unknown> =>
    postMail(core, `${accountPath(address)}/outgoing`, fields),

  testEmail: (core: RequestCore, address: string): Promise<unknown> =>
    postMail(core, `${accountPath(address)}/test`, {}),

  getGithub: (core: RequestCore, isCheck = false): Promise<GithubState> =>
    core.request(
      isCheck ? '/api/github/sign-in?check=1' : '/api/github/sign-in',
      {},
      normalizeGithub,
    ),

  /** Starts a sign-in by a code that the user types on another page. */
  startGithub: (core: RequestCore): Promise<GithubState> =>
    core.request('/api/github/sign-in/start', jsonInit('POST', {}), normalizeGithubStart),

  githubToken: (core: RequestCore, token: string): Promise<unknown> =>
    core.request('/api/github/sign-in/token', jsonInit('POST', { token })),

  cancelGithub: (core: RequestCore): Promise<unknown> =>
    core.request('/api/github/sign-in/cancel', jsonInit('POST', {})),

  signOutGithub: (core: RequestCore): Promise<unknown> =>
    core.request('/api/github/sign-in/sign-out', jsonInit('POST', {})),
};
