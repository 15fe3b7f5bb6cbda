import { createAdapters, publish } from './adapters';
import { bootInBrowser } from './browser/boot';
import { type NativePlatform, takeNativePlatform } from './native';
import { mountTolvaMobileOverlay } from './overlay/mountOverlay';
import { createNetworkAdapter } from './server/network';
import { createSecureStorage } from './server/secureStorage';
import { installTolvaMobileTransport } from './transport/install';

/** Runs to its end while the page is parsed, before any of the client's own code. */
function bootTolvaMobileM1(native: NativePlatform): void {
  const storage = createSecureStorage(native.plugin);
  const network = createNetworkAdapter(native, storage);
  const tellPairingChanged = () => window.dispatchEvent(new CustomEvent('tolva:pairing-changed'));
  const transport = installTolvaMobileTransport(native, storage, tellPairingChanged);
  const backend = native.platform === 'ios' ? 'ios-keychain' : 'android-keystore';
  const adapters = {
    ...createAdapters(native, storage, network, backend),
    /** Where other devices reach the engine of this page, as soon as it is known. */
    server: null as URL | null,
    /** From then on the page's storage holds what belongs to that server. */
    ready: Promise.resolve(),
    openPairing: () => overlay.offerPairing(''),
  };
  const { redeem, signOut, serverOfPage } = transport;
  adapters.ready = serverOfPage().then((origin) => {
    adapters.server = origin === null ? null : new URL(origin);
  });
  publish(adapters, redeem);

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
    serverOfPage,
  });
  transport.receiveLinks(overlay);
}

const native = takeNativePlatform(window);
if (native) bootTolvaMobileM1(native);
else bootInBrowser();
