import type { Workspace } from '../../context';
import type { ScreenControl } from './screenControl';

/**
 * The client does not renew the control of such a screen. It lasts as long as the web socket of
 * the viewer, and this long after the socket has closed.
 */
const LEASE_MS = 5 * 60_000;

export const getComputerControl = ({ desktops, accountId }: Workspace, id: string): ScreenControl =>
  desktops.getControl(accountId, id, LEASE_MS);
