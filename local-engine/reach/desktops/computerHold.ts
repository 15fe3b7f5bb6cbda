import type { Workspace } from '../../context';
import type { ScreenHold } from './screenHold';

/** Nobody renews it: it lasts as long as its socket, and this long without one. */
const LEASE_LASTS = 5 * 60_000;

/** Who steers the screen of a computer of the computers' list. */
export const holdOfComputer = ({ desktops, accountId }: Workspace, id: string): ScreenHold =>
  desktops.holdOf(accountId, id, LEASE_LASTS);
