/*
 * Opens the camera, shows it in the video element whose ref it returns, and reads the current
 * frame on a timer. The browser's own QR reader is used if there is one, otherwise the pixel
 * decoder, which is loaded only after the camera is on. The caller must attach the `video` ref,
 * since frames are read from that element. Turning `isOn` off or unmounting stops the timer and
 * the camera.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createFrameReader, createQrDetector } from './decodeQr';

const QR_DETECTOR_INTERVAL_MS = 350;
const QR_SCAN_INTERVAL_MS = 280;

export type CameraState = 'starting' | 'on' | 'denied' | 'unavailable';

/**
 * The camera stays in use until its tracks are stopped.
 */
const stopStream = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

/** Distinguishes a camera that the user has denied from a missing one. */
const getErrorState = (error: unknown): CameraState =>
  error instanceof DOMException && ['NotAllowedError', 'SecurityError'].includes(error.name)
    ? 'denied'
    : 'unavailable';

/** Scans with the rear camera while `isOn`, and calls `onText` for every code. */
export function useQrCamera(isOn: boolean, onText: (text: string) => void) {
  const video = useRef<HTMLVideoElement>(null);
  const [camera, setCamera] = useState<CameraState>('starting');
  // React calls the function as an initializer, so later renders keep the same reader and do not
  // restart the effect below.
  const [detect] = useState(createQrDetector);
  // Calls the latest `onText` without making it a dependency, so a new callback does not reopen
  // the camera.
  const notify = useEffectEvent(onText);

  useEffect(() => {
    if (!isOn) return;
    let isStopped = false;
    let stream: MediaStream | null = null;
    let timer: ReturnType<typeof setInterval> | undefined;

    async function startCamera(): Promise<void> {
      const constraints = { audio: false, video: { facingMode: 'environment' } };
      // `mediaDevices` exists only on secure pages. Its absence is handled like a missing camera.
      const opened = await navigator.mediaDevices.getUserMedia(constraints);
      // The cleanup may have run while the permission prompt was open. `stream` was still null
      // then, so the stream must be stopped here.
      if (isStopped) return stopStream(opened);
      stream = opened;
      if (video.current) {
        video.current.srcObject = opened;
        video.current.play().catch(() => {});
      }
      setCamera('on');
      const read = detect ?? (await createFrameReader());
      // Loading the decoder also takes time. Without this second check, a timer could start after
      // the cleanup and keep running.
      if (isStopped) return;
      let isReading = false;
      const scanFrame = async () => {
        const frame = video.current;
        // Skips the tick if the previous read is still going or the video has no frame yet, so
        // slow reads do not pile up.
        if (isReading || !frame || frame.readyState < frame.HAVE_CURRENT_DATA) return;
        isReading = true;
        const text = await read(frame);
        isReading = false;
        if (text && !isStopped) notify(text);
      };
      timer = setInterval(scanFrame, detect ? QR_DETECTOR_INTERVAL_MS : QR_SCAN_INTERVAL_MS);
    }

    startCamera().catch((error) => !isStopped && setCamera(getErrorState(error)));
    return () => {
      isStopped = true;
      clearInterval(timer);
      if (stream) stopStream(stream);
    };
  }, [isOn, detect]);

  return { video, camera, reader: detect ? 'barcode-detector' : 'pixels' };
}
