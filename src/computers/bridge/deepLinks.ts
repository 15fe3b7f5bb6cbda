import { waitForFirstScreen } from '../../engine/loading/firstScreen';
import { emitPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { USER_CODE } from '../../engine/userCode';
import { cleanShortText } from './bridgeStatus';
import { bridgeOrigins } from './cloudAddress';

const FRESH_FOR = 60_000;
/** The settings open first. */
const FOCUS_AFTER = 60;

interface PendingBridgeLink {
  code: string | null;
  at: number;
}

let pending: PendingBridgeLink | null = null;

const codeInUrl = (url: unknown): string | null =>
  typeof url === 'string' && URL.canParse(url) ? new URL(url).searchParams.get('code') : null;

/** A link comes as its address, or as a record that holds the address or the code. */
export function parseBridgeDeepLink(payload: unknown): { code: string | null } {
  const { code, userCode, url } = asRecord(payload);
  const found = cleanShortText(code ?? userCode) ?? codeInUrl(payload) ?? codeInUrl(url);
  return { code: found && USER_CODE.test(found) ? found.toUpperCase() : null };
}

/** Leads to the card that links this computer. */
export async function openBridgeLink(payload: unknown): Promise<void> {
  const { code } = parseBridgeDeepLink(payload);
  pending = { code, at: Date.now() };
  await waitForFirstScreen();
  emitPageEvent('tolva:open-settings', { tab: 'computers' });
  setTimeout(() => emitPageEvent('tolva:r19f-focus-bridge', { code }), FOCUS_AFTER);
}

/** The link that was followed last, for a card that opens because of it. */
export function takePendingBridgeCode(): PendingBridgeLink | null {
  const link = pending;
  pending = null;
  return link && Date.now() - link.at < FRESH_FOR ? link : null;
}

/** Opens the desktop app on a code. */
export function bridgeConnectLink(code: string | null, origin = bridgeOrigins()[0]): string {
  const wanted = `tolva://connect-bridge?origin=${encodeURIComponent(origin ?? '')}`;
  return code && USER_CODE.test(code) ? `${wanted}&code=${code.toUpperCase()}` : wanted;
}
