/*
 * Turns the engine's answers about mail accounts and the GitHub sign-in into state records. Both
 * GitHub functions return the same type, so the start of a sign-in and a later status answer can
 * be handled alike. Several values may arrive under more than one name, and the first usable one
 * wins.
 */
import { asRecord, asTrue, collect, httpUrlOrNull, nonEmptyText } from './coerce';
import { optionalId, optionalLabel } from './workspaceFields';
import type { EmailState, GithubState } from './workspaceTypes';

export function normalizeEmail(response: unknown): EmailState {
  const body = asRecord(response);
  return {
    state: nonEmptyText(body.state) ?? 'signed-out',
    accounts: collect(body.accounts, (value) => {
      const entry = asRecord(value);
      // The address identifies the account, so an entry with neither field is left out of the
      // list.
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

export function normalizeGithub(response: unknown): GithubState {
  const body = asRecord(response);
  const flow = asRecord(body.flow ?? body.device);
  // Determined before the result because connected and installing depend on it. With 'signing-in',
  // installing is true; with 'signed-in', connected is true even if the engine sends no such
  // field.
  const state = nonEmptyText(body.state) ?? 'signed-out';
  // The field installing is true or undefined, never false. A sign-in code or address is looked up
  // in the nested flow first and then in the body.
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

/** The response to the start of a device sign-in. The account is never connected at this point. */
export function normalizeGithubStart(response: unknown): GithubState {
  const body = asRecord(response);
  // Here installing is true whatever state was sent, and the code is read from the body alone, not
  // from a nested flow.
  return {
    state: nonEmptyText(body.state) ?? 'signing-in',
    connected: false,
    installing: true,
    userCode: optionalId(body.userCode),
    verificationUrl:
      httpUrlOrNull(body.verificationUri) ?? httpUrlOrNull(body.verificationUrl) ?? undefined,
  };
}
