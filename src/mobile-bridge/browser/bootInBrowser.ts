import { newUuid } from '../../engine/newUuid';
import { createAdapters, publishAdapters } from '../adapters';
import { mountTolvaMobileOverlay } from '../overlay/mountOverlay';
import { type PairOutcome, sanitizePairingErrorCode } from '../pairing/redeemPairingCode';
import { createNetworkAdapter } from '../server/createNetworkAdapter';
import { createSecureStorage } from '../server/secureStorage';
import { validateTolvaServerOrigin } from '../server/serverOrigin';
import { createBrowserPlatform } from './browserPlatform';

const createFailure = (code: unknown, fallback: string): PairOutcome => ({
  ok: false,
  error: sanitizePairingErrorCode(code, fallback),
});

/** Exchanges a one-time code for a session cookie of the page's server. */
async function redeemInBrowser(code: string): Promise<PairOutcome> {
  const payload = {
    code: code.trim(),
    label: 'Tolva Mobile',
    cookie: true,
    attemptId: newUuid(),
  };
  try {
    const response = await fetch('/api/auth/pair', {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      credentials: 'include',
      redirect: 'error',
      body: JSON.stringify(payload),
    });
    if (response.ok) return { ok: true };
    const body = await response.json().catch(() => ({}));
    return createFailure(body?.code, `HTTP_${response.status}`);
  } catch {
    return createFailure(null, 'ERR_PAIRING_FAILED');
  }
}

/** Returns the page's origin, or null if the phone app would reject it as a server. */
function getPageOrigin(): string | null {
  try {
    return validateTolvaServerOrigin(window.location.origin).origin;
  } catch {
    return null;
  }
}

/**
 * Starts the bridge in browsers and in the desktop app. Their page comes from the engine itself,
 * so `fetch` and the other network functions need no replacement.
 */
export function bootInBrowser(): void {
  const platform = createBrowserPlatform();
  const storage = createSecureStorage(platform.plugin, {
    defaultOrigin: getPageOrigin(),
    onChosen: () => {},
  });
  const network = createNetworkAdapter(platform, storage);
  const emitPairingChanged = () => window.dispatchEvent(new CustomEvent('tolva:pairing-changed'));
  const redeem = async (code: string) => {
    const outcome = await redeemInBrowser(code);
    if (outcome.ok) emitPairingChanged();
    return outcome;
  };
  const adapters = createAdapters(platform, storage, network, 'web-ephemeral');
  publishAdapters({ ...adapters, isNative: false }, redeem);

  // Asks the browser not to delete drafts and unsent messages when the disk is full.
  navigator.storage?.persist?.().catch(() => {});

  mountTolvaMobileOverlay({
    surface: platform.platform,
    isNative: false,
    storage,
    network,
    redeem,
    async signOut(origin) {
      await fetch('/api/auth/logout', { method: 'POST', body: '{}' }).catch(() => {});
      await storage.clearDeviceCredential(origin);
    },
    getPageServer: storage.getServerOrigin,
  });
}
