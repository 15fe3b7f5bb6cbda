import { asRecord, asTrue, collect, httpUrlOrNull, nonEmptyText } from './coerce';
import { optionalId, optionalLabel } from './workspaceFields';
import type { EmailState, GithubState } from './workspaceTypes';

export function normalizeEmail(answer: unknown): EmailState {
  const body = asRecord(answer);
  return {
    state: nonEmptyText(body.state) ?? 'signed-out',
    accounts: collect(body.accounts, (value) => {
      const entry = asRecord(value);
      const address = nonEmptyText(entry.address) ?? nonEmptyText(entry.email);
      if (address === null) return null;
      return {
        address,
        state: nonEmptyText(entry.state) ?? 'connected',
        incoming: optionalId(entry.incoming),
        outgoing: optionalId(entry.outgoing),
        error: optionalLabel(entry.error),
      };
    }),
  };
}

export function normalizeGithub(answer: unknown): GithubState {
  const body = asRecord(answer);
  const flow = asRecord(body.flow ?? body.device);
  const state = nonEmptyText(body.state) ?? 'signed-out';
  return {
    state,
    connected: state === 'signed-in' || asTrue(body.connected),
    login: optionalId(body.login) ?? optionalId(body.username),
    installing: state === 'installing' || state === 'signing-in' || undefined,
    userCode: optionalId(flow.userCode) ?? optionalId(body.userCode),
    verificationUrl:
      httpUrlOrNull(flow.verificationUri) ??
      httpUrlOrNull(flow.verificationUrl) ??
      httpUrlOrNull(body.verificationUrl) ??
      undefined,
    error: optionalLabel(body.error),
  };
}

/** The answer to the start of a device sign-in: never connected yet. */
export function normalizeGithubStart(answer: unknown): GithubState {
  const body = asRecord(answer);
  return {
    state: nonEmptyText(body.state) ?? 'signing-in',
    connected: false,
    installing: true,
    userCode: optionalId(body.userCode),
    verificationUrl:
      httpUrlOrNull(body.verificationUri) ?? httpUrlOrNull(body.verificationUrl) ?? undefined,
  };
}
