import { createBiometricsAdapter } from './device/biometrics';
import { createFilesAdapter } from './device/files';
import { createHapticsAdapter } from './device/haptics';
import { createMicrophoneAdapter } from './device/microphone';
import { createShareAdapter } from './device/share';
import { type NativePlatform, takeNativePlatform } from './native';
import { createOutboxSeam } from './outbox/outboxSeam';
import { mountTolvaMobileOverlay } from './overlay/mountOverlay';
import { getActiveLanguage, setActiveLanguage } from './overlay/texts';
import { createNetworkAdapter } from './server/network';
import { createSecureStorage } from './server/secureStorage';
import { installTolvaMobileTransport } from './transport/install';

/** Runs to its end while the page is parsed, before any of the client's own code. */
function bootTolvaMobileM1(native: NativePlatform): void {
  const storage = createSecureStorage(native.plugin);
  const network = createNetworkAdapter(native, storage);
  const tellPairingChanged = () => window.dispatchEvent(new CustomEvent('tolva:pairing-changed'));
  const transport = installTolvaMobileTransport(native, storage, tellPairingChanged);
  const adapters = {
    surface: native.platform,
    isNative: true,
    /** Where other devices reach the engine of this page, as soon as it is known. */
    server: null as URL | null,
    /** From then on the page's storage holds what belongs to that server. */
    ready: Promise.resolve(),
    // The page may know where it belongs. The credential, and the choice of another server, stay here.
    secureStorage: {
      backend: native.platform === 'ios' ? 'ios-keychain' : 'android-keystore',
      getServerOrigin: storage.getServerOrigin,
      getSessionMeta: storage.getSessionMeta,
    },
    network,
    files: createFilesAdapter(native.files),
    haptics: createHapticsAdapter(native.haptics),
    microphone: createMicrophoneAdapter(),
    share: createShareAdapter(native),
    biometrics: createBiometricsAdapter(native.plugin),
    outbox: createOutboxSeam(),
    openPairing: () => overlay.offerPairing(''),
    i18n: { getLanguage: getActiveLanguage, setLanguage: setActiveLanguage },
  };
  const { redeem, signOut, serverOfPage } = transport;
  adapters.ready = serverOfPage().then((origin) => {
    adapters.server = origin === null ? null : new URL(origin);
  });
  Object.assign(window, {
    TolvaPlatformAdapters: adapters,
    TolvaMobile: {
      appId: 'app.tolva.mobile',
      appName: 'Tolva',
      milestone: 'M1',
      specVersion: 'TOLVA-MOBILE-001 v1.1',
      adapters,
      redeemPairingCodeDirect: (code: string) => redeem(code),
    },
  });

  const ignore = () => {};
  native.statusBar.setStyle('dark').catch(ignore);
  native.statusBar.setBackground('#0B0B0D').catch(ignore);
  native.hideSplash().catch(ignore);

  const overlay = mountTolvaMobileOverlay({
    surface: native.platform,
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
