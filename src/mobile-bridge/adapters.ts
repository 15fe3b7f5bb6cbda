import { createBiometricsAdapter } from './device/biometrics';
import { createFilesAdapter } from './device/files';
import { createHapticsAdapter } from './device/haptics';
import { createMicrophoneAdapter } from './device/microphone';
import { createShareAdapter } from './device/share';
import type { NativePlatform } from './nativePlatform';
import { createOutboxSeam } from './outbox/outboxSeam';
import { getActiveLanguage, setActiveLanguage } from './overlay/overlayTexts';
import type { PairOutcome } from './pairing/redeemPairingCode';
import type { createNetworkAdapter } from './server/createNetworkAdapter';
import type { SecureStorage } from './server/secureStorage';

type Device = Pick<NativePlatform, 'plugin' | 'files' | 'haptics' | 'share'> & { platform: string };

/** The device functions that scripts of the page may use. */
export const createAdapters = (
  device: Device,
  storage: SecureStorage,
  network: ReturnType<typeof createNetworkAdapter>,
  backend: string,
) => ({
  surface: device.platform,
  isNative: true,
  // Exposes only the server's origin and the session's description. Scripts of the page cannot
  // read the credential or change the server.
  secureStorage: {
    backend,
    getServerOrigin: storage.getServerOrigin,
    getSessionMeta: storage.getSessionMeta,
  },
  network,
  files: createFilesAdapter(device.files),
  haptics: createHapticsAdapter(device.haptics),
  microphone: createMicrophoneAdapter(),
  share: createShareAdapter(device),
  biometrics: createBiometricsAdapter(device.plugin),
  outbox: createOutboxSeam(),
  i18n: { getLanguage: getActiveLanguage, setLanguage: setActiveLanguage },
});

export function publishAdapters(
  adapters: object,
  redeem: (code: string) => Promise<PairOutcome>,
): void {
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
}
