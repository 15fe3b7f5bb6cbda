import { createAdapters, publishAdapters } from './adapters';
import { bootInBrowser } from './browser/bootInBrowser';
import { consumeNativePlatform, type NativePlatform } from './nativePlatform';
import { mountTolvaMobileOverlay } from './overlay/mountOverlay';
import { createNetworkAdapter } from './server/createNetworkAdapter';
import { createSecureStorage } from './server/secureStorage';
import { installTolvaMobileTransport } from './transport/installTransport';

/**
 * Starts the phone app's connection to the paired server. Runs before the client's own scripts,
 * because it replaces functions such as `fetch` that they use.
 */
function bootTolvaMobileM1(native: NativePlatform): void {
  const storage = createSecureStorage(native.plugin);
  const network = createNetworkAdapter(native, storage);
  const emitPairingChanged = () => window.dispatchEvent(new CustomEvent('tolva:pairing-changed'));
  const transport = installTolvaMobileTransport(native, storage, emitPairingChanged);
  const backend = native.platform === 'ios' ? 'ios-keychain' : 'android-keystore';
  const adapters = {
    ...createAdapters(native, storage, network, backend),
    /**
     * The address of the paired server. The client uses it in links for other devices, because
     * its own address exists only inside the app. Null until it is known.
     */
    server: null as URL | null,
    /** Resolves when the page's storage contains the data of the paired server. */
    ready: Promise.resolve(),
    openPairing: () => overlay.offerPairing(''),
  };
  const { redeem, signOut, getPageServer } = transport;
  adapters.ready = getPageServer().then((origin) => {
    adapters.server = origin === null ? null : new URL(origin);
  });
  publishAdapters(adapters, redeem);

  const ignore = () => {};
  native.statusBar.setStyle('dark').catch(ignore);
  native.statusBar.setBackground('#0B0B0D').catch(ignore);
  native.hideSplash().catch(ignore);

  const overlay = mountTolvaMobileOverlay({
    surface: native.platform,
    isNative: true,
    storage,
    network,
    redeem,
    signOut,
    getPageServer,
  });
  transport.receiveLinks(overlay);
}

const native = consumeNativePlatform(window);
if (native) bootTolvaMobileM1(native);
else bootInBrowser();
