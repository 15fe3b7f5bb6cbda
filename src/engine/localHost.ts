import { isCloudHost } from './client/addresses';
import { getHostInfo } from './computersOverview';
import type { HostInfo } from './records/providerTypes';
import type { ComputerRow } from './records/types';

export interface LocalComputerNotice {
  connected?: boolean;
  actionTitle?: string;
  actionDetail?: string;
}

/** What the user can do about a computer that is not connected, in the words of its engine. */
export function localComputerNotice(
  host: HostInfo | undefined,
  row: ComputerRow | undefined,
): LocalComputerNotice | null {
  const notice: LocalComputerNotice = { ...host?.local };
  if (row?.connected !== undefined) notice.connected = row.connected;
  if (row?.actionTitle) notice.actionTitle = row.actionTitle;
  if (row?.actionDetail) notice.actionDetail = row.actionDetail;
  const isTold = notice.actionTitle || notice.actionDetail;
  return notice.connected === false && isTold ? notice : null;
}

/** The domain of the product's web pages is a setting of the build. */
export function isProductCloudDomain(
  { hostname }: Pick<Location, 'hostname'> = window.location,
): boolean {
  const domain = (import.meta.env.VITE_TOLVA_WEB_DOMAIN ?? '').toLowerCase();
  const host = hostname.toLowerCase().replace(/\.$/, '');
  return domain !== '' && (host === domain || host.endsWith(`.${domain}`));
}

/** Whether the engine runs on a desktop that the user sits at. */
export function isLocalDesktopHost(
  host: HostInfo | undefined = getHostInfo(),
  location: Location = window.location,
): boolean {
  if (isProductCloudDomain(location)) return false;
  return !(host?.isCloudHost ?? isCloudHost(location) ?? true);
}
