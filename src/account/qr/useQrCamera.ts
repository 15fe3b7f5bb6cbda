import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createFrameReader, createQrDetector } from './decodeQr';

const QR_DETECTOR_INTERVAL_MS = 350;
const QR_SCAN_INTERVAL_MS = 280;

export type CameraState = 'starting' | 'on' | 'denied' | 'unavailable';

const end = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

/** Why there is no picture: the person forbade it, or there is no camera to ask. */
const stateOf = (error: unknown): CameraState =>
  error instanceof DOMException && ['NotAllowedError', 'SecurityError'].includes(error.name)
    ? 'denied'
    : 'unavailable';

/** Films with the camera at the back while `isOn`, and tells every code that it sees. */
export function useQrCamera(isOn: boolean, onText: (text: string) => void) {
  const video = useRef<HTMLVideoElement>(null);
  const [camera, setCamera] = useState<CameraState>('starting');
  const [detect] = useState(createQrDetector);
  const tell = useEffectEvent(onText);

  useEffect(() => {
    if (!isOn) return;
    let isOver = false;
    let stream: MediaStream | null = null;
    let timer: ReturnType<typeof setInterval> | undefined;

    async function film(): Promise<void> {
      const constraints = { audio: false, video: { facingMode: 'environment' } };
      // Only secure pages have any media devices.
      const opened = await navigator.mediaDevices.getUserMedia(constraints);
      if (isOver) return end(opened);
      stream = opened;
      if (video.current) {
        video.current.srcObject = opened;
        video.current.play().catch(() => {});
      }
      setCamera('on');
      const read = detect ?? (await createFrameReader());
      if (isOver) return;
      let isReading = false;
      const look = async () => {
        const picture = video.current;
        if (isReading || !picture || picture.readyState < picture.HAVE_CURRENT_DATA) return;
        isReading = true;
        const text = await read(picture);
        isReading = false;
        if (text && !isOver) tell(text);
      };
      timer = setInterval(look, detect ? QR_DETECTOR_INTERVAL_MS : QR_SCAN_INTERVAL_MS);
    }

    film().catch((error) => !isOver && setCamera(stateOf(error)));
    return () => {
      isOver = true;
      clearInterval(timer);
      if (stream) end(stream);
    };
  }, [isOn, detect]);

  return { video, camera, reader: detect ? 'barcode-detector' : 'pixels' };
}
