import type { Workspace } from '../../context';
import { resolveAllowedAddress } from '../networkAccess';
import type { MailServer } from './findMailServers';

/**
 * Adds the checked IP address to a mail server, because its DNS record could change before the
 * connection.
 */
export const resolveMailServer = async (w: Workspace, server: MailServer): Promise<MailServer> => ({
  ...server,
  address: await resolveAllowedAddress(w, server.host),
});
