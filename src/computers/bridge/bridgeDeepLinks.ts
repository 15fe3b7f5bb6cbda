import { waitForFirstScreen } from '../../engine/loading/firstScreen';
import { emitPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { USER_CODE } from '../../engine/userCode';
import { cleanShortText } from './bridgeStatus';
import { bridgeOrigins } from './bridgeUrls';

const LINK_LIFETIME_MS = 60_000;
/** The settings page needs this time to open before its card can be focused. */
const FOCUS_DELAY_MS = 60;

interface PendingBridgeLink {
  code: string | null;
  at: number;
}

let pending: PendingBridgeLink | null = null;

const getCodeFromUrl = (url: unknown): string | null =>
  typeof url === 'string' && URL.canParse(url) ? new URL(url).searchParams.get('code') : null;

/**
 * Reads the pairing code from a deep link. The desktop app sends either a URL or an object with a
 * URL or a code.
 */
export function parseBridgeDeepLink(payload: unknown): { code: string | null } {
  const { code, userCode, url } = asRecord(payload);
  const found = cleanShortText(code ?? userCode) ?? getCodeFromUrl(payload) ?? getCodeFromUrl(url);
  return { code: found && USER_CODE.test(found) ? found.toUpperCase() : null };
}

/** Opens the settings at the card that links this computer. */
export async function openBridgeLink(payload: unknown): Promise<void> {
  const { code } = parseBridgeDeepLink(payload);
  pending = { code, at: Date.now() };
  await waitForFirstScreen();
  emitPageEvent('tolva:open-settings', { tab: 'computers' });
  setTimeout(() => emitPageEvent('tolva:r19f-focus-bridge', { code }), FOCUS_DELAY_MS);
}

/**
 * Returns the latest deep link, but only once. The card calls this when it mounts, because the
 * link may have opened the page that contains it.
 */
export function takePendingBridgeCode(): PendingBridgeLink | null {
  const link = pending;
  pending = null;
  return link && Date.now() - link.at < LINK_LIFETIME_MS ? link : null;
}

/** A link that opens the desktop app with a pairing code. */
export function bridgeConnectLink(code: string | null, origin = bridgeOrigins()[0]): string {
  const link = `tolva://connect-bridge?origin=${encodeURIComponent(origin ?? '')}`;
  return code && USER_CODE.test(code) ? `${link}&code=${code.toUpperCase()}` : link;
}
