import type { Workspace } from '../../context';
import { listMailAccounts } from '../../homes/safe/mailAccounts';
import { readSignIn } from '../github/signIn';

/** The outside services that the bots may use, by their ids. */
export function describeConnections(w: Workspace) {
  const github = readSignIn(w).state;
  return {
    ...(github !== 'signed-out' && {
      github: { connected: github === 'signed-in', pending: github === 'signing-in' },
    }),
    // Under this id the client calls it mail, whatever the provider.
    ...(listMailAccounts(w).some(({ state }) => state === 'connected') && {
      gmail: { connected: true },
    }),
  };
}
