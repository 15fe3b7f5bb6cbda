import type { Workspace } from '../../context';
import { reachableAddress } from '../neighbours';
import type { MailServer } from './findMailServers';

/** A mail server at the address that was looked at: its name could lead elsewhere a moment later. */
export const locateServer = async (w: Workspace, server: MailServer): Promise<MailServer> => ({
  ...server,
  address: await reachableAddress(w, server.host),
});
