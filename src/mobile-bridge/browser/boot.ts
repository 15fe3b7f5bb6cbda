import { createAdapters, publish } from '../adapters';
import { mountTolvaMobileOverlay } from '../overlay/mountOverlay';
import { createNetworkAdapter } from '../server/network';
import { validateTolvaServerOrigin } from '../server/origin';
import { createSecureStorage } from '../server/secureStorage';
import { createBrowserPlatform } from './platform';
import { redeemInBrowser } from './redeemInBrowser';

/** The page's own server, if phones would take it. */
function originOfPage(): string | null {
  try {
    return validateTolvaServerOrigin(window.location.origin).origin;
  } catch {
    return null;
  }
}

/** Browsers and the desktop app reach the engine by themselves; what they get is the rest. */
export function bootInBrowser(): void {
  const platform = createBrowserPlatform();
  const storage = createSecureStorage(platform.plugin, {
    otherwise: originOfPage(),
    onChosen: () => {},
  });
  const network = createNetworkAdapter(platform, storage);
  const tellPairingChanged = () => window.dispatchEvent(new CustomEvent('tolva:pairing-changed'));
  const redeem = async (code: string) => {
    const outcome = await redeemInBrowser(code);
    if (outcome.ok) tellPairingChanged();
    return outcome;
  };
  const adapters = createAdapters(platform, storage, network, 'web-ephemeral');
  publish({ ...adapters, isNative: false }, redeem);

  // Drafts and unsent messages shall outlast a full disk.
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
    serverOfPage: storage.getServerOrigin,
  });
}
