import { useCallback, useEffect, useRef, useState } from 'react';

export interface Microphone {
  deviceId: string;
  /** Empty until the browser may tell it. */
  label: string;
}

interface MicrophoneList {
  status: 'loading' | 'unsupported' | 'ready' | 'error';
  microphones: Microphone[];
}

/** Names that browsers give to whatever the system uses now. */
const standIns = ['', 'default', 'communications'];

/** Each real microphone once. */
export function pickMicrophones(
  devices: readonly Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label'>[],
): Microphone[] {
  const found = new Map<string, Microphone>();
  for (const { kind, deviceId, label } of devices) {
    if (kind !== 'audioinput' || standIns.includes(deviceId) || found.has(deviceId)) continue;
    found.set(deviceId, { deviceId, label: label.trim() });
  }
  return [...found.values()];
}

/** Missing on pages with an insecure address. */
const devicesOf = ({ mediaDevices }: Partial<Navigator>) =>
  mediaDevices?.enumerateDevices ? mediaDevices : undefined;

/** The microphones of this device, as far as the browser tells them without asking the user. */
export function useMicrophones(): MicrophoneList & { retry: () => void } {
  const [list, setList] = useState<MicrophoneList>(() => ({
    status: devicesOf(navigator) ? 'loading' : 'unsupported',
    microphones: [],
  }));
  const newest = useRef(0);

  const read = useCallback(async () => {
    newest.current += 1;
    const reading = newest.current;
    const next = await navigator.mediaDevices.enumerateDevices().then(
      (devices): MicrophoneList => ({ status: 'ready', microphones: pickMicrophones(devices) }),
      (): MicrophoneList => ({ status: 'error', microphones: [] }),
    );
    if (reading === newest.current) setList(next);
  }, []);

  useEffect(() => {
    const devices = devicesOf(navigator);
    if (!devices) return;
    void read();
    devices.addEventListener('devicechange', read);
    return () => {
      newest.current += 1;
      devices.removeEventListener('devicechange', read);
    };
  }, [read]);
  return { ...list, retry: read };
}
