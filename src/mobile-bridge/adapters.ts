import { createBiometricsAdapter } from './device/biometrics';
import { createFilesAdapter } from './device/files';
import { createHapticsAdapter } from './device/haptics';
import { createMicrophoneAdapter } from './device/microphone';
import { createShareAdapter } from './device/share';
import type { NativePlatform } from './native';
import { createOutboxSeam } from './outbox/outboxSeam';
import { getActiveLanguage, setActiveLanguage } from './overlay/texts';
import type { PairOutcome } from './pairing/redeem';
import type { createNetworkAdapter } from './server/network';
import type { SecureStorage } from './server/secureStorage';

type Device = Pick<NativePlatform, 'plugin' | 'files' | 'haptics' | 'share'> & { platform: string };

/** What the page may use of the device. */
export const createAdapters = (
  device: Device,
  storage: SecureStorage,
  network: ReturnType<typeof createNetworkAdapter>,
  backend: string,
) => ({
  surface: device.platform,
  isNative: true,
  // The page may know where it belongs. The credential, and the choice of another server, stay here.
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

export function publish(adapters: object, redeem: (code: string) => Promise<PairOutcome>): void {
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
