import { isLoud } from '../speech/speechClip';

/** How often the volume is checked. Each check covers about this much audio. */
const CHECK_INTERVAL_MS = 40;

/**
 * Stops sending the microphone's audio during silence and continues when the user speaks. Returns
 * a function that switches this off.
 */
export function pauseOnSilence(
  stream: MediaStream,
  sender: RTCRtpSender,
  afterMs: number,
): () => void {
  const { track } = sender;
  const context = new AudioContext();
  const meter = context.createAnalyser();
  const source = context.createMediaStreamSource(stream);
  source.connect(meter);
  const samples = new Float32Array(meter.fftSize);
  let lastLoudAt = Date.now();
  let isPaused = false;
  const timer = setInterval(() => {
    meter.getFloatTimeDomainData(samples);
    if (isLoud(samples)) lastLoudAt = Date.now();
    const isSilent = Date.now() - lastLoudAt >= afterMs;
    if (isSilent === isPaused) return;
    isPaused = isSilent;
    sender.replaceTrack(isPaused ? null : track).catch(() => {});
  }, CHECK_INTERVAL_MS);
  return () => {
    clearInterval(timer);
    source.disconnect();
    context.close().catch(() => {});
  };
}
