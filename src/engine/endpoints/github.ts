/*
 * Starts, follows and ends a GitHub sign-in. `startGithub` and `getGithub` both produce a
 * `GithubState`, so a caller can show the start and the later progress in the same way. Sending a
 * token, cancelling and signing out return the answer uninterpreted; call `getGithub` afterwards
 * to learn the resulting state.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { normalizeGithub, normalizeGithubStart } from '../records/workspaceAccounts';
import type { GithubState } from '../records/workspaceTypes';

export const getGithub = (client: RequestCore, isCheck = false): Promise<GithubState> =>
  client.request(
    isCheck ? '/api/github/sign-in?check=1' : '/api/github/sign-in',
    {},
    normalizeGithub,
  );

/** Starts a device sign-in: the user types a code on a GitHub page. */
export const startGithub = (client: RequestCore): Promise<GithubState> =>
  client.request('/api/github/sign-in/start', jsonInit('POST', {}), normalizeGithubStart);

/**
 * The token travels in the body, which keeps it out of the request address.
 */
export const githubToken = (client: RequestCore, token: string): Promise<unknown> =>
  client.request('/api/github/sign-in/token', jsonInit('POST', { token }));

export const cancelGithub = (client: RequestCore): Promise<unknown> =>
  client.request('/api/github/sign-in/cancel', jsonInit('POST', {}));

export const signOutGithub = (client: RequestCore): Promise<unknown> =>
  client.request('/api/github/sign-in/sign-out', jsonInit('POST', {}));
