import type { Workspace } from '../context';
import { describeGithub } from './githubSignIn';
import { listMailAccounts } from './mailAccounts';

/** The outside services that the bots may use, by their ids. */
export function describeConnections(w: Workspace) {
  const github = describeGithub(w).state;
  return {
    ...(github !== 'signed-out' && {
      github: { connected: github === 'signed-in', pending: github === 'signing-in' },
    }),
    // Under this id the client calls it mail, whatever the provider.
    ...(listMailAccounts(w).length > 0 && { gmail: { connected: true } }),
  };
}
