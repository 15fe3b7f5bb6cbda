import { useCallback, useEffect, useRef, useState } from 'react';

export interface Microphone {
  deviceId: string;
  /** Empty until the user has granted access to the microphone. */
  label: string;
}

interface MicrophoneList {
  status: 'loading' | 'unsupported' | 'ready' | 'error';
  microphones: Microphone[];
}

/**
 * Ids that do not identify a microphone. The browser lists the current microphone a second time
 * under "default" or "communications", and all ids are empty until the user grants access.
 */
const aliasIds = ['', 'default', 'communications'];

/** Returns the microphones without duplicates and aliases. */
export function pickMicrophones(
  devices: readonly Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label'>[],
): Microphone[] {
  const found = new Map<string, Microphone>();
  for (const { kind, deviceId, label } of devices) {
    if (kind !== 'audioinput' || aliasIds.includes(deviceId) || found.has(deviceId)) continue;
    found.set(deviceId, { deviceId, label: label.trim() });
  }
  return [...found.values()];
}

/**
 * Returns the browser's list of devices, or undefined if there is none, for example on pages
 * without https.
 */
const getMediaDevices = ({ mediaDevices }: Partial<Navigator>) =>
  mediaDevices?.enumerateDevices ? mediaDevices : undefined;

/** Lists the microphones of this device without asking the user for permission. */
export function useMicrophones(): MicrophoneList & { retry: () => void } {
  const [list, setList] = useState<MicrophoneList>(() => ({
    status: getMediaDevices(navigator) ? 'loading' : 'unsupported',
    microphones: [],
  }));
  const latestRequest = useRef(0);

  const loadMicrophones = useCallback(async () => {
    latestRequest.current += 1;
    const request = latestRequest.current;
    const next = await navigator.mediaDevices.enumerateDevices().then(
      (devices): MicrophoneList => ({ status: 'ready', microphones: pickMicrophones(devices) }),
      (): MicrophoneList => ({ status: 'error', microphones: [] }),
    );
    if (request === latestRequest.current) setList(next);
  }, []);

  useEffect(() => {
    const devices = getMediaDevices(navigator);
    if (!devices) return;
    void loadMicrophones();
    devices.addEventListener('devicechange', loadMicrophones);
    return () => {
      latestRequest.current += 1;
      devices.removeEventListener('devicechange', loadMicrophones);
    };
  }, [loadMicrophones]);
  return { ...list, retry: loadMicrophones };
}
