import type { Workspace } from '../../context';
import type { ScreenControl } from './screenControl';

/**
 * These leases are not renewed by a client. They last as long as the socket, and this long after
 * it has closed.
 */
const LEASE_MS = 5 * 60_000;

export const getComputerControl = ({ desktops, accountId }: Workspace, id: string): ScreenControl =>
  desktops.getControl(accountId, id, LEASE_MS);
