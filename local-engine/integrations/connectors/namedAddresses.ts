import { isLocalOrPrivateHost } from '../../../src/engine/connectors/localHosts';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { fetchFor, isLocalHost } from '../networkAccess';
import { fetchPublic } from './fetchPublic';
import { guardedFetch } from './guardedFetch';
import { ServerFailure } from './serverFailure';

// Servers name further addresses themselves, for example where to sign in. A server on the internet
// may only name others there: otherwise it could send requests into the user's own network.

const RESPONSE_TIMEOUT_MS = scaleTimeout(15_000);

/** Returns whether a server is in the user's own network, and may name this address there. */
async function mayNameLocal(serverUrl: string, { origin, protocol }: URL): Promise<boolean> {
  const server = new URL(serverUrl);
  if (origin === server.origin) return true;
  if (!(await isLocalHost(server.hostname))) return false;
  // The owner of a public name can make it lead into this network at any time. That does not help
  // them over TLS, where the device that answers needs a certificate for the address.
  return protocol === 'https:' || isLocalOrPrivateHost(server.hostname);
}

/**
 * Throws if a server may not name this address. Returns whether the address is in the user's own
 * network.
 */
export async function checkNamedAddress(serverUrl: string, address: string | URL) {
  const url = new URL(address);
  if (!/^https?:$/.test(url.protocol)) throw new Error('Only web addresses can be opened.');
  const isLocal = await isLocalHost(url.hostname);
  if (isLocal && !(await mayNameLocal(serverUrl, url))) {
    throw new ServerFailure('This service is on the internet, but leads into your own network.');
  }
  return isLocal;
}

/**
 * Returns the `fetch` for a server and the addresses that it names. It has a short timeout by
 * default, because a user or another request waits for it.
 */
export const fetchNamedBy =
  (w: Workspace, serverUrl: string): typeof fetch =>
  async (address, init) => {
    const url = address instanceof Request ? address.url : address;
    // `fetchPublic` checks the address again when it connects.
    const send = (await checkNamedAddress(serverUrl, url)) ? fetchFor(w) : fetchPublic;
    const signal = init?.signal ?? AbortSignal.timeout(RESPONSE_TIMEOUT_MS);
    return guardedFetch(w, undefined, send)(address, { ...init, signal });
  };
