import { isCloudHost } from './client/addresses';
import { getHostInfo } from './computersOverview';
import type { HostInfo } from './records/providerTypes';
import type { ComputerRow } from './records/types';

export interface LocalComputerNotice {
  connected?: boolean;
  actionTitle?: string;
  actionDetail?: string;
}

/** Returns what the user can do about a disconnected computer, with the texts of the engine. */
export function localComputerNotice(
  host: HostInfo | undefined,
  row: ComputerRow | undefined,
): LocalComputerNotice | null {
  const notice: LocalComputerNotice = { ...host?.local };
  if (row?.connected !== undefined) notice.connected = row.connected;
  if (row?.actionTitle) notice.actionTitle = row.actionTitle;
  if (row?.actionDetail) notice.actionDetail = row.actionDetail;
  const hasText = notice.actionTitle || notice.actionDetail;
  return notice.connected === false && hasText ? notice : null;
}

/** True if the page is on the product's own web domain, which a build setting defines. */
export function isProductCloudDomain(
  { hostname }: Pick<Location, 'hostname'> = window.location,
): boolean {
  const domain = (import.meta.env.VITE_TOLVA_WEB_DOMAIN ?? '').toLowerCase();
  const host = hostname.toLowerCase().replace(/\.$/, '');
  return domain !== '' && (host === domain || host.endsWith(`.${domain}`));
}

/** True if the engine runs on a desktop computer that the user works at. */
export function isLocalDesktopHost(
  host: HostInfo | undefined = getHostInfo(),
  location: Location = window.location,
): boolean {
  if (isProductCloudDomain(location)) return false;
  return !(host?.isCloudHost ?? isCloudHost(location) ?? true);
}
