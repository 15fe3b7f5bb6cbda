/*
 * Checks that pickMicrophones keeps one entry for each real microphone in the browser's device
 * list.
 */
import { expect, it } from 'vitest';
import { pickMicrophones } from './useMicrophones';

it('lists each physical microphone once', () => {
  const device = (deviceId: string, label = '', kind: MediaDeviceKind = 'audioinput') => ({
    deviceId,
    label,
    kind,
  });
  // The empty label of "hidden" is kept, because a device without a label is still a microphone.
  const devices = [
    device('default', 'Default'),
    device('communications', 'Calls'),
    device('', ''),
    device('desk', ' Desk '),
    device('desk', 'Desk again'),
    device('camera', 'Camera', 'videoinput'),
    device('hidden'),
  ];
  expect(pickMicrophones(devices)).toEqual([
    { deviceId: 'desk', label: 'Desk' },
    { deviceId: 'hidden', label: '' },
  ]);
});
