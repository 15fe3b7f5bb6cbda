import { jsonInit } from './callApi';
import { fetchEngineJson } from './client/engineFetch';
import { isLoopbackHost } from './hosts';
import { asRecord } from './records/coerce';

const isOwnerAnswer = ({ body }: { body: unknown }): boolean =>
  asRecord(body).isOwnerBrowser === true;

/**
 * Whether this browser is the owner's, on the engine's own computer. It then works without a
 * session.
 */
export const isOwnerBrowser = async (): Promise<boolean> =>
  isLoopbackHost() && isOwnerAnswer(await fetchEngineJson('/api/auth/owner'));

/** Whether the owner needs no session on this computer, but this browser may be new to the engine. */
export const isOwnersPlace = async (): Promise<boolean> =>
  isLoopbackHost() &&
  asRecord((await fetchEngineJson('/api/auth/owner')).body).isOwnersPlace === true;

/** Makes this browser the owner's, if the engine has printed the code and runs on this computer. */
export const becomeOwnerBrowser = async (code: string): Promise<boolean> =>
  isLoopbackHost() &&
  isOwnerAnswer(await fetchEngineJson('/api/auth/owner', jsonInit('POST', { code })));
