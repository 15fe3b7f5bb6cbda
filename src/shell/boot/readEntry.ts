import { takePairingCodeFromAddress } from '../../engine/session';
import { USER_CODE } from '../../engine/userCode';
import { applyDeviceProfile } from '../device/currentDevice';
import { capturePendingRoomLink } from '../device/pendingInvites';
import { replaceAddress } from '../device/replaceAddress';
import { captureSharingLink } from '../device/sharingLinks';
import type { AppRootProps } from '../root/AppRoot';
import { lazyFunctions, type TmaLaunch } from '../screens/lazyFunctions';
import { consumeThreadLink } from './threadLink';

const isPairPath = ({ pathname }: Location) =>
  pathname === '/pair' || pathname.startsWith('/pair/');

const fragmentValue = (hash: string, name: string) =>
  new RegExp(`[#&]${name}=([^&]*)`).exec(hash)?.[1];

/** Returns the device code on the Mac pairing page, and null on every other page. */
function readPairMacPath({ pathname, search }: Location): { userCode: string | null } | null {
  if (!/^\/pair-mac\/?$/.test(pathname)) return null;
  const code = new URLSearchParams(search).get('code') ?? '';
  return { userCode: USER_CODE.test(code) ? code.toUpperCase() : null };
}

const isPairPathWithoutCode = (location: Location): boolean =>
  isPairPath(location) && !fragmentValue(location.hash, 'code');

function pairQrTokenFromUrl(location: Location): string | null {
  if (!isPairPath(location)) return null;
  try {
    const token = decodeURIComponent(fragmentValue(location.hash, 'qr') ?? '');
    return /^[A-Za-z0-9_-]{16,256}$/.test(token) ? token : null;
  } catch {
    return null;
  }
}

/** The root component that this page renders, and the Telegram link code for an optional dialog. */
export type PageEntry = { linkCode: string | null } & (
  | { root: 'pairMac'; userCode: string | null }
  | { root: 'showcase'; slug: string | null }
  | { root: 'telegram'; launch: TmaLaunch; app: AppRootProps }
  | { root: 'app'; app: AppRootProps }
);

/**
 * Parses the page's address and removes invites and codes from it. The order matters: each reader
 * changes the address for the next one, and the last one clears the rest.
 */
export function readEntry(page: Window, tasks = lazyFunctions): PageEntry {
  const { location } = page;
  const launch = tasks.detectTmaLaunch(page);
  if (launch) {
    page.document.documentElement.dataset.tma = '1';
    if (location.hash.includes('tgWebApp')) {
      replaceAddress(page, location.pathname + location.search, page.history.state);
    }
  }
  const linkCode = launch ? null : tasks.takeTmaLinkCode(page);
  const route = captureSharingLink(page);
  capturePendingRoomLink(page);
  consumeThreadLink(page);

  const pairMac = readPairMacPath(location);
  if (!pairMac) tasks.installBridgeDeepLinks(page);
  const isWithoutCode = isPairPathWithoutCode(location);
  const pairQrR15 = pairQrTokenFromUrl(location);
  const initialPairingCode = takePairingCodeFromAddress();
  applyDeviceProfile();

  // These two pages do not ask about the link.
  if (linkCode && (pairMac || route?.kind === 'bots')) void tasks.saveTmaLinkCode(linkCode);
  if (pairMac) {
    return { root: 'pairMac', userCode: pairMac.userCode, linkCode: null };
  }
  if (route?.kind === 'bots') {
    return { root: 'showcase', slug: route.slug, linkCode: null };
  }
  const app = {
    initialPairingCode,
    pairWithoutCodeR12: isWithoutCode && !pairQrR15,
    pairQrR15,
  };
  return launch ? { root: 'telegram', launch, app, linkCode } : { root: 'app', app, linkCode };
}
