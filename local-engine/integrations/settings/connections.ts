import type { Workspace } from '../../context';
import { listMailAccounts } from '../../workspaces/vault/mailAccounts';
import { readSignIn } from '../github/githubSignIn';

/** Describes the external services that the bots may use, by ID. */
export function describeConnections(w: Workspace) {
  const github = readSignIn(w).state;
  return {
    ...(github !== 'signed-out' && {
      github: { connected: github === 'signed-in', pending: github === 'signing-in' },
    }),
    // The client shows this ID as mail, whatever the provider is.
    ...(listMailAccounts(w).some(({ state }) => state === 'connected') && {
      gmail: { connected: true },
    }),
  };
}
